#include "common/files/run.h"

namespace vortan::facetmill {
void run(const Arguments& arguments);
}

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::facetmill::run); }
