#include "files/paths/protected_folders.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>

#include "base/error.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_paths.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr std::string_view kSystemFolders[] = {
    "/system",
    "/library",
    "/usr",
    "/bin",
    "/sbin",
    "/etc",
    "/var",
    "/private",
    "/dev",
    "/opt",
    "/cores",
    "/applications",
    "/network",
    "/proc",
    "/sys",
    "/boot",
    "/lib",
    "/lib64",
    "/root",
    "/run",
    "/windows",
    "/program files",
    "/program files (x86)",
    "/programdata",
    "/$recycle.bin",
    "/system volume information",
    "/perflogs",
    "/recovery",
};

// They hold other users' homes and mounted disks, which are not protected themselves.
constexpr std::string_view kHolders[] = {"/mnt", "/srv", "/home", "/users", "/media", "/volumes"};

// Below the home folder.
constexpr std::string_view kAppData[] = {"/library", "/appdata", "/.config", "/.local", "/.cache"};

bool is_or_lies_in(std::string_view path, std::string_view folder) {
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

bool is_or_lies_in_one_of(std::string_view path, std::span<const std::string_view> folders) {
  return std::ranges::any_of(folders, [&](std::string_view folder) { return is_or_lies_in(path, folder); });
}

bool is_protected_system_path(std::string_view path) {
  return is_or_lies_in_one_of(path, kSystemFolders);
}

// All kinds of paths in one form: lower case, "/" between names, none at the end, no "." and "..".
std::string path_to_lower_slash(const fs::path& path) {
  std::string text = path.native();
  if (!text.starts_with('/')) std::replace(text.begin(), text.end(), '\\', '/');
  if (text.empty()) return text;
  text = fs::path(to_lower(text)).lexically_normal().native();
  if (text.size() > 1 && text.ends_with('/')) text.pop_back();
  return text;
}

bool begins_with_drive(std::string_view path) {
  return path.size() >= 2 && path[0] >= 'a' && path[0] <= 'z' && path[1] == ':';
}

// What is left behind the next `names` names, from the "/" on; nothing when there are fewer or one is empty.
std::optional<std::string_view> behind_names(std::string_view path, int names) {
  for (; names > 0; --names) {
    const size_t end = path.find('/');
    if (end == std::string_view::npos || end == 0) return std::nullopt;
    path.remove_prefix(names > 1 ? end + 1 : end);
  }
  return path;
}

constexpr std::string_view kVolumesOfUsers = "/run/media/";

// Where the path lies on a mounted disk, as that disk's own system would name it.
std::optional<std::string_view> path_within_mounted_volume(std::string_view path) {
  if (path.starts_with(kVolumesOfUsers)) return behind_names(path.substr(kVolumesOfUsers.size()), 2);
  for (const std::string_view holder : {"/volumes/", "/mnt/", "/media/"}) {
    if (path.starts_with(holder)) return behind_names(path.substr(holder.size()), 1);
  }
  return std::nullopt;
}

bool is_volume_of_user(std::string_view path) {
  return path.starts_with(kVolumesOfUsers) && behind_names(path.substr(kVolumesOfUsers.size()), 1);
}

// Disks in the cloud appear among the data of programs, but hold the user's own files.
bool is_cloud_folder(std::string_view below_home) {
  constexpr std::string_view kCloudStorage = "/library/cloudstorage/";
  constexpr std::string_view kMobile = "/library/mobile documents/";
  if (below_home.starts_with(kCloudStorage)) return true;
  if (is_or_lies_in(below_home, "/library/mobile documents/com~apple~clouddocs")) return true;
  if (!below_home.starts_with(kMobile)) return false;
  const auto in_container = behind_names(below_home.substr(kMobile.size()), 1);
  return in_container && is_or_lies_in(*in_container, "/documents");
}

// A home folder behind a symlink has two paths, "/home/ann" and "/var/home/ann". The rules know the first.
fs::path by_its_path_at_home(const fs::path& folder, const fs::path& home) {
  const fs::path plain = folder.lexically_normal();
  const fs::path real_home = home.empty() ? home : resolve_links(home);
  if (real_home == home || !is_within(plain.native(), real_home.native())) return folder;
  return home / plain.lexically_relative(real_home);
}

}  // namespace

std::optional<Phrase> classify_protected_folder(const fs::path& folder) {
  fs::path home;
  try {
    home = home_folder();
  } catch (const Error&) {  // Then the rules for the home folder protect nothing.
  }
  return classify_protected_folder(by_its_path_at_home(folder, home), home);
}

std::optional<Phrase> classify_protected_folder(const fs::path& folder, const fs::path& home) {
  const std::string whole = path_to_lower_slash(folder);
  const std::string home_text = path_to_lower_slash(home);
  if (whole.empty()) return std::nullopt;

  std::string_view path = whole;
  if (begins_with_drive(path)) path.remove_prefix(2);
  // Debian mounts at /media/USER what others mount at /run/media/USER.
  const std::string own_disks = "/media/" + fs::path(home_text).filename().native();
  const std::string as_by_others = "/run" + std::string(path);
  if (is_or_lies_in(path, own_disks)) path = as_by_others;
  if (path.empty() || path == "/") return kWholeDisk;
  if (whole == home_text) return kHomeFolder;
  if (std::ranges::find(kHolders, path) != std::end(kHolders)) return kHoldsHomesOrDisks;

  const auto on_volume = path_within_mounted_volume(path);
  if (on_volume && is_protected_system_path(*on_volume)) return kSystemFolderOnVolume;
  if (is_volume_of_user(path)) return std::nullopt;  // Though all else in "/run" is the system's.
  if (is_protected_system_path(path)) return kSystemFolder;

  if (home_text.empty() || home_text == "/" || !is_or_lies_in(whole, home_text)) return std::nullopt;
  const std::string_view below_home = std::string_view(whole).substr(home_text.size());
  if (is_cloud_folder(below_home) || !is_or_lies_in_one_of(below_home, kAppData)) return std::nullopt;
  return kAppDataFolder;
}

}  // namespace quorva
