/*
 * Starts the drainlay tool by handing its run function to runProgram.
 */
#include "common/files/run.h"
#include "tools/drainlay/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::drainlay::run); }
