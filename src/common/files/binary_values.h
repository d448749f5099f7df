// Numbers that stand one behind the other in a binary file, in either byte order.
#pragma once

#include <span>

#include "common/files/file_unit.h"
#include "common/text/bytes.h"

namespace vortan {

// False when the file ends before.
template <typename Value>
bool readValues(FileUnit& file, std::span<Value> values, ByteOrder order = ByteOrder::little) {
  if (file.read(values.data(), values.size_bytes()) != values.size_bytes()) return false;
  if (order != machineByteOrder)
    for (Value& value : values) value = reversedBytes(value);
  return true;
}

template <typename Value>
void writeValues(FileUnit& file, std::span<const Value> values,
                 ByteOrder order = ByteOrder::little) {
  if (order == machineByteOrder) {
    file.write({reinterpret_cast<const char*>(values.data()), values.size_bytes()});
    return;
  }
  for (const Value value : values) {
    char bytes[sizeof(Value)];
    toBytes(bytes, value, order);
    file.write({bytes, sizeof bytes});
  }
}

}  // namespace vortan
