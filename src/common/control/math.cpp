#include "common/control/math.h"

#include <cmath>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {

namespace {

constexpr std::string_view opening = "$Math(";

std::size_t findOpening(std::string_view line, std::size_t from) {
  for (std::size_t at = line.find('$', from); at != line.npos; at = line.find('$', at + 1)) {
    if (strEqualNoCase(line.substr(at, opening.size()), opening)) return at;
  }
  return line.npos;
}

// Ten decimals, as control files have always had them, unless they lose digits: 1/3600000.
std::string numberText(double value) {
  const std::string text = strFromDouble(value);
  double shown = 0;
  const bool isExact =
      strReadDouble(text, shown) && std::abs(shown - value) <= 1e-9 * std::abs(value);
  return isExact ? text : shortestText(value);
}

}  // namespace

RESULT_T mathMatchingParen(std::string_view line, std::size_t start, std::size_t& end) {
  RESULT_T result;
  int depth = 1;
  for (end = start; end < line.size(); ++end) {
    if (line[end] == '(') ++depth;
    if (line[end] == ')' && --depth == 0) return result;
  }
  result.setError("No matching closing paranthesis");
  return result;
}

std::string mathFirstExpression(std::string_view line) {
  const std::size_t start = findOpening(line, 0);
  const std::size_t end = line.rfind(')');
  if (start == line.npos || end == line.npos || end < start) return {};
  return std::string(line.substr(start + opening.size(), end - start - opening.size()));
}

RESULT_T mathFindExpressions(std::string_view line, std::vector<MathTerm>& terms) {
  RESULT_T result;
  terms.clear();
  for (std::size_t start = findOpening(line, 0); start != line.npos;
       start = findOpening(line, terms.back().end)) {
    std::size_t end = 0;
    result = mathMatchingParen(line, start + opening.size(), end);
    if (!result.success) break;
    terms.push_back({start, end});
  }
  return result;
}

RESULT_T mathExpandLine(std::string_view line, std::string& expanded, LOGGERTYPE& logger) {
  std::vector<MathTerm> terms;
  RESULT_T result = mathFindExpressions(line, terms);
  if (!result.success) {
    failRun(joined("ERROR 0801 - Unable to parse mathematical expression (", result.message,
                   ") from line: ", strTrimRight(line)));
  }
  if (terms.empty()) {
    result.setError("No math expression in line");
    return result;
  }
  logger.flushLine(joined("Found ", strFromInt(static_cast<std::int64_t>(terms.size())),
                          " math expressions in line: ", strTrimRight(line)));

  std::string text;
  std::size_t done = 0;
  for (const MathTerm& term : terms) {
    const std::size_t start = term.start + opening.size();
    const std::string expression(line.substr(start, term.end - start));
    double value = 0.0;
    std::string reason;
    bool isNumber = EvaluateMathExpression(expression, value, reason);
    if (isNumber && !std::isfinite(value)) {
      reason = "the result is no number";
      isNumber = false;
    }
    if (!isNumber) {
      failRun(joined("ERROR 0802 - EXPRTK library error (", reason,
                     ") parsing expression:", expression));
    }
    const std::string number = numberText(value);
    logger.flushLine("    Expression: " + expression);
    logger.flushLine("       becomes: " + number);
    text.append(line.substr(done, term.start - done)).append(number);
    done = term.end + 1;
  }
  text += line.substr(done);
  logger.flushLine("    Line after substitutions: " + text);
  expanded = std::move(text);
  return result;
}

}  // namespace vortan
