/*
 * Shows a file by asking the desktop's file manager over D-Bus, and falls back on opening its
 * folder with the usual program. Both public functions first check what is on the disk, and a
 * failure to start a program is thrown again inside a phrase that says what was tried.
 */
#include "os/file_manager.h"

#include <chrono>

#include "base/error.h"
#include "base/query.h"
#include "os/child_process.h"
#include "os/file_facts.h"
#include "os/open_address.h"

namespace quorva {
namespace {

constexpr std::chrono::seconds kPatience{5};  // One that isn't running is started first.

std::string address_of(const std::filesystem::path& file) {
  std::string address = "file://";
  for (const std::filesystem::path& name : file.relative_path()) {
    address += '/' + encode_query_value(name.native());
  }
  return address;
}

bool select_in_file_manager(const std::filesystem::path& file) {
  try {
    start_program({"dbus-send", "--session", "--print-reply", "--dest=org.freedesktop.FileManager1",
                   "/org/freedesktop/FileManager1", "org.freedesktop.FileManager1.ShowItems",
                   "array:string:" + address_of(file), "string:"},
                  {}, kPatience);
    return true;
  } catch (const Error&) {
    return false;
  }
}

void open_with_default_program(const std::filesystem::path& path, const Phrase& failure) {
  try {
    open_with_usual_program(path.string());
  } catch (const Error& error) {
    throw Error(failure, {{"cause", error.sentence()}});
  }
}

}  // namespace

void reveal_in_file_manager(const std::filesystem::path& file) {
  // `file_facts` looks at a link itself, so a link whose target is gone can still be shown.
  if (!file.is_absolute() || !file_facts(file)) throw Error(kNoLongerThere, {{"file", file.native()}});
  if (select_in_file_manager(file)) return;
  open_with_default_program(file.parent_path(), kFileNotShown);
}

// Only an absolute path cannot be taken for an option or a web address.
void open_file(const std::filesystem::path& file) {
  const auto exists = [](const std::filesystem::path& path) {
    return path.is_absolute() && file_facts_behind_links(path);
  };
  if (exists(file)) return open_with_default_program(file, kFileNotOpened);
  // A relative path ends here too, as its parent is also relative.
  if (!exists(file.parent_path())) throw Error(kFileGone, {{"file", file.native()}});
  open_with_default_program(file.parent_path(), kFolderNotOpened);
}

}  // namespace quorva
