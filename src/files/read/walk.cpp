/*
 * Walks a tree of folders depth first and shows each entry to a callback, whose answer steers the
 * walk. Each folder is read to its end, closed and sorted before its entries are shown, so only
 * one is open at a time, however deep the tree. `enter` and `show` call each other down to the
 * depth limit, and a stop travels back through them as false.
 */
#include "files/read/walk.h"

#include <dirent.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

struct Listed {
  std::string name;
  unsigned char type;  // DT_UNKNOWN where the file system doesn't tell it here.
};

// What can be read of it, sorted, and the error that ended the reading.
std::pair<std::vector<Listed>, std::error_code> list(const fs::path& folder) {
  std::vector<Listed> listed;
  const std::unique_ptr<DIR, int (*)(DIR*)> open_folder(opendir(folder.c_str()), closedir);
  if (!open_folder) return {std::move(listed), last_error()};
  errno = 0;
  while (const dirent* entry = readdir(open_folder.get())) {
    const std::string_view name = entry->d_name;
    if (name != "." && name != "..") listed.push_back({std::string(name), entry->d_type});
    // `readdir` gives null at the end and on failure alike, and only `errno` tells which. Storing
    // the name may change `errno`, so it is cleared before each new call.
    errno = 0;
  }
  const std::error_code error = last_error();
  std::ranges::sort(listed, {}, &Listed::name);
  return {std::move(listed), error};
}

class Walker {
 public:
  Walker(const WalkLimits& limits, const std::function<WalkStep(const WalkEntry&)>& visit)
      : limits_(limits), visit_(visit) {}

  void start(const fs::path& folder) {
    if (limits_.one_volume) {
      // Looks through links, because the walked folder may itself be one. If this fails, `volume_`
      // stays empty and no folder is held back.
      if (const auto facts = file_facts_behind_links(folder)) volume_ = facts->volume;
    }
    if (limits_.max_depth > 0) enter(folder, 0);
  }

 private:
  // False when the walk is over.
  bool enter(const fs::path& folder, uint32_t depth) {
    const auto [listed, error] = list(folder);
    for (const Listed& one : listed) {
      if (!show(folder / one.name, one.type, depth + 1)) return false;
    }
    // What was read before the error has been shown by now. The folder then comes again, at its
    // own depth, to carry the error.
    return !error || visit_({folder, depth, FileKind::kFolder, error}) != WalkStep::kStop;
  }

  bool show(fs::path path, unsigned char type, uint32_t depth) {
    const WalkEntry entry = look_at(std::move(path), type, depth);
    const WalkStep step = visit_(entry);
    if (step == WalkStep::kStop) return false;
    // For a file, `kSkip` does the same as `kOn`. The volume is checked last, as it may need
    // another look at the disk.
    const bool enters = step == WalkStep::kOn && entry.kind == FileKind::kFolder && !entry.error &&
                        depth < limits_.max_depth && is_on_volume(entry.path);
    return !enters || enter(entry.path, depth);
  }

  static WalkEntry look_at(fs::path path, unsigned char type, uint32_t depth) {
    switch (type) {
      case DT_REG:
        return {std::move(path), depth, FileKind::kFile, {}};
      case DT_DIR:
        return {std::move(path), depth, FileKind::kFolder, {}};
      case DT_LNK:
        return {std::move(path), depth, FileKind::kLink, {}};
      case DT_UNKNOWN:
        break;
      default:
        return {std::move(path), depth, FileKind::kOther, {}};
    }
    // Only entries without a type cost this extra look. One that fails is still shown, as `kOther`
    // with its error.
    const auto facts = file_facts(path);
    const std::error_code error = facts ? std::error_code() : last_error();
    return {std::move(path), depth, facts ? facts->kind : FileKind::kOther, error};
  }

  bool is_on_volume(const fs::path& folder) const {
    if (!volume_) return true;
    const auto facts = file_facts(folder);
    return facts && facts->volume == *volume_;
  }

  const WalkLimits limits_;
  // A reference, so the callback must outlive the walker, which exists only during `walk`.
  const std::function<WalkStep(const WalkEntry&)>& visit_;
  std::optional<uint64_t> volume_;
};

}  // namespace

std::string_view WalkEntry::name() const {
  const std::string_view text = path.native();
  // Without a slash, `rfind` gives `npos`, and adding 1 wraps to 0: the whole text is the name.
  return text.substr(text.rfind('/') + 1);
}

std::string_view WalkEntry::path_within(const fs::path& folder) const {
  const std::string &text = folder.native(), &own = path.native();
  // Within "/a", "/a/b.txt" is cut at 3 and gives "b.txt". For "/a" itself the start would be 3 in
  // a text of 2; `min` makes it 2, so the result is empty and `substr` doesn't throw.
  return std::string_view(own).substr(std::min(own.size(), text.size() + (text.ends_with('/') ? 0 : 1)));
}

void walk(const fs::path& folder, const WalkLimits& limits,
          const std::function<WalkStep(const WalkEntry&)>& visit) {
  Walker(limits, visit).start(folder);
}

}  // namespace quorva
