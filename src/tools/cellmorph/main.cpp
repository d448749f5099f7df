#include "common/files/run.h"
#include "tools/cellmorph/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::cellmorph::run); }
