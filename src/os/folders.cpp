#include "os/folders.h"

#include <pwd.h>
#include <stdlib.h>
#include <unistd.h>

#include "base/error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Only a whole path counts: a relative one would mean another folder at each start.
fs::path folder_from(const char* variable) {
  const char* value = getenv(variable);
  return value && value[0] == '/' ? fs::path(value) : fs::path();
}

}  // namespace

fs::path home_folder() {
  if (fs::path home = folder_from("HOME"); !home.empty()) return home;
  const passwd* user = getpwuid(getuid());
  if (!user || !user->pw_dir || user->pw_dir[0] != '/') throw Error("Could not determine home directory");
  return user->pw_dir;
}

fs::path private_folder() {
  return home_folder() / ".quorva";
}

fs::path data_folder() {
  fs::path base = folder_from("XDG_DATA_HOME");
  if (base.empty()) base = home_folder() / ".local/share";
  return base / "com.quorva.direct";
}

fs::path log_folder() {
  return data_folder() / "logs";
}

fs::path program_file() {
  std::error_code error;
  fs::path program = fs::read_symlink("/proc/self/exe", error);
  if (error) throw Error(error.message());
  return program;
}

}  // namespace quorva
