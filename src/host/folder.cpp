#include "host/folder.h"

#include <dirent.h>
#include <sys/stat.h>

#include <memory>

namespace vortan {

bool forEachEntry(const std::string& folder,
                  const std::function<void(std::string_view name, bool isFolder)>& visit) {
  struct Close {
    void operator()(DIR* opened) const { closedir(opened); }
  };
  const std::unique_ptr<DIR, Close> opened(opendir(folder.empty() ? "." : folder.c_str()));
  if (!opened) return false;
  while (const dirent* entry = readdir(opened.get())) {
    bool isFolder = entry->d_type == DT_DIR;
    if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN) {
      struct stat status;
      isFolder =
          fstatat(dirfd(opened.get()), entry->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
    }
    visit(entry->d_name, isFolder);
  }
  return true;
}

}  // namespace vortan
