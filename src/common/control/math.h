// Arithmetic in control lines: "Depth == $Math(2*3)" reads as "Depth == 6.".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/logger.h"
#include "common/messages/result.h"

namespace vortan {

// Replaces every $Math( expression ) by its value. A line without one is a failed result and leaves
// `expanded` as it is; an expression that can't be evaluated ends the run.
RESULT_T mathExpandLine(std::string_view line, std::string& expanded,
                        LOGGERTYPE& logger = sharedLogger());

// Offsets into a line: "$Math" starts at `start`, its closing parenthesis stands at `end`.
struct MathTerm {
  std::size_t start;
  std::size_t end;
};
RESULT_T mathFindExpressions(std::string_view line, std::vector<MathTerm>& terms);
// What stands between the first "$Math(" and the last ")" of the line; "" when there is none.
std::string mathFirstExpression(std::string_view line);
// Finds the parenthesis that closes the one right before `start`.
RESULT_T mathMatchingParen(std::string_view line, std::size_t start, std::size_t& end);

// Besides numbers, operators and functions an expression knows pi, epsilon, inf and rho (1000).
// False, with the reason, when it can't be understood.
bool EvaluateMathExpression(const std::string& expression, double& value, std::string& reason);

}  // namespace vortan
