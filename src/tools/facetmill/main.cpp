#include "common/files/run.h"
#include "tools/facetmill/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::facetmill::run); }
