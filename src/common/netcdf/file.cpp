#include "common/netcdf/file.h"

#include <hdf5.h>
#include <netcdf.h>

#include <array>
#include <cerrno>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/netcdf/classic_file.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// At the end of a run that has failed, the HDF5 library below would write to files that are gone.
// It has to know before its first call.
[[maybe_unused]] const herr_t closesNothingAtExit = H5dont_atexit();

}  // namespace

NetcdfFile NetcdfFile::open(std::string_view name) {
  NetcdfFile file;
  file.name_ = findInputFile(name);
  // The library would look for some names on the network.
  if (file.name_.empty()) ncCheckStatus(ENOENT, joined("nf90_open(", name, ")"));
  checkClassicFile(file.name_);
  ncCall("nf90_open", nc_open, file.name_.c_str(), NC_NOWRITE, &file.id_);
  return file;
}

NetcdfFile NetcdfFile::create(std::string_view name, int mode) {
  NetcdfFile file;
  file.output_ = OpenFile("BO", name);
  file.name_ = file.output_->name();
  ncCall("nf90_create", nc_create, file.writeName().c_str(), mode, &file.id_);
  return file;
}

NetcdfFile::NetcdfFile(NetcdfFile&& other) noexcept { *this = std::move(other); }

NetcdfFile& NetcdfFile::operator=(NetcdfFile&& other) noexcept {
  std::swap(id_, other.id_);
  std::swap(output_, other.output_);
  std::swap(name_, other.name_);
  return *this;
}

NetcdfFile::~NetcdfFile() {
  const std::scoped_lock lock(ncLock());
  if (id_ != 0) nc_close(id_);
}

const std::string& NetcdfFile::writeName() const { return output_->writeName(); }

void NetcdfFile::rename(const std::string& name) {
  output_->rename(name);
  name_ = name;
}

void NetcdfFile::close() {
  // Of a run that has failed nobody needs to hear more.
  if (!outputsAreGivenUp()) ncCall("nf90_close", nc_close, std::exchange(id_, 0));
  output_.close();
}

std::vector<NetcdfDimension> NetcdfFile::dimensions() const {
  int count = 0;
  ncCall("nf90_inquire", nc_inq_ndims, id_, &count);
  std::vector<NetcdfDimension> all;
  for (int id = 0; id < count; ++id) {
    std::array<char, NC_MAX_NAME + 1> name{};
    std::size_t length = 0;
    ncCall("nf90_inquire_dimension", nc_inq_dim, id_, id, name.data(), &length);
    all.push_back({name.data(), length});
  }
  return all;
}

std::vector<NetcdfVariable> NetcdfFile::variables() const {
  int count = 0;
  ncCall("nf90_inquire", nc_inq_nvars, id_, &count);
  std::vector<NetcdfVariable> all;
  for (int id = 0; id < count; ++id) {
    std::array<char, NC_MAX_NAME + 1> name{};
    int type = 0, rank = 0;
    ncCall("nf90_inquire_variable", nc_inq_var, id_, id, name.data(), &type, &rank, nullptr,
           nullptr);
    std::vector<int> dimensions(static_cast<std::size_t>(rank));
    ncCall("nf90_inquire_variable", nc_inq_vardimid, id_, id, dimensions.data());
    all.push_back({name.data(), type, std::move(dimensions)});
  }
  return all;
}

bool NetcdfFile::hasAttribute(int variable, const std::string& name) const {
  const std::scoped_lock lock(ncLock());
  return nc_inq_attid(id_, variable, name.c_str(), nullptr) == NC_NOERR;
}

std::string NetcdfFile::text(int variable, const std::string& name) const {
  const std::string call = joined("nf90_get_att - ", name);
  int type = 0;
  std::size_t length = 0;
  ncCall(call, nc_inq_att, id_, variable, name.c_str(), &type, &length);
  if (type == NC_STRING) {
    std::vector<char*> texts(length);
    ncCall(call, nc_get_att_string, id_, variable, name.c_str(), texts.data());
    std::string first = length > 0 && texts[0] ? texts[0] : "";
    nc_free_string(length, texts.data());
    return first;
  }
  std::string text(length, '\0');
  ncCall(call, nc_get_att_text, id_, variable, name.c_str(), text.data());
  return text;
}

std::vector<double> NetcdfFile::numbers(int variable, const std::string& name) const {
  const std::scoped_lock lock(ncLock());
  std::size_t length = 0;
  if (nc_inq_attlen(id_, variable, name.c_str(), &length) != NC_NOERR) return {};
  std::vector<double> values(length);
  const int status = nc_get_att_double(id_, variable, name.c_str(), values.data());
  return status == NC_NOERR ? values : std::vector<double>();
}

int NetcdfFile::addDimension(const std::string& name, std::size_t length) {
  int dimension = 0;
  ncCall(joined("nf90_def_dim(", name, ")"), nc_def_dim, id_, name.c_str(), length, &dimension);
  return dimension;
}

int NetcdfFile::addVariable(const std::string& name, int type, const std::vector<int>& dimensions) {
  int variable = 0;
  ncCall(joined("nf90_def_var(", name, ")"), nc_def_var, id_, name.c_str(), type,
         static_cast<int>(dimensions.size()), dimensions.data(), &variable);
  return variable;
}

void NetcdfFile::putText(int variable, const std::string& name, std::string_view text) {
  ncCall(joined("nf90_put_att(", name, ")"), nc_put_att_text, id_, variable, name.c_str(),
         text.size(), text.data());
}

void NetcdfFile::putNumbers(int variable, const std::string& name, int type,
                            const std::vector<double>& values) {
  ncCall(joined("nf90_put_att(", name, ")"), nc_put_att_double, id_, variable, name.c_str(), type,
         values.size(), values.data());
}

}  // namespace vortan
