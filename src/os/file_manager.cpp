#include "os/file_manager.h"

#include "base/error.h"
#include "base/query.h"
#include "os/child_process.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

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
                   "array:string:" + address_of(file), "string:"});
    return true;
  } catch (const Error&) {
    return false;
  }
}

}  // namespace

void reveal_in_file_manager(const std::filesystem::path& file) {
  if (!file.is_absolute() || !file_facts(file)) {
    throw Error("That file is no longer at " + file.string());
  }
  if (select_in_file_manager(file)) return;
  try {
    start_program({"xdg-open", file.parent_path().string()});
  } catch (const Error& error) {
    throw Error(std::string("Failed to show the file in its folder: ") + error.what());
  }
}

}  // namespace quorva
