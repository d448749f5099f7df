#include "common/files/run.h"
#include "tools/stationpack/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stationpack::run); }
