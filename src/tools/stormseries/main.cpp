#include "common/files/run.h"

namespace vortan::stormseries {
void run(const Arguments& arguments);
}

int main(int argc, char** argv) { return vortan::runProgram(argc, argv, vortan::stormseries::run); }
