#include "common/files/run.h"
#include "tools/stormseries/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stormseries::run); }
