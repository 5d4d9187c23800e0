#include "os/user_folders.h"

#include <string>
#include <string_view>

#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

struct Names {
  std::string_view key;        // In the desktop's list of folders.
  std::string_view elsewhere;  // Below the home folder, when there is no such list.
};

Names names_of(UserFolder folder) {
  switch (folder) {
    case UserFolder::kDesktop:
      return {"XDG_DESKTOP_DIR=\"", "Desktop"};
    case UserFolder::kDownloads:
      return {"XDG_DOWNLOAD_DIR=\"", "Downloads"};
    case UserFolder::kDocuments:
      return {"XDG_DOCUMENTS_DIR=\"", "Documents"};
    case UserFolder::kPictures:
      return {"XDG_PICTURES_DIR=\"", "Pictures"};
    case UserFolder::kMusic:
      return {"XDG_MUSIC_DIR=\"", "Music"};
    case UserFolder::kVideos:
      return {"XDG_VIDEOS_DIR=\"", "Videos"};
  }
  return {};
}

// A quoted path of the list, which is written for a shell: "$HOME/Mes \"vrais\" documents".
std::filesystem::path read_path(std::string_view text) {
  constexpr std::string_view kHome = "$HOME";
  std::string path;
  if (text.starts_with(kHome)) {
    path = home_folder().string();
    text.remove_prefix(kHome.size());
  }
  for (size_t i = 0; i < text.size() && text[i] != '"' && text[i] != '\n'; ++i) {
    if (text[i] == '\\' && i + 1 < text.size()) ++i;
    path += text[i];
  }
  return path;
}

}  // namespace

std::filesystem::path user_folder(UserFolder folder) {
  const auto [key, elsewhere] = names_of(folder);
  const std::string list = "\n" + read_file(config_folder() / "user-dirs.dirs").value_or("");
  const size_t line = list.find("\n" + std::string(key));
  if (line != std::string::npos) {
    std::filesystem::path path = read_path(std::string_view(list).substr(line + 1 + key.size()));
    if (path.is_absolute()) return path;
  }
  return home_folder() / elsewhere;
}

}  // namespace quorva
