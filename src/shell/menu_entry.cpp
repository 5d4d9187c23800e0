/*
 * Gives the program an icon and a desktop entry below the person's data folder and makes an entry
 * the one that opens its links. save_menu_entry() settles which entry counts: one that starts
 * another program is left as it is, an installed one that starts this program displaces the
 * person's own, and otherwise the own one is written. Whichever it is then goes to
 * open_links_with().
 */
#include "shell/menu_entry.h"

#include <fmt/format.h>
#include <gio/gdesktopappinfo.h>

#include <optional>
#include <string>

#include "base/error.h"
#include "os/autostart.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/system_error.h"
#include "pages/page_files.h"

namespace quorva {
namespace {

// The desktop treats a link's scheme as a file type with this prefix. The entry's MimeType and the
// default set in open_links_with() have to name the same one.
constexpr const char* kLinks = "x-scheme-handler/com.quorva.quorva";

void save(const std::filesystem::path& file, std::string_view content) {
  if (read_file(file) != content) write_file(file, content);
}

std::filesystem::path shared_data() {
  // With a data folder of ~/.local/share/x this is ~/.local/share, where desktops look for "icons"
  // and "applications".
  return data_folder().parent_path();
}

// The entry that a package has put among those of the system, if it starts this very program.
std::optional<std::filesystem::path> installed_entry(const std::filesystem::path& name) {
  for (const char* const* folder = g_get_system_data_dirs(); *folder; ++folder) {
    const std::filesystem::path entry = std::filesystem::path(*folder) / "applications" / name;
    std::error_code unknown;
    // This compares the files themselves, so a symbolic link to the program counts, too. Where a
    // path leads nowhere, `unknown` takes the error and the search goes on.
    if (std::filesystem::equivalent(program_of(entry), program_file(), unknown)) return entry;
  }
  return std::nullopt;
}

void open_links_with(const std::filesystem::path& entry) {
  g_autoptr(GAppInfo) before = g_app_info_get_default_for_type(kLinks, FALSE);
  const char* const id = before ? g_app_info_get_id(before) : nullptr;
  // An id is the entry's file name without its folder. The installed entry and the person's own
  // share that name, so a change between them sets nothing anew.
  if (id && entry.filename() == id) return;

  g_autoptr(GDesktopAppInfo) program = g_desktop_app_info_new_from_filename(entry.c_str());
  g_autoptr(GError) error = nullptr;
  if (!program) throw Error(kSystemFailure, {{"words", "the desktop doesn't find the program's entry"}});
  if (!g_app_info_set_as_default_for_type(G_APP_INFO(program), kLinks, &error))
    throw Error(kSystemFailure, {{"words", error->message}});
}

}  // namespace

std::filesystem::path icon_themes() {
  return shared_data() / "icons";
}

std::filesystem::path save_icon() {
  std::filesystem::path file = icon_themes() / "hicolor/scalable/apps" / fmt::format("{}.svg", kMenuName);
  // Other icon themes fall back to hicolor, so the icon is found whichever theme the person has
  // chosen.
  save(file, find_page_file("/icon.svg").bytes);
  return file;
}

void save_menu_entry(const std::string& comment) {
  const std::filesystem::path entry = shared_data() / "applications" / fmt::format("{}.desktop", kMenuName);
  const std::filesystem::path program = program_file();
  // Another Quorva that the person has keeps its entry.
  if (const std::filesystem::path known = program_of(entry); known.empty() || known == program) {
    if (const auto installed = installed_entry(entry.filename())) {
      remove_file(entry);  // It would hide the installed one.
      return open_links_with(*installed);
    }
    // The desktop puts the pressed link in place of %u. save_icon() runs while the arguments are
    // put together: if it throws, no entry is written that names a missing icon.
    save(entry, fmt::format("[Desktop Entry]\nType=Application\nName=Quorva\nComment={}\n{} %u\nIcon={}\n"
                            "Terminal=false\nCategories=Utility;\nMimeType={};\n",
                            comment, exec_line({program.string()}), save_icon().string(), kLinks));
  }
  open_links_with(entry);
}

}  // namespace quorva
