#include "common/files/run.h"
#include "tools/resultcast/run.h"

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::resultcast::run); }
