/*
 * Passes the command line and cellmorph's run to runProgram, whose result becomes the exit status.
 */
#include "common/files/run.h"

namespace vortan::cellmorph {
void run(const Arguments& arguments);
}

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::cellmorph::run); }
