// Text files that one routine reads or writes. What isn't closed is closed at the end of the run.
//
//   InputText list(name);
//   for (std::string_view line; list->readLine(line);) ...
//   list.close();
//
//   OutputText table(name);
//   table->writeLine("ID,Level");
//   table.close();
#pragma once

#include <string_view>
#include <vector>

#include "common/files/claims.h"
#include "common/files/file_unit.h"

namespace vortan {

class TextFile {
 public:
  TextFile(const TextFile&) = delete;
  TextFile& operator=(const TextFile&) = delete;

  FileUnit& operator*() const { return *file_; }
  FileUnit* operator->() const { return file_; }
  void close();  // a failed read or write ends the run here

 protected:
  TextFile(std::string_view mode, std::string_view name);

 private:
  int unit_ = 0;
  FileUnit* file_;
};

// Where there is no such file the user is asked for another.
struct InputText : TextFile {
  explicit InputText(std::string_view name) : TextFile("I ", name) {}
};

// A KeepRule for tables: what an earlier run has written begins with one of these, or is empty.
KeepRule unlessItBegins(std::vector<std::string_view> texts);

// Takes another name when this run has written a file of that name already.
class OutputText : public TextFile {
 public:
  explicit OutputText(std::string_view name, const KeepRule& keeps = {});
  // For a name that was claimed, or one that follows from such a name: "a.prj" beside "a.shp".
  static OutputText claimed(std::string_view name) { return {"O ", name}; }

 private:
  using TextFile::TextFile;
};

}  // namespace vortan
