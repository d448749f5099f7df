#include "tools/resultcast/xmdf/hdf5.h"

#include <hdf5.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "common/files/declared_size.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

constexpr Hdf5Size usualChunk = 128;

// While one exists, the library prints no errors: a question whose answer may be no.
class QuietErrors {
 public:
  QuietErrors() {
    H5Eget_auto2(H5E_DEFAULT, &print_, &data_);
    H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr);
  }
  ~QuietErrors() { H5Eset_auto2(H5E_DEFAULT, print_, data_); }
  QuietErrors(const QuietErrors&) = delete;
  QuietErrors& operator=(const QuietErrors&) = delete;

 private:
  H5E_auto2_t print_ = nullptr;
  void* data_ = nullptr;
};

[[noreturn]] void fail(std::string_view text) { throw Hdf5Error{std::string(text)}; }

Hdf5Size product(const Hdf5Sizes& sizes) {
  return std::accumulate(sizes.begin(), sizes.end(), Hdf5Size{1}, std::multiplies<>());
}

int rankOf(const Hdf5Sizes& sizes) { return static_cast<int>(sizes.size()); }

// What addresses an object, to notice a link that leads back to a group above it.
struct Address {
  unsigned long file;
  haddr_t object;
  bool operator==(const Address&) const = default;
};

void collectGroups(Hdf5Id group, const std::string& path, std::string_view groupType,
                   std::vector<Address>& above, std::vector<std::string>& found) {
  H5G_info_t members;
  xft_hdf5_result(H5Gget_info(group, &members), "Reading group members");
  for (hsize_t i = 0; i < members.nlinks; ++i) {
    const auto readName = [&](char* text, std::size_t size) {
      return xft_hdf5_result(
          H5Lget_name_by_idx(group, ".", H5_INDEX_NAME, H5_ITER_INC, i, text, size, H5P_DEFAULT),
          "Reading group member info");
    };
    std::string name(static_cast<std::size_t>(readName(nullptr, 0)), '\0');
    readName(name.data(), name.size() + 1);
    if (!xft_link_exists(group, name)) continue;

    const XFTWRAPPER member(H5Oopen(group, name.c_str(), H5P_DEFAULT), "Opening child group");
    H5O_info_t info;
    xft_hdf5_result(H5Oget_info2(member, &info, H5O_INFO_BASIC), "Reading group member info");
    const Address address{info.fileno, info.addr};
    if (info.type != H5O_TYPE_GROUP || std::ranges::find(above, address) != above.end()) continue;
    const std::string memberPath = path.empty() ? name : joined(path, "/", name);
    if (xftAttributeExists(member, "Grouptype") &&
        strEqualNoCase(xft_read_string_attribute(member, "Grouptype"), groupType))
      found.push_back(memberPath);
    above.push_back(address);
    collectGroups(member, memberPath, groupType, above, found);
    above.pop_back();
  }
}

// The one text that an attribute or a dataset holds. `read` fetches it as the file stores it.
template <typename Read>
std::string readText(Hdf5Id space, Hdf5Id type, Read read) {
  if (H5Sget_simple_extent_npoints(space) != 1)
    fail("Trying to read attribute with multiple values as a single value");
  if (H5Tget_class(type) != H5T_STRING) fail("Trying to read a number as a text");
  std::string text;
  if (H5Tis_variable_str(type) > 0) {
    char* characters = nullptr;
    read(&characters);
    if (characters != nullptr) text = characters;
    H5free_memory(characters);
  } else {
    text.resize(H5Tget_size(type));
    read(text.data());
    text.resize(std::min(text.find('\0'), text.size()));
  }
  return std::string(strTrimRight(text));
}

// A text as it is stored: of its own length and one NUL.
XFTWRAPPER textType(std::string_view text) {
  XFTWRAPPER type(H5Tcopy(H5T_C_S1), "Copy string type");
  xft_hdf5_result(H5Tset_size(type, text.size() + 1), "Set string size");
  return type;
}

void writeAttribute(Hdf5Id object, std::string_view name, Hdf5Id type, const void* value,
                    std::string_view action) {
  const std::string text(name);
  if (xftAttributeExists(object, name)) xft_hdf5_result(H5Adelete(object, text.c_str()), action);
  const XFTWRAPPER space(H5Screate(H5S_SCALAR), action);
  const XFTWRAPPER attribute(
      H5Acreate2(object, text.c_str(), type, space, H5P_DEFAULT, H5P_DEFAULT), action);
  xft_hdf5_result(H5Awrite(attribute, type, value), action);
}

template <typename Number>
Number readNumber(Hdf5Id object, std::string_view name, Hdf5Id type, std::string_view action) {
  const XFTWRAPPER attribute(H5Aopen(object, std::string(name).c_str(), H5P_DEFAULT), action);
  const XFTWRAPPER space(H5Aget_space(attribute), action);
  if (H5Sget_simple_extent_npoints(space) != 1)
    fail("Trying to read attribute with multiple values as a single value");
  Number value{};
  xft_hdf5_result(H5Aread(attribute, type, &value), action);
  return value;
}

// "2D"
std::string dimensionsOf(const Hdf5Sizes& sizes) { return strFromInt(rankOf(sizes)) + "D"; }

// Opens the part of the dataset that a block names, to "read" or to "write" it.
XFTWRAPPER selectBlock(Hdf5Id dataset, const Hdf5Block& block, std::string_view action) {
  const Hdf5Sizes size = xft_dataset_size(dataset);
  const std::string rank = dimensionsOf(block.count);
  if (size.size() != block.count.size())
    fail(joined("Error trying to ", action, " portion of a non ", rank, " dataset as a ", rank,
                " dataset"));
  for (std::size_t i = 0; i < size.size(); ++i) {
    if (block.offset[i] > size[i] || block.count[i] > size[i] - block.offset[i])
      fail(joined("Out of range ", action == "read" ? "reading " : "writing ", rank,
                  " dataset portion"));
  }
  XFTWRAPPER space(H5Dget_space(dataset), joined("Get space for dataset to ", action, " portion"));
  if (!size.empty())
    xft_hdf5_result(H5Sselect_hyperslab(space, H5S_SELECT_SET, block.offset.data(), nullptr,
                                        block.count.data(), nullptr),
                    joined("Unable to select hyperslab to ", action, " portion ", rank));
  return space;
}

XFTWRAPPER blockInMemory(const Hdf5Block& block, std::string_view action) {
  const Hdf5Size count = product(block.count);
  return {H5Screate_simple(1, &count, nullptr),
          joined("Unable to create memory hyperslab to ", action, " portion ",
                 dimensionsOf(block.count))};
}

// Filters in this order: few bits, bytes sorted by their place, deflate.
XFTWRAPPER xft_dataset_create_props(const Hdf5Storage& storage) {
  constexpr std::string_view action = "Create dataset params";
  XFTWRAPPER properties(H5Pcreate(H5P_DATASET_CREATE), action);
  if (storage.chunk.empty()) return properties;
  xft_hdf5_result(H5Pset_chunk(properties, rankOf(storage.chunk), storage.chunk.data()), action);
  if (storage.compression < 1) return properties;
  if (storage.fewBitsForInts)
    xft_hdf5_result(H5Pset_scaleoffset(properties, H5Z_SO_INT, H5Z_SO_INT_MINBITS_DEFAULT), action);
  xft_hdf5_result(H5Pset_shuffle(properties), action);
  xft_hdf5_result(H5Pset_deflate(properties, static_cast<unsigned>(storage.compression)), action);
  return properties;
}

}  // namespace

Hdf5Id xft_hdf5_result(Hdf5Id status, std::string_view action) {
  if (status < 0) fail(joined("HDF5 error # ", strFromInt(status), " while ", action));
  return status;
}

XFTWRAPPER& XFTWRAPPER::operator=(XFTWRAPPER&& other) noexcept {
  std::swap(id_, other.id_);
  return *this;
}

int XFTWRAPPER::release() {
  const Hdf5Id id = std::exchange(id_, 0);
  if (id <= 0 || H5Iis_valid(id) <= 0) return 0;  // its file was closed before it
  return H5Iget_type(id) == H5I_FILE ? H5Fclose(id) : H5Idec_ref(id);
}

template <>
Hdf5Id xftMemoryType<float>() {
  return H5T_NATIVE_FLOAT;
}
template <>
Hdf5Id xftMemoryType<double>() {
  return H5T_NATIVE_DOUBLE;
}
template <>
Hdf5Id xftMemoryType<std::int32_t>() {
  return H5T_NATIVE_INT32;
}
template <>
Hdf5Id xftMemoryType<std::int64_t>() {
  return H5T_NATIVE_INT64;
}
template <>
Hdf5Id xftMemoryType<std::uint8_t>() {
  return H5T_NATIVE_UINT8;
}

bool xft_link_exists(Hdf5Id location, std::string_view name) {
  const QuietErrors quiet;
  return H5Oexists_by_name(location, std::string(name).c_str(), H5P_DEFAULT) > 0;
}

XFTWRAPPER xft_open_group(Hdf5Id location, std::string_view path) {
  return {H5Gopen2(location, std::string(path).c_str(), H5P_DEFAULT),
          joined("Opening XMDF group ", path)};
}

XFTWRAPPER xft_open_dataset(Hdf5Id location, std::string_view name) {
  return {H5Dopen2(location, std::string(name).c_str(), H5P_DEFAULT),
          joined("Open dataset ", name)};
}

XFTWRAPPER xftOpenDatasetForSteps(Hdf5Id location, std::string_view name) {
  constexpr std::string_view action = "Get chunks of dataset";
  XFTWRAPPER dataset = xft_open_dataset(location, name);
  const XFTWRAPPER properties(H5Dget_create_plist(dataset), action);
  const Hdf5Sizes size = xft_dataset_size(dataset);
  if (H5Pget_layout(properties) != H5D_CHUNKED) return dataset;
  Hdf5Sizes chunk(size.size());
  xft_hdf5_result(H5Pget_chunk(properties, rankOf(chunk), chunk.data()), action);
  Hdf5Size chunks = 1;
  for (std::size_t i = 1; i < size.size(); ++i) chunks *= (size[i] + chunk[i] - 1) / chunk[i];

  constexpr Hdf5Size mostBytes = Hdf5Size{2} << 30;
  const XFTWRAPPER type(H5Dget_type(dataset), action);
  const Hdf5Size bytes = std::min(product(chunk) * chunks * H5Tget_size(type), mostBytes);
  const XFTWRAPPER access(H5Pcreate(H5P_DATASET_ACCESS), action);
  const std::size_t slots = std::min<Hdf5Size>(chunks * 16, 1'000'000) | 1;
  xft_hdf5_result(H5Pset_chunk_cache(access, slots, bytes + 1, 1.0), action);
  dataset.release();  // the cache is settled by the first one to open it
  return {H5Dopen2(location, std::string(name).c_str(), access), joined("Open dataset ", name)};
}

XFTWRAPPER xft_create_or_open_group(Hdf5Id location, std::string_view path,
                                    std::string_view groupType) {
  if (strIsBlank(path)) fail("Trying to create empty subgroup");
  if (xft_link_exists(location, path)) {
    XFTWRAPPER group = xft_open_group(location, path);
    if (!strEqualNoCase(xft_read_string_attribute(group, "Grouptype"), groupType))
      fail("Trying to overwrite a group with a different type");
    return group;
  }
  constexpr std::string_view action = "Create or Open Dataset Group";
  const XFTWRAPPER withParents(H5Pcreate(H5P_LINK_CREATE), action);
  xft_hdf5_result(H5Pset_create_intermediate_group(withParents, 1), action);
  XFTWRAPPER group(
      H5Gcreate2(location, std::string(path).c_str(), withParents, H5P_DEFAULT, H5P_DEFAULT),
      action);
  xft_write_string_attribute(group, "Grouptype", groupType);
  return group;
}

std::vector<std::string> xft_collect_group_paths(Hdf5Id location, std::string_view groupType) {
  std::vector<std::string> found;
  H5O_info_t info;
  xft_hdf5_result(H5Oget_info2(location, &info, H5O_INFO_BASIC), "Reading group members");
  std::vector<Address> above{{info.fileno, info.addr}};
  collectGroups(location, "", groupType, above, found);
  return found;
}

bool xftAttributeExists(Hdf5Id object, std::string_view name) {
  return xft_hdf5_result(H5Aexists(object, std::string(name).c_str()),
                         "Checking group type attribute") > 0;
}

std::string xft_read_string_attribute(Hdf5Id object, std::string_view name) {
  constexpr std::string_view action = "Get attribute string";
  const XFTWRAPPER attribute(H5Aopen(object, std::string(name).c_str(), H5P_DEFAULT), action);
  const XFTWRAPPER space(H5Aget_space(attribute), action);
  const XFTWRAPPER type(H5Aget_type(attribute), action);
  return readText(space, type,
                  [&](void* text) { xft_hdf5_result(H5Aread(attribute, type, text), action); });
}

void xft_write_string_attribute(Hdf5Id object, std::string_view name, std::string_view text) {
  const std::string value(strTrimRight(text));
  writeAttribute(object, name, textType(value), value.c_str(), "Set attribute string");
}

std::string xft_read_crs_attribute(Hdf5Id location, std::string_view object,
                                   std::string_view name) {
  const XFTWRAPPER holder(H5Oopen(location, std::string(object).c_str(), H5P_DEFAULT),
                          "Get attribute info");
  std::string text = xft_read_string_attribute(holder, name);
  printLine("CRS: ", text);
  return text;
}

int xft_read_int_attribute(Hdf5Id object, std::string_view name) {
  return readNumber<int>(object, name, H5T_NATIVE_INT, "Reading integer group attribute");
}

void xft_write_int_attribute(Hdf5Id object, std::string_view name, std::int64_t value) {
  if (!std::in_range<int>(value))
    fail(joined("Value exceeds the range of the ", name, " attribute"));
  const int number = static_cast<int>(value);
  writeAttribute(object, name, H5T_NATIVE_INT, &number, "Writing integer group attribute");
}

void xft_write_num_times(Hdf5Id group, std::int64_t count) {
  if (!std::in_range<int>(count))
    fail("Timestep count exceeds the range of the NumTimes attribute");
  xft_write_int_attribute(group, "NumTimes", count);
}

double xft_read_real8_attribute(Hdf5Id object, std::string_view name) {
  return readNumber<double>(object, name, H5T_NATIVE_DOUBLE, "Reading real8 group attribute");
}

void xft_write_real8_attribute(Hdf5Id object, std::string_view name, double value) {
  writeAttribute(object, name, H5T_NATIVE_DOUBLE, &value, "Writing real8 group attribute");
}

Hdf5Sizes xft_dataset_size(Hdf5Id dataset) {
  const XFTWRAPPER space(H5Dget_space(dataset), "Get space for dataset to read sizes");
  const Hdf5Id rank = xft_hdf5_result(H5Sget_simple_extent_ndims(space), "Get space ndims");
  Hdf5Sizes size(static_cast<std::size_t>(rank));
  xft_hdf5_result(H5Sget_simple_extent_dims(space, size.data(), nullptr), "Get space extent dims");
  return size;
}

Hdf5Size xftCountValues(Hdf5Id dataset, std::size_t valueSize) {
  constexpr std::string_view action = "Get size of file";
  const XFTWRAPPER file(H5Iget_file_id(dataset), action);
  hsize_t fileSize = 0;
  xft_hdf5_result(H5Fget_filesize(file, &fileSize), action);
  const Hdf5Sizes size = xft_dataset_size(dataset);
  auto bytes = static_cast<double>(valueSize);
  for (const Hdf5Size length : size) bytes *= static_cast<double>(length);
  if (!canHold(fileSize, bytes)) fail("The file is too small for the sizes that it declares");
  return product(size);
}

void xft_read_portion(Hdf5Id dataset, const Hdf5Block& block, Hdf5Id memoryType, void* values) {
  const XFTWRAPPER inFile = selectBlock(dataset, block, "read");
  const XFTWRAPPER inMemory = blockInMemory(block, "read");
  xft_hdf5_result(H5Dread(dataset, memoryType, inMemory, inFile, H5P_DEFAULT, values),
                  "Unable to read dataset portion " + dimensionsOf(block.count));
}

void xft_write_portion(Hdf5Id dataset, const Hdf5Block& block, Hdf5Id memoryType,
                       const void* values) {
  const XFTWRAPPER inFile = selectBlock(dataset, block, "write");
  const XFTWRAPPER inMemory = blockInMemory(block, "write");
  xft_hdf5_result(H5Dwrite(dataset, memoryType, inMemory, inFile, H5P_DEFAULT, values),
                  "Unable to write to write portion " + dimensionsOf(block.count));
}

XFTWRAPPER xft_create_dataset(Hdf5Id location, std::string_view name, Hdf5Id fileType,
                              const Hdf5Sizes& size, bool mayGrow, const Hdf5Storage& storage) {
  const std::string text(name);
  if (xft_link_exists(location, name))
    xft_hdf5_result(H5Ldelete(location, text.c_str(), H5P_DEFAULT), "Deleting existing dataset");
  Hdf5Sizes most = size;
  if (mayGrow) most.front() = H5S_UNLIMITED;
  const std::string action = joined("Create dataset ", name);
  const XFTWRAPPER space(H5Screate_simple(rankOf(size), size.data(), most.data()), action);
  return {H5Dcreate2(location, text.c_str(), fileType, space, H5P_DEFAULT,
                     xft_dataset_create_props(storage), H5P_DEFAULT),
          action};
}

Hdf5Storage xftUsualStorage(const Hdf5Sizes& size, int compression) {
  Hdf5Storage storage{.chunk = Hdf5Sizes(size.size(), 1), .compression = 0};
  for (std::size_t i = size.size() - std::min<std::size_t>(size.size(), 2); i < size.size(); ++i)
    storage.chunk[i] = std::clamp(size[i], Hdf5Size{1}, usualChunk);
  if (storage.chunk != size) storage.compression = compression;
  return storage;
}

void xft_extend_dataset(Hdf5Id dataset, const Hdf5Sizes& size) {
  const Hdf5Sizes before = xft_dataset_size(dataset);
  const std::string rank = dimensionsOf(size);
  if (before.size() != size.size())
    fail(joined("Error trying to extend a non ", rank, " dataset as a ", rank, " dataset"));
  if (!std::equal(before.begin() + 1, before.end(), size.begin() + 1))
    fail(joined("Dims2 do not match unable to extend ", strLower(rank), " dataset"));
  if (before != size)
    xft_hdf5_result(H5Dset_extent(dataset, size.data()), "Unable to extend dataset");
}

Hdf5Size xftEntryCount(Hdf5Id location, std::string_view name) {
  if (!xft_link_exists(location, name)) return 0;
  const Hdf5Sizes size = xft_dataset_size(xft_open_dataset(location, name));
  return size.empty() ? 0 : size.front();
}

Hdf5Size xftAppendRows(Hdf5Id group, std::initializer_list<Hdf5Column> columns, Hdf5Size count) {
  const Hdf5Size first = xftEntryCount(group, std::rbegin(columns)->name);
  if (count == 0) return first;
  for (const Hdf5Column& column : columns) {
    const XFTWRAPPER dataset =
        xft_link_exists(group, column.name)
            ? xft_open_dataset(group, column.name)
            : xft_create_dataset(group, column.name, column.type, {0}, true, {.chunk = {10}});
    xft_extend_dataset(dataset, {first + count});
    xft_write_portion(dataset, {{first}, {count}}, column.type, column.values);
  }
  return first;
}

std::string xft_read_string_dataset(Hdf5Id location, std::string_view name) {
  constexpr std::string_view action = "Reading string dataset";
  const XFTWRAPPER dataset = xft_open_dataset(location, name);
  const XFTWRAPPER space(H5Dget_space(dataset), action);
  const XFTWRAPPER type(H5Dget_type(dataset), action);
  return readText(space, type, [&](void* text) {
    xft_hdf5_result(H5Dread(dataset, type, H5S_ALL, H5S_ALL, H5P_DEFAULT, text), action);
  });
}

void xft_write_string_dataset(Hdf5Id location, std::string_view name, std::string_view text) {
  const std::string value(strTrimRight(text));
  const XFTWRAPPER type = textType(value);
  const XFTWRAPPER dataset = xft_create_dataset(location, name, type, {1}, false, {});
  xft_write_portion(dataset, {{0}, {1}}, type, value.c_str());
}

}  // namespace vortan::resultcast
