// Open files. What isn't closed is closed at the end of the run.
//
//   InputText list(name);
//   for (std::string_view line; list->readLine(line);) ...
//   list.close();
//
//   OutputText table(name);
//   table->writeLine("ID,Level");
//   table.close();
//
//   OpenFile grid("BO", claimOutputName(name));
//   grid->write(bytes);
//   grid.close();
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/claims.h"
#include "common/files/file_unit.h"

namespace vortan {

class OpenFile {
 public:
  OpenFile() = default;  // none
  // Mode codes: open.h. Where there is no such input the user is asked for another. The name of an
  // output was claimed, or follows from one that was: "a.prj" beside "a.shp".
  OpenFile(std::string_view mode, std::string_view name);
  OpenFile(OpenFile&& other) noexcept { *this = std::move(other); }
  OpenFile& operator=(OpenFile&& other) noexcept;

  explicit operator bool() const { return file_ != nullptr; }
  FileUnit& operator*() const { return *file_; }
  FileUnit* operator->() const { return file_; }
  int unit() const { return unit_; }  // for routines that take a number
  void close();                       // a failed read or write ends the run here

 private:
  int unit_ = 0;
  FileUnit* file_ = nullptr;
};

struct InputText : OpenFile {
  explicit InputText(std::string_view name) : OpenFile("I ", name) {}
};

// What a file begins with, in whole lines that end with "\n" alone: at least so many characters
// where it has them. "" when there is none.
std::string beginningOf(const std::string& file, std::size_t length);

// KeepRules for tables. An empty file may be replaced, too.
//
// What an earlier run has written begins with one of these, which may have several lines.
KeepRule unlessItBegins(std::vector<std::string_view> texts);
// It has this heading and, in some runs, further columns behind it: "MinimumMaximum". "#" in them
// is a number. Spreadsheets change quotes, separators and blanks, so the rest counts alone.
KeepRule unlessItIsHeaded(std::string_view heading, std::vector<std::string_view> further = {});
// The first line that has any letter or digit, without all else but "_".
std::string headingOf(const std::string& file);

// Takes another name when this run has written a file of that name already.
struct OutputText : OpenFile {
  explicit OutputText(std::string_view name, const KeepRule& keeps = {})
      : OpenFile("O ", claimOutputName(name, keeps)) {}
};

}  // namespace vortan
