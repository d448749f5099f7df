#include "common/files/take_names.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <system_error>

#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/run.h"
#include "common/text/text.h"
#include "host/file.h"
#include "host/threads.h"

namespace vortan {
namespace {

namespace fs = std::filesystem;

constexpr const char* olderEnding = "-older";

// One file on its way, and what stood in its place.
struct Step {
  const Renaming& file;
  std::string older = {};
  bool isCopied = false;

  bool go(bool mayBeUndone, std::string& reason) {
    std::error_code failure;
    if (fs::exists(file.to, failure) && !mayWrite(file.to)) {
      reason = systemReason();  // a protected file stays, though it could be replaced
      return false;
    }
    if (mayBeUndone) keepOlder();
    fs::rename(file.from, file.to, failure);
    if (!failure) return true;
    // A mounted file, or another's in a shared folder: it can be written, but not replaced.
    isCopied = copyInto(file.from, file.to);
    if (!isCopied) reason = failure.message();
    return isCopied;
  }

  // What was copied stays: the bytes before it are gone.
  void undo() const {
    std::error_code ignored;
    if (!isCopied) fs::rename(file.to, file.from, ignored);
    if (!isCopied && !older.empty()) fs::rename(older, file.to, ignored);
    fs::remove(file.from + olderEnding, ignored);
  }

  void finish() const {
    std::error_code ignored;
    if (isCopied) fs::remove(file.from, ignored);
    if (!older.empty()) fs::remove(older, ignored);
  }

 private:
  void keepOlder() {
    std::error_code failure;
    const std::string name = file.from + olderEnding;
    fs::create_hard_link(file.to, name, failure);
    if (!failure) older = name;
  }
};

bool renameAll(const std::vector<Renaming>& files, std::string& reason) {
  std::vector<Step> done;
  for (const Renaming& file : files) {
    Step step{file};
    if (!step.go(files.size() > 1, reason)) {
      step.finish();
      for (const Step& earlier : done) earlier.undo();
      return false;
    }
    done.push_back(std::move(step));
  }
  // A disk may take some milliseconds to free each older file, but many at once.
  constexpr std::int64_t worthAThread = 16;
  const auto finish = [&](std::int64_t from, std::int64_t to) {
    std::for_each(done.begin() + from, done.begin() + to, std::mem_fn(&Step::finish));
  };
  forRanges(std::ssize(done), finish, worthAThread);
  return true;
}

// "a.shp" and "a.dbf" become "a_2.shp" and "a_2.dbf". What can't even be renamed so stays where it
// is.
std::string keepBeside(const std::vector<Renaming>& files) {
  const std::string stem = pathStripExtension(files.front().to);
  std::error_code failure;
  for (int number = 2; number < 1000; ++number) {
    std::vector<Renaming> others;
    for (const Renaming& file : files) {
      const std::string own = file.to.starts_with(stem) ? stem : pathStripExtension(file.to);
      others.push_back(
          {file.from, joined(own, "_", std::to_string(number), file.to.substr(own.size()))});
    }
    const auto isTaken = [&](const Renaming& file) { return fs::exists(file.to, failure); };
    if (std::ranges::any_of(others, isTaken)) continue;
    std::string ignored;
    return renameAll(others, ignored) ? others.front().to : files.front().from;
  }
  return files.front().from;
}

}  // namespace

bool takeNames(const std::vector<Renaming>& files, std::string& reason) {
  while (!renameAll(files, reason)) {
    try {
      if (askToFreeFile(files.front().to, reason) == Reply::end) throw RunEnd{1};
    } catch (const RunEnd&) {
      reason += joined(".  The result is kept as \"", keepBeside(files), "\"");
      return false;
    }
  }
  return true;
}

}  // namespace vortan
