/*
 * Keeps one small file per session beside the database. Its first line holds the boot id, the move
 * as a number and the row; after it come pairs of folder and note, each part ended by a zero byte.
 * A run calls put first, which opens the file and later overwrites that line in place, while note
 * appends and forget_notes cuts back to the line. Reading opens the path anew, so it also works in
 * a later process, and gives nothing under another boot id.
 */
#include "history/ledger/bookmark.h"

#include <fcntl.h>
#include <unistd.h>

#include <fmt/format.h>

#include <fstream>
#include <sstream>

#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Another one after each start of the computer.
const std::string& running_system() {
  static const std::string id = [] {
    std::string id;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> id;
    return id;
  }();
  return id;
}

fs::path path_of(const Connection& db, std::string_view session) {
  // An empty session gives the prefix that all bookmarks of this database share, which remove_all
  // relies on.
  const auto database =
      db.first("SELECT file FROM pragma_database_list", [](const Row& row) { return row.text(0); });
  return fmt::format("{}-bookmark-{}", database.value_or(""), session);
}

}  // namespace

Bookmark::Bookmark(const Connection& db, std::string_view session) : path_(path_of(db, session)) {}

void Bookmark::put(std::string_view row, Move move) {
  // Truncates only on the first put, so that later ones keep the notes.
  if (!file_) file_ = FileDescriptor(open(path_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  // The padding keeps the line's length the same, else a longer row would run into the notes: 36 +
  // 1 + 1 + 1 + 36 + 1 = 76 bytes with a boot id of 36.
  const std::string text = fmt::format("{} {} {:36}\n", running_system(), static_cast<int>(move), row);
  length_ = std::ssize(text);
  if (pwrite(file_.get(), text.data(), text.size(), 0) != length_) remove();  // Else an old one stays.
}

void Bookmark::note(std::string_view folder, std::string_view note) {
  if (!file_) return;
  const std::string text = fmt::format("{}{}{}{}", folder, '\0', note, '\0');
  if (pwrite(file_.get(), text.data(), text.size(), lseek(file_.get(), 0, SEEK_END)) != std::ssize(text))
    forget_notes();
}

RenamedFolders Bookmark::notes() const {
  RenamedFolders notes;
  if (!read()) return notes;
  std::ifstream file(path_);
  std::string folder, note;
  std::getline(file, note);
  // A pair without its last zero byte ends in eof and is dropped.
  while (std::getline(file, folder, '\0') && std::getline(file, note, '\0') && !file.eof())
    notes.emplace(folder, note);
  return notes;
}

void Bookmark::forget_notes() {
  if (file_ && ftruncate(file_.get(), length_) != 0) remove();
}

std::optional<Bookmark::Place> Bookmark::read() const {
  std::ifstream file(path_);
  std::string line, system, row;
  std::getline(file, line);
  std::istringstream words(line);
  int move = 0;
  if (!(words >> system >> move) || system != running_system()) return std::nullopt;
  // May find only padding; then the row stays empty.
  words >> row;
  return Place{row, static_cast<Move>(move)};
}

std::optional<WallTime> Bookmark::last_put() const {
  const auto facts = file_facts(path_);
  return facts ? std::optional(facts->modified) : std::nullopt;
}

void Bookmark::remove() {
  file_.close();
  unlink(path_.c_str());
}

void Bookmark::remove_all(const Connection& db) {
  const fs::path first = path_of(db, "");
  std::error_code error;
  for (const auto& file : fs::directory_iterator(first.parent_path(), error)) {
    if (file.path().native().starts_with(first.native())) unlink(file.path().c_str());
  }
}

}  // namespace quorva
