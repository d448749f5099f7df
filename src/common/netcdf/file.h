// A netCDF file: what it holds, and the steps that define a new one. Values are read and written
// with ncCall, which takes the object for the file's ID:
//
//   NetcdfFile file = NetcdfFile::create(claimOutputName(name), NC_NETCDF4);
//   const int x = file.addDimension("x", columns);
//   const int level = file.addVariable("level", NC_FLOAT, {x});
//   file.putText(level, "units", "m");
//   ncCall("nf90_enddef", nc_enddef, file);
//   ncCall("nf90_put_var(level)", nc_put_var_float, file, level, values.data());
//   file.close();
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/open_file.h"
#include "common/netcdf/calls.h"

namespace vortan {

// The IDs of dimensions and variables are their positions in the lists.
struct NetcdfDimension {
  std::string name;
  std::size_t length;
};
struct NetcdfVariable {
  std::string name;
  int type;
  std::vector<int> dimensions;  // IDs, the fastest last
};

class NetcdfFile {
 public:
  // Finds the file in any letter case.
  static NetcdfFile open(std::string_view name);
  // The name is one that was claimed. Mode: NC_NETCDF4 or a classic format. The file replaces
  // another of that name when it is closed; without that it is given up.
  static NetcdfFile create(std::string_view name, int mode);
  NetcdfFile(NetcdfFile&& other) noexcept;
  NetcdfFile& operator=(NetcdfFile&& other) noexcept;
  ~NetcdfFile();

  bool isOpen() const { return id_ != 0; }
  operator int() const { return id_; }
  const std::string& name() const { return name_; }
  const std::string& writeName() const;  // of a new file until it is closed
  void rename(const std::string& name);  // of a new file, in the same folder
  void close();

  std::vector<NetcdfDimension> dimensions() const;
  std::vector<NetcdfVariable> variables() const;
  // Attributes of a variable or, with NC_GLOBAL, of the file.
  bool hasAttribute(int variable, const std::string& name) const;
  std::string text(int variable, const std::string& name) const;  // an error when it isn't there
  std::vector<double> numbers(int variable, const std::string& name) const;  // none isn't an error

  int addDimension(const std::string& name, std::size_t length);
  int addVariable(const std::string& name, int type, const std::vector<int>& dimensions);
  void putText(int variable, const std::string& name, std::string_view text);
  void putNumbers(int variable, const std::string& name, int type,
                  const std::vector<double>& values);

 private:
  NetcdfFile() = default;

  int id_ = 0;  // 0: closed
  OpenFile output_;
  std::string name_;
};

}  // namespace vortan
