// Outputs that replace files only when they are whole.
//
// The bytes go to a temporary name in the same folder, which takes the final name at commit(). When
// the object ends without it, the run has failed: the temporary file goes and an older file of that
// name stays. So an output may have the name of an input that is still being read.
//
// A whole result is never thrown away: where it can't take its name it is copied into place, else
// the user is asked to free the name, else it is kept under a name that is shown.
//
// Written directly: a name that is no regular file ("/dev/stdout"); a .log, which is read while it
// grows and tells why a run failed; a file in a folder that takes no new ones.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "host/file.h"

namespace vortan {

struct Renaming;

class OutputFile {
 public:
  OutputFile() = default;
  explicit OutputFile(std::string_view name);
  // For libraries that write files by name and others beside them (.tfw, .aux.xml), named after the
  // first: all of them take their names.
  static OutputFile withSideFiles(std::string_view name);
  OutputFile(OutputFile&& other) noexcept;
  OutputFile& operator=(OutputFile&& other) noexcept;
  ~OutputFile();

  const std::string& name() const { return name_; }            // the final name
  const std::string& writeName() const { return writeName_; }  // where to write until then

  void rename(std::string_view name);  // to another one in the same folder

  // Call it after the file was closed without error. False, with the reason, on failure.
  bool commit(std::string& reason);

 private:
  friend class OutputSet;
  void addTo(std::vector<Renaming>& files) const;
  void drop();

  std::string name_;
  std::string target_;     // the file behind the name, which may be a symbolic link
  std::string writeName_;  // equal to the target when it is written directly
  std::string folder_;     // a temporary one that holds the file and those beside it
};

// Files that take their names together or not at all: .shp with .dbf, .flt with .hdr. Outputs that
// are committed while it exists wait for takeNames(); without that they are given up.
class OutputSet {
 public:
  OutputSet();
  ~OutputSet();
  OutputSet(const OutputSet&) = delete;
  OutputSet& operator=(const OutputSet&) = delete;

  std::vector<std::string> names() const;  // of the files that wait
  void takeNames();                        // ends the run when it can't

 private:
  friend class OutputFile;
  friend void removeOutdated(const std::string& name);
  friend void lockFolder(const std::string& folder);

  OutputSet* outer_;
  std::vector<OutputFile> files_;
  std::vector<std::string> outdated_;
  std::map<std::string, LockFile> locks_;  // by their names
};
// Removes a file that belongs to an older output of that name, if there is one. Within a set it
// goes when the set takes its names, unless the set has written it anew.
void removeOutdated(const std::string& name);
// For names that depend on what the folder holds: other runs that call it wait until the set, the
// outermost one, has taken its names. A missing folder is made.
void lockFolder(const std::string& folder);

// While one exists, the run is ending because it failed: commit() drops the output and reports no
// error. So layers and units can be closed in the usual way without replacing anything.
class OutputsGivenUp {
 public:
  explicit OutputsGivenUp(bool givenUp);
  ~OutputsGivenUp();
  OutputsGivenUp(const OutputsGivenUp&) = delete;
  OutputsGivenUp& operator=(const OutputsGivenUp&) = delete;

 private:
  bool before_;
};
bool outputsAreGivenUp();

}  // namespace vortan
