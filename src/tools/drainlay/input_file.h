// An EPA SWMM input file (.inp): sections, their rows, and the words of a row.
//
//   const SwmmFile file(name);
//   file.forEachRow({"JUNCTIONS"}, [&](const SwmmRow& row) { levels.push_back(row.number(1)); });
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::drainlay {

struct SwmmSection {
  std::string_view name;          // "CONDUITS"
  std::string_view items{};       // what its rows are: "conduits"
  std::string_view row{};         // one of them in messages: "[conduits] block"
  std::string_view incomplete{};  // the message when one lacks a needed value; "": the usual one
  std::string_view accepted{};    // how rows should look
};

// Words lie between blanks and tabs, or in double quotes; ";" begins a comment. Columns count from
// 0. The run ends at a needed value that is missing and at a text in place of a number. Where a
// value may be missing, "*" stands for none.
class SwmmRow {
 public:
  explicit SwmmRow(const SwmmSection& section) : section_(section) {}
  void split(std::string_view line);

  std::size_t size() const { return words_.size(); }
  std::string_view line() const { return line_; }

  std::string_view text(std::size_t column) const;
  float number(std::size_t column) const { return static_cast<float>(real(column)); }
  double real(std::size_t column) const;

  bool has(std::size_t column) const { return column < size() && words_[column] != "*"; }
  std::string_view text(std::size_t column, std::string_view otherwise) const {
    return has(column) ? words_[column] : otherwise;
  }
  double real(std::size_t column, double otherwise) const {
    return has(column) ? real(column) : otherwise;
  }
  int integer(std::size_t column, int otherwise) const;
  [[noreturn]] void refuse(std::string_view message) const;

 private:
  [[noreturn]] void refuseValue() const;

  const SwmmSection& section_;
  std::string_view line_;
  std::vector<std::string_view> words_;
};

class SwmmFile {
 public:
  explicit SwmmFile(const std::string& name);

  bool has(std::string_view section) const;  // perhaps without a row

  // All sections of that name. The texts of a row last as long as the file.
  template <typename Read>
  void forEachRow(const SwmmSection& section, const Read& read) const {
    SwmmRow row(section);
    std::string_view text = textOf(section.name);
    while (!text.empty()) {
      const std::size_t end = text.find('\n');
      row.split(text.substr(0, end));
      text.remove_prefix(end + 1);
      if (row.size() > 0) read(row);
    }
  }

 private:
  std::string_view textOf(std::string_view section) const;

  std::map<std::string, std::string> sections_;  // lines by the letters that tell sections apart
};

}  // namespace vortan::drainlay
