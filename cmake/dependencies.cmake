# The libraries that the tools are built on. script/bootstrap installs them.

find_package(SQLite3 REQUIRED)
find_package(netCDF REQUIRED)
find_package(HDF5 REQUIRED COMPONENTS C)
# Newer releases then have the calls of 1.10.
target_compile_definitions(hdf5::hdf5 INTERFACE H5_USE_110_API)
find_package(ZLIB REQUIRED)
find_package(GDAL REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(libdeflate REQUIRED IMPORTED_TARGET libdeflate)
find_path(EXPRTK_INCLUDE_DIR exprtk.hpp
  PATH_SUFFIXES mrpt/expr/include/mrpt/3rdparty REQUIRED)
if(BUILD_TESTING)
  find_package(GTest REQUIRED)
endif()
if(VORTAN_BENCHMARKS)
  find_package(benchmark REQUIRED)
endif()
