#include "tools/resultcast/support.h"

#include <hdf5.h>

#include <algorithm>
#include <cstdio>

#include "tools/resultcast/xmdf/hdf5.h"

namespace vortan::test {
namespace {

template <typename T>
void append(std::string& bytes, const T& value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

std::string meshHeader(double levelOffset) {
  char line[200];
  std::snprintf(line, sizeof line, "MESH2D    %12.3f%12.3f%8.3f%8d%8d%12.3f%12.3f%12.3f\n", 0.0,
                0.0, 0.0, 2, 1, 10.0, 10.0, levelOffset);
  return line;
}

std::string mesh() {
  return meshHeader() +
         "MESHPART \"ground\"\n"
         "E4Q 1 1 2 5 4 1 1 1 0\n"
         "E4Q 2 2 3 6 5 1 1 2 0\n"
         "MESHPART \"1D\"\n"
         "E3T 3 7 9 8 2 0 0 0 \"C \"\n"
         "ND 1 0 0 0 0 0 0 0\n"
         "ND 2 10 0 0 0 0 0 0\n"
         "ND 3 20 0 0 0 0 0 0\n"
         "ND 4 0 10 0 0 0 0 0\n"
         "ND 5 10 10 0 0 0 0 0\n"
         "ND 6 20 10 0 0 0 0 0\n"
         "ND 7 30 0 0 0 2 1 3\n"
         "ND 8 30 10 0 0 2 1 3\n"
         "ND 9 40 0 0 0 2 1 3\n";
}

std::string datFile(const std::vector<DatStep>& steps, const std::string& name, bool isVector,
                    std::int32_t valueCount, std::int32_t cellCount) {
  std::string bytes;
  for (const std::int32_t card :
       {3000, 100, 3, 110, 4, 120, 1, isVector ? 140 : 130, 170, valueCount, 180, cellCount, 190})
    append(bytes, card);
  bytes += name + std::string(40 - name.size(), ' ');
  for (const DatStep& step : steps) {
    append(bytes, std::int32_t{200});
    append(bytes, static_cast<std::int8_t>(!step.wet.empty()));
    append(bytes, step.time);
    for (const std::uint8_t flag : step.wet) append(bytes, flag);
    for (const float value : step.values) append(bytes, value);
  }
  append(bytes, std::int32_t{210});
  return bytes;
}

resultcast::MESH_RESULT_TYPE scalars(float time, const std::vector<float>& values,
                                     const std::vector<std::uint8_t>& active) {
  resultcast::MESH_RESULT_TYPE result;
  result.time = resultcast::timeFromCode(time);
  result.values = values;
  result.active = active;
  return result;
}

resultcast::MESH_RESULT_TYPE vectors(float time, const std::vector<float>& x,
                                     const std::vector<float>& y,
                                     const std::vector<std::uint8_t>& active) {
  resultcast::MESH_RESULT_TYPE result = scalars(time, x, active);
  result.isVector = true;
  result.yValues = y;
  return result;
}

std::string messageOf(const std::function<void()>& action) {
  H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr);
  try {
    action();
  } catch (const resultcast::Hdf5Error& error) {
    return error.text;
  }
  return "";
}

std::string Resultcast::outputs(const std::vector<std::string>& arguments) const {
  const std::vector<std::string> before = folder.names();
  const ProgramResult result = run(arguments);
  if (result.status != 0) return "status " + std::to_string(result.status) + result.errors;
  std::string names;
  for (const std::string& name : folder.names()) {
    if (std::ranges::find(before, name) != before.end()) continue;
    names += (names.empty() ? "" : " ") + name;
    std::filesystem::remove(folder.path(name));
  }
  return names;
}

}  // namespace vortan::test
