// A file that a search has found, with what it held then. Before anything moves, the file is held against
// that again.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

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

// These two read the file and set its hashes. They set none when it can't be read or changes on the way.

void hash_start(ScannedFile& file);  // Also sets the other one when that is all of the file.
// Tells after each piece how long it was.
void hash_whole(ScannedFile& file, const Run& run, const std::function<void(uint64_t)>& after_piece = {});

// Whether the file is there and still holds the same. It is read only when something has touched it.
bool is_unchanged(ScannedFile& file, const Run& run);

}  // namespace quorva
