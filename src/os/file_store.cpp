/*
 * Writes, reads, removes and sets aside small files. New content goes into a temporary file, is
 * flushed, takes the final name by a rename, and then the folder is flushed so that the name
 * lasts. `write_all` and `flush_folder` return an error code, which the other functions turn into
 * an exception.
 */
#include "os/file_store.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <array>
#include <cerrno>

#include "os/file_descriptor.h"
#include "os/private_dir.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;

fs::path folder_of(const fs::path& file) {
  return file.has_parent_path() ? file.parent_path() : fs::path(".");
}

void write_file(const fs::path& file, std::string_view content) {
  const fs::path folder = folder_of(file);
  make_private_dir(folder);

  // It lies in the same folder because a rename cannot cross file systems. `mkostemp` overwrites
  // the six X's in place, so `beside` then holds the real name.
  std::string beside = file.string() + ".XXXXXX";
  FileDescriptor out(mkostemp(beside.data(), O_CLOEXEC));  // Made with mode 0600.
  if (!out) throw system_error();
  try {
    if (const auto error = write_all(out.get(), content)) throw system_error(error.value());
    // This must come before the rename, or a power failure could leave the final name on a file
    // without its content.
    if (fsync(out.get()) != 0) throw system_error();
    if (rename(beside.c_str(), file.c_str()) != 0) throw system_error();
  } catch (...) {
    unlink(beside.c_str());
    throw;
  }
  // Outside the `try`, since the temporary name is gone by now. When this throws, the new content
  // already stands in the file's place.
  if (const auto error = flush_folder(folder)) throw system_error(error.value());
}

std::optional<std::string> read_file(const fs::path& file) {
  // Without O_NONBLOCK a pipe in the file's place would hold us for ever.
  const FileDescriptor in(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  if (!in && errno == ENOENT) return std::nullopt;
  if (!in) throw system_error();

  std::string content;
  std::array<char, 64 * 1024> part;
  while (true) {
    const ssize_t got = ::read(in.get(), part.data(), part.size());
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) throw system_error();
    if (got == 0) return content;
    content.append(part.data(), static_cast<size_t>(got));
  }
}

void remove_file(const fs::path& file) {
  if (unlink(file.c_str()) != 0 && errno != ENOENT) throw system_error();
}

fs::path keep_aside(const fs::path& file) {
  for (int number = 1;; ++number) {
    const fs::path aside = file.string() + ".unreadable-" + std::to_string(number);
    // Claims the name, so that no earlier file is replaced.
    const FileDescriptor claimed(
        ::open(aside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
    // A taken name is skipped: where ".unreadable-1" exists, ".unreadable-2" is tried next.
    if (!claimed && errno == EEXIST) continue;
    if (!claimed) throw system_error();
    if (rename(file.c_str(), aside.c_str()) != 0) {
      // Built before `unlink`, which may overwrite errno. The empty claimed file is then removed,
      // so a failed rename leaves nothing behind.
      const Error reason = system_error();
      unlink(aside.c_str());
      throw reason;
    }
    if (const auto error = flush_folder(folder_of(file))) throw system_error(error.value());
    return aside;
  }
}

std::error_code write_all(int file, std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = ::write(file, content.data(), content.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return last_error();
    // A write may take only a part: when 4 of 10 bytes were written, the other 6 go into the next
    // round.
    content.remove_prefix(static_cast<size_t>(written));
  }
  return {};
}

std::error_code flush_folder(const fs::path& folder) {
  const FileDescriptor open_folder(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (!open_folder) return last_error();
  // Some file systems have nothing to flush for a folder and say so.
  return fsync(open_folder.get()) == 0 || errno == EINVAL ? std::error_code() : last_error();
}

}  // namespace quorva
