/*
 * Registers the commands by which pages move and hide windows, open the file info, ask for files
 * and folders, and look up the person's usual folders. Most handlers hand their arguments on to
 * the Desktop, which they hold by reference, so it has to outlive the table. The dialogs answer
 * through a callback; the code here waits for it and turns it into a plain return value.
 */
#include "app/window_commands.h"

#include <fmt/format.h>

#include <filesystem>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/native_phrases.h"
#include "base/error.h"
#include "base/query.h"
#include "os/folders.h"
#include "os/user_folders.h"

namespace quorva {
namespace {

// Turns an info window that is open to another file.
constexpr Event<std::string> kShowFileInfo{"show-file-info"};

constexpr Phrase kNothingChosen{"dialog.nothing_chosen", "No folder selected"};

// "home" is looked up apart, since it is not one of the UserFolder values in the map. The names
// are matched exactly, so "Desktop" throws like any unknown name.
std::string resolve_directory(std::string name) {
  if (name == "home") return home_folder().string();
  static const std::map<std::string, UserFolder, std::less<>> kFolders = {
      {"desktop", UserFolder::kDesktop},     {"downloads", UserFolder::kDownloads},
      {"documents", UserFolder::kDocuments}, {"pictures", UserFolder::kPictures},
      {"music", UserFolder::kMusic},         {"videos", UserFolder::kVideos},
  };
  const auto folder = kFolders.find(name);
  if (folder == kFolders.end()) throw ProgramError(fmt::format("There is no folder \"{}\"", name));
  return user_folder(folder->second).string();
}

// Blocks the calling thread until the dialog is answered, so it must not run on the thread that
// has to serve the dialog. The callback has to come exactly once, with an empty list if nothing
// was chosen: a second call would throw, and without one the wait doesn't end.
std::vector<std::string> ask_for_paths(Desktop& desktop, DialogRequest request) {
  // A promise can't be copied. Shared, it lets the callback be copied, and it lives as long as the
  // callback does.
  const auto answer = std::make_shared<std::promise<std::vector<std::string>>>();
  desktop.ask_for_paths(std::move(request),
                        [answer](std::vector<std::string> paths) { answer->set_value(std::move(paths)); });
  return answer->get_future().get();
}

std::string select_directory(Desktop& desktop, const std::string& start_folder, Sentence title) {
  std::error_code unknown;
  // With the error code, a path that can't be examined gives false instead of an exception. The
  // dialog then starts in the home folder, as it does for a folder that has been deleted since.
  const bool exists = std::filesystem::is_directory(start_folder, unknown);
  const std::string start = exists ? start_folder : home_folder().string();
  const std::vector<std::string> chosen =
      ask_for_paths(desktop, {DialogRequest::Kind::kOpenFolder, std::move(title), start, false});
  // Here an empty choice is an error, while "plugin:dialog|open" hands the empty list to the page.
  if (chosen.empty()) throw Error(kNothingChosen);
  return chosen.front();
}

}  // namespace

const json::Record DraggedPaths::record{"DraggedPaths", json::field("paths", &DraggedPaths::paths)};

void show_file_info(Desktop& desktop, std::string_view path) {
  // Encoded, because a & or # in a file name would otherwise end the value of `path`.
  desktop.open_page("info", "/info?path=" + encode_query_value(path));
  desktop.show_window("info");
}

void add_window_commands(CommandTable& table, Desktop& desktop) {
  table.event(kPathsDragged);
  table.event(kLinkPressed);
  table.phrases({kNothingChosen});
  table.phrases({std::begin(kNativePhrases), std::end(kNativePhrases)});
  table.urgent("plugin:app|version", {}, [] { return std::string(QUORVA_VERSION); });

  // `window` is the one that the page stands in: "main", "search" or "info".
  table.urgent("plugin:window|hide", {"window"}, [&](std::string window) { desktop.hide_window(window); });
  table.urgent("plugin:window|start_dragging", {"window"},
               [&](std::string window) { desktop.drag_window(window); });

  table.urgent("has_search_shortcut", {}, [&] { return desktop.has_shortcut(); });

  table.event(kShowFileInfo);
  table.task("show_file_info", {"filePath"}, [&](std::string path) { show_file_info(desktop, path); });

  // Without `directory` and `multiple` the page gets a dialog for one file. The answer is a list
  // in either case.
  table.task("plugin:dialog|open", {"title", "directory", "multiple", "defaultPath"},
             [&](std::string title, std::optional<bool> directory, std::optional<bool> multiple,
                 std::optional<std::string> start_folder) {
               using Kind = DialogRequest::Kind;
               return ask_for_paths(desktop, {directory.value_or(false) ? Kind::kOpenFolder : Kind::kOpenFile,
                                              Sentence(std::move(title)), start_folder.value_or(""),
                                              multiple.value_or(false)});
             });

  table.task("select_directory", {"defaultPath", "title"},
             [&](std::optional<std::string> start_folder, std::optional<std::string> title) {
               return select_directory(desktop, start_folder.value_or(""),
                                       title ? Sentence(std::move(*title)) : Sentence(kChooseFolder));
             });

  table.quick("plugin:path|resolve_directory", {"directory"}, resolve_directory);
}

}  // namespace quorva
