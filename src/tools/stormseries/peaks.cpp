/*
 * Keeps the peaks by name over several files; startFile has to precede a file's first raise, as
 * the changed number makes raise list the name and size its storms.
 */
#include "tools/stormseries/peaks.h"

#include <algorithm>

#include "common/text/text.h"

namespace vortan::stormseries {

void PeakTable::clear() {
  all_.clear();
  listed_.clear();
}

void PeakTable::startFile(std::size_t storms) {
  listed_.clear();
  storms_ = storms;
  ++fileNumber_;
}

void PeakTable::raise(std::string_view name, std::size_t storm, float value) {
  Record& record = all_[strKeyNoCase(name)];
  if (record.file != fileNumber_) {
    record.name = strTrim(name);
    record.storms.resize(storms_, -99999);
    record.file = fileNumber_;
    // The map's elements keep their addresses when it grows, so these pointers hold until clear.
    listed_.push_back(&record);
  }
  record.storms[storm] = std::max(record.storms[storm], value);
}

}  // namespace vortan::stormseries
