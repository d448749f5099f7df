// ExprTk takes long to compile: nothing else belongs into this file.
#include <exprtk.hpp>

#include "common/control/math.h"

namespace vortan {

bool EvaluateMathExpression(const std::string& expression, double& value, std::string& reason) {
  exprtk::symbol_table<double> symbols;
  symbols.add_constants();
  symbols.add_constant("rho", 1000.0);  // density of water in kg/m3
  exprtk::expression<double> compiled;
  compiled.register_symbol_table(symbols);

  exprtk::parser<double> parser;
  if (!parser.compile(expression, compiled)) {
    reason = parser.error();
    return false;
  }
  value = compiled.value();
  return true;
}

}  // namespace vortan
