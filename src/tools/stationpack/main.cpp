#include "common/files/run.h"

namespace vortan::stationpack {
void run(const Arguments& arguments);
}

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stationpack::run); }
