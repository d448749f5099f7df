#include "common/files/run.h"

namespace vortan::stringlay {
void run(const Arguments& arguments);
}

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stringlay::run); }
