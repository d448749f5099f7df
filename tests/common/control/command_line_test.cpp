/*
 * Checks how command line arguments fill a plain settings struct through a table of options. The
 * table ties each name to actions on members; resultOf walks the arguments, applies the table and
 * hands back the last result. The tests compare the filled members, the result for arguments that
 * don't fit, and the choice between option and file name.
 */
#include "common/control/command_line.h"

#include <gtest/gtest.h>

namespace vortan::test {
namespace {

struct Settings {
  bool batch = false;
  int count = 0;
  double depth = 0;
  std::optional<float> level;
  std::string name;
  std::vector<std::string> files;
};

using namespace option;
// A glued value stands in the same argument, as in -count12; next takes the argument that follows.
// Two actions both run, so "f" takes two names. "old" has no action. The ? needs a character: -xb
// fits, -b doesn't.
constexpr Option<Settings> options[] = {
    {"count", glued<&Settings::count>},
    {"cd", glued<&Settings::depth>},
    {"level", next<&Settings::level>},
    {"out", next<&Settings::name>, set<&Settings::batch>},
    {"old"},
    {"f", next<&Settings::files>, next<&Settings::files>},
    {"?b", set<&Settings::count, 9>},
};

// Each round overwrites the result, so only that of the last option applied is seen.
OptionResult resultOf(const Arguments& arguments, Settings& settings) {
  OptionResult result = OptionResult::applied;
  for (CommandLine line(arguments); line.next();) result = line.apply(options, settings);
  return result;
}

}  // namespace

TEST(CommandLine, FillsTheSettings) {
  Settings settings;
  // The value of -level may begin with a dash without being taken for an option, and "-x " loses
  // its blank.
  EXPECT_EQ(resultOf({"-count12", "/CD0.5", "-level", "-1.5", "\xEF\xBF\xBDoutput", "-x ", "-older",
                      "-f", "a", "b"},
                     settings),
            OptionResult::applied);
  EXPECT_TRUE(settings.batch);
  EXPECT_EQ(settings.count, 12);
  EXPECT_EQ(settings.depth, 0.5);
  EXPECT_EQ(settings.level, -1.5F);
  EXPECT_EQ(settings.name, "-x");
  EXPECT_EQ(settings.files, (std::vector<std::string>{"a", "b"}));
}

TEST(CommandLine, SaysWhatDoesNotFit) {
  // The whole value must be a number: 0,5 and 2*3 begin with one and are still refused. In the
  // last case -cdx is unreadable, but -xb comes later and decides.
  const std::pair<Arguments, OptionResult> cases[] = {
      {{"-cd"}, OptionResult::unreadable},    {{"-countx"}, OptionResult::unreadable},
      {{"-cd0,5"}, OptionResult::unreadable}, {{"-level", "x"}, OptionResult::unreadable},
      {{"-cd1/2"}, OptionResult::unreadable}, {{"-count2*3"}, OptionResult::unreadable},
      {{"-b"}, OptionResult::unknown},        {{"-"}, OptionResult::unknown},
      {{""}, OptionResult::unknown},          {{"-cdx", "-xb"}, OptionResult::applied},
  };
  for (const auto& [arguments, result] : cases) {
    Settings settings;
    EXPECT_EQ(resultOf(arguments, settings), result) << arguments.front();
  }
}

TEST(CommandLine, TellsOptionsFromNames) {
  // A leading slash doesn't settle it: /max is an option, /tmp and /data/a.asc are names.
  const std::pair<std::string, bool> arguments[] = {
      {"-max", true},  {"\xEF\xBF\xBDmax", true}, {"/max", true},
      {"/tmp", false}, {"/data/a.asc", false},    {"a-b", false},
      {"", false}};
  for (const auto& [argument, isOption] : arguments) {
    const Arguments one = {argument};
    CommandLine line(one);
    // next comes first, as it moves onto the argument; it succeeds for an empty one too.
    ASSERT_TRUE(line.next());
    EXPECT_EQ(line.isOption(), isOption) << argument;
  }
}

}  // namespace vortan::test
