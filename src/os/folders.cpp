/*
 * Works out folders from environment variables, and from the user's home where those give nothing.
 * Each call reads the environment again, and no folder is created here.
 */
#include "os/folders.h"

#include <pwd.h>
#include <stdlib.h>
#include <unistd.h>

#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Only a whole path counts: a relative one would mean another folder at each start.
fs::path folder_from(const char* variable) {
  const char* value = getenv(variable);
  return value && value[0] == '/' ? fs::path(value) : fs::path();
}

// The home folder is looked up only when the variable holds no whole path, so a missing home is no
// error otherwise. With XDG_CONFIG_HOME set to "conf", the answer is ~/.config.
fs::path folder_from(const char* variable, const char* below_home) {
  fs::path folder = folder_from(variable);
  return folder.empty() ? home_folder() / below_home : folder;
}

}  // namespace

fs::path home_folder() {
  if (fs::path home = folder_from("HOME"); !home.empty()) return home;
  const passwd* user = getpwuid(getuid());
  if (!user || !user->pw_dir || user->pw_dir[0] != '/') throw Error(kNoHomeFolder);
  return user->pw_dir;
}

fs::path config_folder() {
  return folder_from("XDG_CONFIG_HOME", ".config");
}

fs::path private_folder() {
  return home_folder() / ".quorva";
}

fs::path data_folder() {
  return folder_from("XDG_DATA_HOME", ".local/share") / "com.quorva.direct";
}

fs::path log_folder() {
  return data_folder() / "logs";
}

fs::path database_file() {
  return data_folder() / "quorva.db";
}

fs::path program_file() {
  // With an error code to fill, `read_symlink` reports failure by an empty path instead of
  // throwing.
  std::error_code unknown;
  return fs::read_symlink("/proc/self/exe", unknown);
}

}  // namespace quorva
