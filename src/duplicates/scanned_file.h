// A file that a search has found, with what it held then. Before anything moves, the file is held against
// that again.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "os/file_facts.h"

namespace quorva {

struct ScannedFile {
  std::filesystem::path path;
  FileFacts facts;  // When it was last looked at.
  // Hashes of its first 64 KiB and of the whole; not there until somebody needs them.
  std::optional<uint64_t> start = {};
  std::optional<std::string> sha256 = {};
};

inline constexpr uint64_t kStartOfFile = 64 * 1024;

// These two read files and set their hashes. They set none when a file can't be read or changes on the way.

void hash_start(ScannedFile& file);  // Also sets the other one when that is all of the file.

// Reads files of one size side by side, because one hash does for all that are equal. Answers those that
// differ from the first: they are for another call. Tells of each piece whose it was and how long.
using AfterPiece = std::function<void(const ScannedFile& file, uint64_t bytes)>;
std::vector<ScannedFile*> hash_first_and_its_equals(const std::vector<ScannedFile*>& files, const Run& run,
                                                    const AfterPiece& after_piece = {});

// Whether the file is there and still holds the same. It is read only when something has touched it.
bool is_unchanged(ScannedFile& file, const Run& run);

}  // namespace quorva
