#include "common/files/run.h"
#include "tools/stringlay/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stringlay::run); }
