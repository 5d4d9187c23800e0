#include "os/rename.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// A folder can only take the place of a folder.
std::error_code make_placeholder(const fs::path& path, FileKind kind) {
  if (kind == FileKind::kFolder) return mkdir(path.c_str(), S_IRWXU) == 0 ? std::error_code() : last_error();
  const FileDescriptor made(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
  return made ? std::error_code() : last_error();
}

std::error_code rename_over_placeholder(const fs::path& from, const fs::path& to) {
  const auto facts = file_facts(from);
  if (!facts) return last_error();
  if (const auto error = make_placeholder(to, facts->kind)) return error;
  if (rename(from.c_str(), to.c_str()) == 0) return {};
  const std::error_code error = last_error();
  if (is_placeholder(to)) ::remove(to.c_str());
  return error;
}

}  // namespace

std::error_code rename_to_free_name(const fs::path& from, const fs::path& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
  const std::error_code error = last_error();
  const bool is_unknown_there = error == std::errc::invalid_argument ||
                                error == std::errc::function_not_supported ||
                                error == std::errc::operation_not_supported;
  return is_unknown_there ? rename_over_placeholder(from, to) : error;
}

bool is_placeholder(const fs::path& path) {
  const auto facts = file_facts(path);
  const bool may_be = facts && (facts->kind == FileKind::kFolder || facts->kind == FileKind::kFile);
  std::error_code unreadable;
  return may_be && fs::is_empty(path, unreadable);
}

}  // namespace quorva
