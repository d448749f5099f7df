/*
 * Checks the way of a control line from the file to its values: reading and cleaning, splitting
 * into command and value, picking fields and numbers, and replacing variables and $Math
 * expressions. Errors end the run by throwing RunEnd after writing to the console, so fatalText
 * captures the console and gives the message. Line options and stored variables are shared by the
 * whole process, and tests that change them put them back at their end.
 */
#include "common/control/control_lines.h"

#include <gtest/gtest.h>

#include "common/control/math.h"
#include "common/control/variables.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "host/console.h"
#include "library/control/control_lines.h"
#include "support/program.h"

namespace vortan::test {

namespace {

// What an action shows on the console when it ends the run; "" when it doesn't end it.
template <typename Action>
std::string fatalText(const Action& action) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  bool ended = false;
  try {
    action();
  } catch (const RunEnd&) {
    ended = true;
  }
  // The flush must come before the capture ends, or text still held by the console would be
  // missing here and could turn up in a later capture.
  consoleFlush();
  // The text isn't needed, but the capture must be ended, as GoogleTest allows only one at a time
  // for each stream.
  testing::internal::GetCapturedStderr();
  const std::string text = testing::internal::GetCapturedStdout();
  // Text shown by an action that returns normally, such as a warning, is dropped, so an empty
  // result means that the run went on.
  return ended ? text : "";
}

// Takes a copy, since the line is changed in place.
std::string cleaned(std::string line) {
  ctlPreprocessLine(line);
  return line;
}

}  // namespace

TEST(ControlLines, AreCleanedAndSplit) {
  const TemporaryFolder folder;
  folder.write("run.ctl", "\n  ! all comment\n\tDepth == 2.5 ! comment\r\nSave == a b # c");
  int unit = 0;
  // fatalText only keeps console text out of the test's output here; its result isn't used.
  fatalText([&] {
    ENTEX_INIT(1000);
    ENTEX_OPEN_FREE_UNIT(unit, "I ", folder.path("run.ctl"));
  });
  std::string line, command, value;
  // An empty line and one with only a comment give false, yet they are consumed: the third call
  // reaches Depth.
  EXPECT_FALSE(ctlReadLine(unit, line));
  EXPECT_FALSE(ctlReadLine(unit, line));
  EXPECT_TRUE(ctlReadLine(unit, line));
  // The star accepts any command. Blanks around the separator stay with their side, as "Depth "
  // and " 2.5" show, while the leading tab, the comment and the blank before it are gone.
  EXPECT_TRUE(ctlMatchCommand(line, "*", "==", 0, value, command));
  EXPECT_EQ(command, "Depth ");
  EXPECT_EQ(value, " 2.5");
  testing::internal::CaptureStdout();
  // The echo shows the line as it stands in the file, with the comment that is later cut off.
  controlLineOptions().echoLines = true;
  EXPECT_TRUE(ctlReadLine(unit, line));
  controlLineOptions() = {};
  consoleFlush();
  EXPECT_EQ(testing::internal::GetCapturedStdout(), ">> Save == a b # c\n");
  EXPECT_TRUE(ctlMatchCommand(line, "save", "==", 0, value, command));
  EXPECT_FALSE(ctlMatchCommand(line, "depth", "==", 0, value, command));
  // The end of the file is an error that ends the run, not another false, so a caller can't simply
  // read until false. The unit is 1001, the first one opened after ENTEX_INIT(1000).
  EXPECT_EQ(
      fatalText([&] { ctlReadLine(unit, line); }),
      "\nERROR 0202 - End-of-file encountered reading text line from file unit number 1001\n");
  fatalText([&] { ENTEX_CLOSE_UNIT(unit); });
}

TEST(ControlLines, SplitWithoutSeparator) {
  struct Case {
    const char* separator;
    int column;
    const char* command;
    const char* value;
    bool accepted;
  };
  // None of these lines holds "==", so the column decides: 3 splits "End Define" behind "End",
  // while 0, or 99 in a line of ten characters, leaves all of it to the command. With a blank as
  // separator and column 0 the whole line becomes the value.
  for (const Case& each :
       {Case{"==", 0, "End Define", "", true}, Case{"==", 3, "End", " Define", true},
        Case{" ", 0, "", "End Define", true}, Case{"", 3, "End", " Define", true},
        Case{"==", 99, "End Define", "", true}}) {
    std::string command, value;
    EXPECT_EQ(ctlMatchCommand("End Define", "*", each.separator, each.column, value, command),
              each.accepted);
    EXPECT_EQ(command, each.command);
    EXPECT_EQ(value, each.value);
  }
}

TEST(ControlLines, WarnOfAMissingSeparator) {
  struct Case {
    const char* line;
    const char* command;
    const char* value;
    bool warns;
  };
  // Runs of blanks in the command shrink to one. "Else" alone and "Output File none" are complete
  // without a separator, but "Else If wet" and a bare "Output File" bring the warning. The split
  // succeeds either way.
  for (const Case& each :
       {Case{"Read   GIS  Zone == a.shp", "Read GIS Zone", " a.shp", false},
        Case{"Else", "Else", "", false}, Case{"Else If wet", "Else If wet", "", true},
        Case{"Output File none", "Output File none", "", false},
        Case{"Output File", "Output File", "", true}}) {
    std::string command, value;
    testing::internal::CaptureStdout();
    EXPECT_TRUE(ctlSplitCommand(each.line, command, value));
    consoleFlush();
    const std::string shown = testing::internal::GetCapturedStdout();
    EXPECT_EQ(command, each.command);
    EXPECT_EQ(value, each.value);
    EXPECT_EQ(shown, each.warns
                         ? "\nWARNING 0060 - Command line is missing \"==\".\nProblematic Line: " +
                               std::string(each.line) + "\n"
                         : "");
  }
  // The same message then ends the run as an error. The option is shared, so it is set back below.
  controlLineOptions().missingSeparatorIsError = true;
  std::string command, value;
  EXPECT_EQ(fatalText([&] { ctlSplitCommand("Depth 3", command, value); }),
            "\nERROR 0060 - Command line is missing \"==\".\nProblematic Line: Depth 3\n");
  controlLineOptions() = {};
}

TEST(ControlLines, GiveTheirFields) {
  // Fields count from 1, and column 0 means a search by keyword. The quoted comma doesn't split,
  // so field 2 is b,c; field 4 is empty, and field 7, behind the last, is empty too.
  const std::string_view line = "a, 'b,c' ,d e,,Depth = \"1.5\" ,rest";
  EXPECT_EQ(ctlGetField(line, "", 2), "b,c");
  EXPECT_EQ(ctlGetField(line, "", 4), "");
  EXPECT_EQ(ctlGetField(line, "", 6), "rest");
  EXPECT_EQ(ctlGetField(line, "", 7), "");
  // The rest keeps its commas but loses the quotes around 1.5.
  EXPECT_EQ(ctlGetFieldRest(line, "", 3), "d e,,Depth = 1.5 ,rest");
  EXPECT_EQ(ctlGetField(line, "depth", 0), "1.5");
  EXPECT_EQ(ctlGetFieldRest(line, "DEPTH", 0), "1.5 ,rest");
  EXPECT_EQ(ctlGetField(line, "width", 0), "");
  EXPECT_EQ(ctlGetField("a=1, bb=22, c=3     ", "bb", 0), "22");
  // A keyword that is absent gives an empty field, but one that is there without "=" ends the run.
  EXPECT_EQ(fatalText([] { ctlGetField("Depth 3", "depth", 0); }),
            "\nERROR 0203 - No \"=\" sign found after keyword \"depth\".\n");
}

TEST(ControlLines, GiveNumbers) {
  // The empty third field gives the default, here -9. The fourth has more digits than a float
  // holds and is rounded.
  const std::string_view line = "3,12.5,,-1.23456789012345678901e-5,+7,1e3x,1e99";
  EXPECT_EQ(ctlGetInteger(line, "Rows", 1, -9), 3);
  EXPECT_EQ(ctlGetInteger(line, "Rows", 3, -9), -9);
  EXPECT_EQ(ctlGetInteger(line, "Rows", 5, -9), 7);
  EXPECT_EQ(ctlGetReal(line, "Depth", 1, -9.0f), 3.0f);
  EXPECT_EQ(ctlGetReal(line, "Depth", 4, -9.0f), -1.23456789e-5f);
  EXPECT_EQ(
      fatalText([&] { ctlGetInteger(line, "Rows", 2, 0); }),
      "\nERROR 0010 - Could not convert \"12.5\" in column  2 in line below to an integer value "
      "for the Rows field.\nLine = 3,12.5,,-1.23456789012345678901e-5,+7,1e3x,1e99\n");
  // 1e3x has a letter behind the number, and 1e99 is beyond the range of a float; both end the
  // run.
  for (const int column : {6, 7})
    EXPECT_NE(fatalText([&] { ctlGetReal(line, "Depth", column, 0.0f); }), "");
}

TEST(ControlLines, TakeVariables) {
  // This needs an empty store: without variables the line stays as it is, whereas further down an
  // unknown name ends the run.
  EXPECT_EQ(cleaned("Depth == <<d>>"), "Depth == <<d>>");
  storedVariables().addVariable("depth", "2");
  // Names ignore case, so this replaces the 2, and the blank behind the 3 is dropped. <<File>>
  // becomes run_<<DEPTH>>, which is replaced in turn and gives run_3.
  EXPECT_TRUE(storedVariables().addVariable("Depth", "3 "));
  storedVariables().addVariable("file", "run_<<DEPTH>>");
  storedVariables().addVariable("loop", "<<loop>>");
  EXPECT_EQ(cleaned("Save == <<File>>.csv"), "Save == run_3.csv");
  EXPECT_EQ(fatalText([] { cleaned("Save == <<width>>"); }),
            "\nERROR 0015 - Variable \"WIDTH\" not defined.\nLine: Save == <<width>>\n");
  // A variable that stands for itself must end in an error rather than be replaced forever.
  EXPECT_NE(fatalText([] { cleaned("Save == <<loop>>"); }), "");
  EXPECT_NE(fatalText([] { cleaned("Save == <<"); }), "");
  storedVariables().clearVariables();
}

TEST(ControlLines, Calculate) {
  EXPECT_EQ(cleaned("Depth == $Math(2*3)"), "Depth == 6.");
  // rho is 1000, so rho/8 gives 125. Whole results keep their point, and a $ without Math is left
  // alone.
  EXPECT_EQ(cleaned("A == $Math((1+2)*3) $5 B == $MATH(rho/8) m"), "A == 9. $5 B == 125. m");
  EXPECT_EQ(cleaned("$Math(pi)"), "3.141592654");
  EXPECT_EQ(cleaned("$Math(1/3600000)"), "2.7777777777777776e-07");
  // 1000 > 1 holds and 2 < 1 doesn't, so the condition is true and max(2, 3) is taken.
  EXPECT_EQ(cleaned("$Math(if(rho > 1 and not(2 < 1), max(2, 3), min(4, 5)))"), "3.");
  // The others could write anywhere, need not end, or read anywhere.
  for (const char* refused : {"$Math(1/0)", "$Math(var v[3]; v[1] := 5; 7)",
                              "$Math(repeat 5; until (1 < 2))", "$Math(('a' + 'b')[0:1] == 'ab')"})
    EXPECT_TRUE(fatalText([&] { cleaned(refused); }).starts_with("\nERROR 0802 ")) << refused;
  // The inner parenthesis takes the only closing one, so the outer has none. This is found before
  // the expression is parsed, hence 0801 and not 0802.
  EXPECT_EQ(
      fatalText([] { cleaned("a $Math(1+(2)"); }),
      "\nERROR 0801 - Unable to parse mathematical expression (No matching closing paranthesis) "
      "from line: a $Math(1+(2)\n");
  const std::string undefined = fatalText([] { cleaned("$Math(x+1)"); });
  // The middle of the message comes from the ExprTk library, so only its start and end are
  // compared.
  EXPECT_TRUE(undefined.starts_with("\nERROR 0802 - EXPRTK library error (ERR")) << undefined;
  EXPECT_TRUE(undefined.ends_with(") parsing expression:x+1\n")) << undefined;
}

TEST(ControlLines, GiveTheirFirstExpression) {
  EXPECT_EQ(mathFirstExpression("a == $MATH((1+2)*3) m"), "(1+2)*3");
  // The expression runs to the last closing parenthesis of the line, not to the matching one;
  // mathMatchingParen below counts the levels instead.
  EXPECT_EQ(mathFirstExpression("$Math(1) + (2)"), "1) + (2");
  EXPECT_EQ(mathFirstExpression("(a) $Math(1"), "");
  std::size_t end = 0;
  // The search starts at 1, behind the opening parenthesis at 0. The one at 1 closes at 3, so the
  // one at 0 closes at 6.
  EXPECT_TRUE(mathMatchingParen("((1)+2)+(3)", 1, end).success);
  EXPECT_EQ(end, 6u);
  EXPECT_FALSE(mathMatchingParen("((1)", 1, end).success);
}

TEST(ControlLines, ShowTheirSubstitutionsToALogger) {
  LOGGERTYPE logger;
  logger.configureLogger(0, false, true);
  std::string expanded;
  EXPECT_TRUE(mathExpandLine("a $Math(1+1)", expanded, logger).success);
  EXPECT_EQ(logger.keptText(),
            "Found 1 math expressions in line: a $Math(1+1)\n    Expression: 1+1\n"
            "       becomes: 2.\n    Line after substitutions: a 2.\n");
  // Without an expression there is no success and the output isn't touched: it still holds "a 2."
  // from the call before. A caller must then go on with its own line.
  EXPECT_FALSE(mathExpandLine("plain", expanded, logger).success);
  EXPECT_EQ(expanded, "a 2.");
}

}  // namespace vortan::test
