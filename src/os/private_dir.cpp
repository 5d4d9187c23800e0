/*
 * Makes folders with owner-only rights in the mkdir call itself, and strips the rights of group
 * and others from a tree that already exists.
 */
#include "os/private_dir.h"

#include <sys/stat.h>

#include <cerrno>
#include <system_error>

#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

bool close_to_others(const fs::path& item) {
  struct stat facts {};
  // lstat and not stat, because chmod follows links and would change the target.
  if (lstat(item.c_str(), &facts) != 0 || S_ISLNK(facts.st_mode)) return false;
  if ((facts.st_mode & (S_IRWXG | S_IRWXO)) == 0) return false;
  return chmod(item.c_str(), facts.st_mode & S_IRWXU) == 0;
}

}  // namespace

void make_private_dir(const fs::path& folder) {
  if (mkdir(folder.c_str(), S_IRWXU) == 0) return;
  // With "a" there and "a/b/c" wanted, the first mkdir fails, the recursion makes "a/b", and the
  // second mkdir makes "c".
  if (errno == ENOENT && folder.has_parent_path()) {
    make_private_dir(folder.parent_path());
    if (mkdir(folder.c_str(), S_IRWXU) == 0) return;
  }
  // Kept before is_directory can overwrite errno.
  const int reason = errno;
  std::error_code ignored;
  if (!fs::is_directory(folder, ignored)) throw system_error(reason);
}

int harden_private_dir(const fs::path& folder, const fs::path& kept) {
  int changed = close_to_others(folder) ? 1 : 0;
  std::error_code error;
  fs::recursive_directory_iterator item(folder, fs::directory_options::skip_permission_denied, error);
  while (!error && item != fs::recursive_directory_iterator()) {
    if (close_to_others(item->path())) ++changed;
    // Has to come before increment(), which would otherwise step into the folder.
    if (item->path() == kept) item.disable_recursion_pending();
    item.increment(error);
  }
  return changed;
}

}  // namespace quorva
