// A program that links nothing of the suite but its GDAL part.
#include "grid/gdal/library.h"

int main() { return vortan::gdal_startup().success ? 0 : 1; }
