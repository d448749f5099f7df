#include "common/files/run.h"
#include "tools/reachlay/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::reachlay::run); }
