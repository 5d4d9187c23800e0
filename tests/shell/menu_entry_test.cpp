#include "shell/menu_entry.h"

#include <gtest/gtest.h>

#include "os/child_process.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

constexpr const char* kLink = "com.quorva.quorva://invite/abc";

// What the person's system starts for a link; on this screen there is no desktop that would help it.
std::string open_link() {
  remove_file(home_folder() / "opened");
  run_child({.words = {"xdg-open", kLink}, .input = "", .folder = "", .time_limit = {}}, Run());
  return read_file(home_folder() / "opened").value_or("nothing");
}

TEST(MenuEntryTest, LinksStartTheProgram) {
  const std::filesystem::path entry = data_folder().parent_path() / "applications/com.quorva.direct.desktop";
  save_menu_entry("Puts your files in order");
  EXPECT_EQ(open_link(), kLink);

  // Its program was deleted, and the person's system has forgotten what opens links.
  write_file(entry, "[Desktop Entry]\nType=Application\nName=Quorva\nExec=/gone/quorva %u\n");
  remove_file(config_folder() / "mimeapps.list");
  save_menu_entry("Puts your files in order");
  EXPECT_EQ(open_link(), kLink);

  const std::string other = "[Desktop Entry]\nType=Application\nName=Quorva\nExec=\"/bin/true\" %u\n";
  write_file(entry, other);
  save_menu_entry("Puts your files in order");
  EXPECT_EQ(read_file(entry), other);
}

}  // namespace
}  // namespace quorva
