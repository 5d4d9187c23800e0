/*
 * Fetches a release, checks it and exchanges it with the installed one. All the work happens in a
 * Workshop, a locked folder beside the release. There download checks size and hash, unpack writes
 * the files, flush_folders_in puts their names on the disk, and swap_in makes the exchange as the
 * last step that can fail. Until then a failure just clears the workshop. Afterwards the workshop
 * holds the old release, which remove_leftovers deletes later.
 */
#include "app/update/install.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/file.h>

#include <algorithm>
#include <map>

#include "app/update/manifest.h"
#include "app/update/phrases.h"
#include "base/bytes.h"
#include "base/log.h"
#include "base/query.h"
#include "base/text.h"
#include "files/read/zip_archive.h"
#include "net/endpoints.h"
#include "net/http.h"
#include "os/file_store.h"
#include "os/system_error.h"

namespace quorva::update {
namespace fs = std::filesystem;
namespace {

using namespace std::chrono_literals;

constexpr const char* kZippedFolder = "quorva";

void or_throw(std::error_code error) {
  if (error) throw Error(sentence_of(error));
}

void make_folders(const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  or_throw(error);
}

// The folder beside the release in which an update is made ready. One program at a time works there.
class Workshop {
 public:
  // For /opt/quorva the folder is /opt/.quorva.update, and the lock is on /opt. The workshop
  // cannot carry the lock itself, because it is deleted and made anew while the lock is held.
  explicit Workshop(const Release& release)
      : folder(release.folder.parent_path() / fmt::format(".{}.update", release.folder.filename().string())),
        lock_(open(folder.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    if (!lock_) throw system_error();
    if (flock(lock_.get(), LOCK_EX | LOCK_NB) != 0) throw Error(kInstallsAlready);
  }

  // Does not throw for a failed removal: download_and_install calls it while another error is on
  // its way to the person.
  void clear() const {
    std::error_code error;
    fs::remove_all(folder, error);
    if (error) log_warn("What an update has left stays until the next start: {}", error.message());
  }

  // Has to stand before lock_, whose initialiser reads it.
  const fs::path folder;

 private:
  const FileDescriptor lock_;
};

// A file that is safe on the disk once `fill` has returned.
template <class Fill>
void write_new_file(const fs::path& path, mode_t rights, Fill fill) {
  // O_EXCL refuses a path that exists, so an archive that names a file twice fails instead of
  // overwriting the first.
  const FileDescriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights));
  if (!file) throw system_error();
  fill([&](std::string_view piece) { or_throw(write_all(file.get(), piece)); });
  if (fsync(file.get()) != 0) throw system_error();
}

void download(const Manifest& manifest, const fs::path& zip, const Run& run) {
  HttpResponse response = send(
      {.url = product_address() + "/download/" + encode_query_value(manifest.file), .limits = {.idle = 60s}},
      run);
  if (!response.ok()) throw Error(kNotDownloaded, {{"status", response.status_text()}});
  report(run, kUpdateProgress, {"Started"});

  Sha256 hash;
  uint64_t size = 0;
  write_new_file(zip, 0600, [&](auto write) {
    for (std::string piece; !(piece = response.next_piece()).empty();) {
      // Keeps a longer answer from filling the disk. With a signed size of 1000 and two pieces of
      // 600, the size becomes 1200, the second piece is not written, and the comparison below
      // fails.
      if ((size += piece.size()) > manifest.size) break;
      hash.add(piece);
      write(piece);
      report(run, kUpdateProgress, {"Progress"}, 500ms);
    }
  });
  if (size != manifest.size || hex(hash.finish()) != manifest.sha256) {
    throw Error(kUnusable, {{"details", "The download is not the update that was signed."}});
  }
  report(run, kUpdateProgress, {"Finished"});
}

// Compares whole parts: "quorva/bin/a" passes, as does "quorva/a..b", while "quorva/../a",
// "/etc/a" and "other/a" are refused.
bool lies_in_release(std::string_view name) {
  const std::vector<std::string_view> parts = split(name, '/');
  return parts.front() == kZippedFolder && std::ranges::count(parts, "..") == 0;
}

void unpack(const fs::path& zip, const fs::path& into) {
  const ZipArchive archive(zip);
  std::map<fs::path, std::string> symlinks;  // They come last, so that nothing is written through one.
  for (uint64_t index = 0; index < archive.count(); ++index) {
    const ZipArchive::Entry entry = archive.entry(index);
    if (!lies_in_release(entry.name))
      throw Error(kUnusable, {{"details", "The update holds a file outside its folder."}});
    const fs::path path = into / entry.name;
    // This also makes the folders that have an entry of their own: the parent of "quorva/bin/" is
    // "quorva/bin", and has_filename then skips the rest.
    make_folders(path.parent_path());
    if (entry.is_symlink) {
      symlinks.emplace(path, archive.read(entry));
    } else if (path.has_filename()) {
      // Of the rights in the archive only the owner's execute bit counts. An entry without rights
      // becomes a plain file.
      const bool is_program = entry.rights.value_or(0) & S_IXUSR;
      write_new_file(path, is_program ? 0755 : 0644, [&](auto write) { archive.read(entry, write); });
    }
  }
  for (const auto& [path, target] : symlinks) {
    if (symlink(target.c_str(), path.c_str()) != 0) throw system_error();
  }
}

// write_new_file has flushed the contents, but a new name is only sure to last once its folder is
// flushed too. Links are not followed, so nothing outside is touched.
void flush_folders_in(const fs::path& top) {
  std::error_code error;
  for (fs::recursive_directory_iterator entry(top, error), end; !error && entry != end;
       entry.increment(error)) {
    if (fs::is_directory(entry->symlink_status(error))) or_throw(flush_folder(entry->path()));
  }
  or_throw(error);
}

void refuse_if_hindered(const fs::path& program) {
  const std::optional<Hindrance> hindrance = check_self_update(program).reason;
  if (hindrance == Hindrance::kOtherFiles) throw Error(kOtherFilesInFolder);
  if (hindrance) throw Error(kFolderStays);
}

void swap_in(const fs::path& fresh, const Release& release, const fs::path& program) {
  // The running program's own file name must exist in the new release, or the next start would
  // find nothing under the old path.
  const fs::path successor = fresh / "bin" / program.filename();
  if (!release_of(successor) || access(successor.c_str(), X_OK) != 0)
    throw Error(kUnusable, {{"details", "The update is not whole."}});
  refuse_if_hindered(program);  // Again: a download takes a while.
  if (renameat2(AT_FDCWD, fresh.c_str(), AT_FDCWD, release.folder.c_str(), RENAME_EXCHANGE) != 0) {
    throw system_error();
  }
  // Only a warning, because the exchange has happened. An error thrown here would make the caller
  // clear the workshop, which by now holds the running release.
  if (const std::error_code error = flush_folder(release.folder.parent_path())) {
    log_warn("The update is installed, but a power failure may undo it: {}", error.message());
  }
}

}  // namespace

const json::Record UpdateProgress::record{"UpdateProgress", json::field("event", &UpdateProgress::event)};

void download_and_install(const fs::path& program, const Run& run) {
  const std::optional<Release> release = release_of(program);
  const std::optional<Manifest> manifest = release ? ask_for_newer(*release, run) : std::nullopt;
  if (!manifest) throw Error(kNoUpdate);
  // Asked before the download, so that a hopeless update costs no time.
  refuse_if_hindered(program);

  const Workshop workshop(*release);
  // What a killed attempt left would be in the way: write_new_file refuses an existing
  // release.zip.
  workshop.clear();
  try {
    make_folders(workshop.folder);
    download(*manifest, workshop.folder / "release.zip", run);
    unpack(workshop.folder / "release.zip", workshop.folder);
    flush_folders_in(workshop.folder);
    swap_in(workshop.folder / kZippedFolder, *release, program);
  } catch (...) {
    workshop.clear();
    throw;
  }
  // The old release stays in the workshop: it is the one that runs.
  log_info("Version {} is installed", manifest->version);
}

// Does not wait for the lock, so a start is not held up by an update in progress.
void remove_leftovers(const fs::path& program) {
  const std::optional<Release> release = release_of(program);
  try {
    if (release) Workshop(*release).clear();
  } catch (const Error&) {
    // Somebody is installing an update, and has cleared the place for it.
  }
}

}  // namespace quorva::update
