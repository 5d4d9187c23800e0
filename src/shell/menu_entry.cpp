#include "shell/menu_entry.h"

#include <fmt/format.h>
#include <gio/gdesktopappinfo.h>

#include <string>

#include "base/error.h"
#include "os/autostart.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "pages/page_files.h"

namespace quorva {
namespace {

constexpr const char* kLinks = "x-scheme-handler/com.quorva.quorva";

// True when the file is new or another one than before.
bool save(const std::filesystem::path& file, std::string_view content) {
  if (read_file(file) == content) return false;
  write_file(file, content);
  return true;
}

std::filesystem::path shared_data() {
  return data_folder().parent_path();
}

}  // namespace

std::filesystem::path save_icon() {
  std::filesystem::path file =
      shared_data() / "icons/hicolor/scalable/apps" / fmt::format("{}.svg", kMenuName);
  save(file, find_page_file("/icon.svg").bytes);
  return file;
}

void save_menu_entry() {
  std::string id = fmt::format("{}.desktop", kMenuName);
  std::string entry = fmt::format(
      "[Desktop Entry]\nType=Application\nName=Quorva\n{} %u\nIcon={}\nTerminal=false\nCategories=Utility;\n"
      "MimeType={};\n",
      exec_line({program_file().string()}), save_icon().string(), kLinks);
  if (!save(shared_data() / "applications" / id, entry)) return;

  g_autoptr(GDesktopAppInfo) program = g_desktop_app_info_new(id.c_str());
  g_autoptr(GError) error = nullptr;
  if (!program) throw Error("the desktop doesn't find the program's entry");
  if (!g_app_info_set_as_default_for_type(G_APP_INFO(program), kLinks, &error)) throw Error(error->message);
}

}  // namespace quorva
