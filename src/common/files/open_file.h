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

// A KeepRule for tables: what an earlier run has written begins with one of these, or is empty.
// They may have several lines.
KeepRule unlessItBegins(std::vector<std::string_view> texts);

// Takes another name when this run has written a file of that name already.
struct OutputText : OpenFile {
  explicit OutputText(std::string_view name, const KeepRule& keeps = {})
      : OpenFile("O ", claimOutputName(name, keeps)) {}
};

}  // namespace vortan
