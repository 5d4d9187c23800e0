/*
 * Renames through renameat2 and, when that reports a failure, compares both names with what was
 * seen before to find out whether the move happened after all. Where the flag for "do not replace"
 * is unknown, an empty file or folder first claims the target name, and a plain rename then
 * replaces it. Errors travel as values taken from errno, so each is fetched right after the call
 * that failed.
 */
#include "os/rename.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <tuple>
#include <utility>

#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/remove.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Servers can do what they are asked and fail to say so.
bool has_moved(const FileFacts& file, const fs::path& from, const fs::path& to) {
  // The source is looked up last because errno has to come from that lookup: ENOENT means it is
  // gone, while another error would prove nothing.
  const auto moved = file_facts(to);
  return moved && moved->kind == file.kind && moved->size == file.size && moved->modified == file.modified &&
         !file_facts(from) && errno == ENOENT;
}

std::error_code rename_with(const fs::path& from, const fs::path& to, unsigned flags,
                            std::optional<FileFacts>* moved = nullptr) {
  // Facts the caller brought along save a lookup. They are taken out of `moved`, so it stays empty
  // when the rename fails.
  std::optional<FileFacts> file = moved ? std::exchange(*moved, std::nullopt) : std::nullopt;
  if (!file) file = file_facts(from);
  if (!file) return last_error();
  const bool is_done = renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), flags) == 0;
  const std::error_code error = is_done ? std::error_code() : last_error();
  if (error && !has_moved(*file, from, to)) return error;
  if (moved) *moved = file;
  return {};
}

// EINVAL is also how renameat2 reports a file system that does not support the flag.
bool is_unknown_there(std::error_code error) {
  return error == std::errc::invalid_argument || error == std::errc::function_not_supported ||
         error == std::errc::operation_not_supported;
}

// A folder can only take the place of a folder.
std::error_code make_placeholder(const fs::path& path, FileKind kind) {
  if (kind == FileKind::kFolder) return mkdir(path.c_str(), S_IRWXU) == 0 ? std::error_code() : last_error();
  const FileDescriptor made(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
  return made ? std::error_code() : last_error();
}

std::error_code rename_over_placeholder(const fs::path& from, const fs::path& to) {
  const auto facts = file_facts(from);
  if (!facts) return last_error();
  std::error_code error = make_placeholder(to, facts->kind);
  // Must return before the cleanup below: the name belongs to somebody else, whose empty file
  // would be deleted as a placeholder.
  if (error == std::errc::file_exists) return error;
  if (!error) error = rename_over(from, to);
  if (error) std::ignore = remove_placeholder(to);  // The first error is the one to tell.
  return error;
}

}  // namespace

std::error_code rename_over(const fs::path& from, const fs::path& to) {
  return rename_with(from, to, 0);
}

std::error_code rename_to_free_name(const fs::path& from, const fs::path& to,
                                    std::optional<FileFacts>* moved) {
  const std::error_code error = rename_with(from, to, RENAME_NOREPLACE, moved);
  return is_unknown_there(error) ? rename_over_placeholder(from, to) : error;
}

bool needs_placeholders(const fs::path& name, const fs::path& other) {
  if (make_placeholder(name, FileKind::kFile)) return true;  // Nobody can tell.
  // The trial file is now at `other` if this worked, else still at `name`, and the removal chooses
  // accordingly.
  const std::error_code error = rename_with(name, other, RENAME_NOREPLACE);
  std::ignore = remove_name(error ? name : other);  // Its folder was just written to.
  return is_unknown_there(error);
}

bool is_placeholder(const fs::path& path) {
  const auto facts = file_facts(path);
  const bool may_be = facts && (facts->kind == FileKind::kFolder || facts->kind == FileKind::kFile);
  std::error_code unreadable;
  // is_empty answers false on an error, so what can't be read does not count as a placeholder.
  return may_be && fs::is_empty(path, unreadable);
}

std::error_code remove_placeholder(const fs::path& path) {
  // Nothing to remove is a success, too.
  if (!is_placeholder(path)) return {};
  const auto facts = file_facts(path);
  return facts && facts->kind == FileKind::kFolder ? remove_empty_folder(path) : remove_name(path);
}

}  // namespace quorva
