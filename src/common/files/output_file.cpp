#include "common/files/output_file.h"

#include <filesystem>
#include <set>
#include <utility>

#include "common/files/paths.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/file.h"

namespace vortan {

namespace fs = std::filesystem;

namespace {

bool givenUp = false;
std::set<std::string> claimedNames;

// Names of what is already open, which may well be a regular file: `> file`.
bool isOpenStream(std::string_view name) {
  return name.starts_with("/dev/std") || name.starts_with("/dev/fd/") || name.starts_with("/proc/");
}

// The file behind symbolic links, also when the last one leads to a file that is still to be made.
std::string behindLinks(fs::path path) {
  std::error_code failure;
  for (int links = 0; links < 40 && !isOpenStream(path.native()); ++links) {
    if (!fs::is_symlink(fs::symlink_status(path, failure))) break;
    path = path.parent_path() / fs::read_symlink(path, failure);
  }
  return path.string();
}

bool isWrittenDirectly(const std::string& target) {
  if (isOpenStream(target) || pathExtension(target) == ".log") return true;
  std::error_code failure;
  const fs::file_status status = fs::status(target, failure);
  if (!fs::exists(status)) return false;
  const std::string folder = pathFolder(target);
  return !fs::is_regular_file(status) || !mayWrite(target) ||
         !mayWrite(folder.empty() ? "." : folder);
}

}  // namespace

OutputFile::OutputFile(std::string_view name)
    : name_(pathNativeSeparators(name)), target_(behindLinks(name_)), writeName_(target_) {
  if (isWrittenDirectly(target_)) return;
  // When this fails, so will the writer who opens the name, and for the same reason.
  createTemporaryFile(pathFolder(target_), pathExtensionKeepCase(target_), target_, writeName_);
  removeWhenInterrupted(writeName_);
}

OutputFile::OutputFile(OutputFile&& other) noexcept { *this = std::move(other); }

OutputFile& OutputFile::operator=(OutputFile&& other) noexcept {
  std::swap(name_, other.name_);
  std::swap(target_, other.target_);
  std::swap(writeName_, other.writeName_);
  return *this;
}

OutputFile::~OutputFile() { giveUp(); }

void OutputFile::giveUp() {
  if (writeName_ != target_) {
    std::error_code ignored;
    fs::remove(writeName_, ignored);
    keepWhenInterrupted(writeName_);
  }
  writeName_ = target_;
}

bool OutputFile::commit(std::string& reason) {
  if (writeName_ == target_) return true;
  std::error_code failure;
  if (!givenUp) fs::rename(writeName_, target_, failure);
  if (givenUp || failure) {
    giveUp();
    reason = failure.message();
    return !failure;
  }
  keepWhenInterrupted(writeName_);
  writeName_ = target_;
  return true;
}

OutputsGivenUp::OutputsGivenUp(bool now) : before_(givenUp) { givenUp = givenUp || now; }
OutputsGivenUp::~OutputsGivenUp() { givenUp = before_; }
bool outputsAreGivenUp() { return givenUp; }

std::string claimOutputName(std::string_view name) {
  const std::string wanted = pathNativeSeparators(name);
  std::string free = wanted;
  for (int number = 2; !claimedNames.insert(pathCanonical(free)).second; ++number) {
    free = joined(pathStripExtension(wanted), "_", std::to_string(number),
                  pathExtensionKeepCase(wanted));
  }
  if (free != wanted) {
    msgWrite(1, joined("WARNING - This run has already written \"", wanted, "\"."),
             joined("          Writing \"", free, "\" in its place."));
  }
  return free;
}

void forgetClaimedNames() { claimedNames.clear(); }

}  // namespace vortan
