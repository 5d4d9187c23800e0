#include "app/window_commands.h"

#include <fmt/format.h>

#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/error.h"
#include "os/user_folders.h"

namespace quorva {
namespace {

std::string resolve_directory(std::string name) {
  static const std::map<std::string, UserFolder, std::less<>> kFolders = {
      {"desktop", UserFolder::kDesktop},
      {"downloads", UserFolder::kDownloads},
      {"documents", UserFolder::kDocuments},
  };
  const auto folder = kFolders.find(name);
  if (folder == kFolders.end()) throw Error(fmt::format("There is no folder \"{}\"", name));
  return user_folder(folder->second).string();
}

std::vector<std::string> ask_for_paths(Desktop& desktop, DialogRequest request) {
  const auto answer = std::make_shared<std::promise<std::vector<std::string>>>();
  desktop.ask_for_paths(std::move(request),
                        [answer](std::vector<std::string> paths) { answer->set_value(std::move(paths)); });
  return answer->get_future().get();
}

}  // namespace

void add_window_commands(CommandTable& table, Desktop& desktop, const Launch& launch) {
  table.urgent("plugin:app|version", {}, [] { return std::string(QUORVA_VERSION); });

  // `window` is the one that the page stands in: "main", "search" or "info".
  table.urgent("plugin:window|hide", {"window"}, [&](std::string window) { desktop.hide_window(window); });
  table.urgent("plugin:window|start_dragging", {"window"},
               [&](std::string window) { desktop.drag_window(window); });

  table.task("plugin:dialog|open", {"title", "directory", "multiple", "defaultPath"},
             [&](std::string title, std::optional<bool> directory, std::optional<bool> multiple,
                 std::optional<std::string> start_folder) {
               using Kind = DialogRequest::Kind;
               return ask_for_paths(desktop,
                                    {directory.value_or(false) ? Kind::kOpenFolder : Kind::kOpenFile,
                                     std::move(title), start_folder.value_or(""), multiple.value_or(false)});
             });

  table.quick("plugin:path|resolve_directory", {"directory"}, resolve_directory);

  // The links that the program was started with.
  table.urgent("plugin:deep-link|get_current", {}, [links = launch.links()] { return links; });
}

}  // namespace quorva
