#include "tools/stormseries/series.h"

#include "common/text/text.h"

namespace vortan::stormseries {

void Columns::addRow(std::span<const float> row) {
  for (std::size_t column = 0; column < columns_.size(); ++column)
    columns_[column].push_back(row[column]);
}

void PeakTable::clear() {
  all_.clear();
  listed_.clear();
}

void PeakTable::startFile(std::string_view baseName, std::size_t storms) {
  listed_.clear();
  baseName_ = baseName;
  storms_ = storms;
  ++fileNumber_;
}

void PeakTable::raise(std::string_view name, std::size_t storm, float value) {
  Record& record = all_[strUpper(strTrim(strRemoveTabs(strRemoveQuotes(name))))];
  if (record.file != fileNumber_) {
    record.name = strTrim(name);
    record.storms.resize(storms_);
    record.file = fileNumber_;
    listed_.push_back(&record);
  }
  Peak& peak = record.storms[storm];
  if (value > peak.value) peak = {value, baseName_};
}

}  // namespace vortan::stormseries
