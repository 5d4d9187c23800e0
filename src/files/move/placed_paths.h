// The files that the program itself has put somewhere, so that the watcher of a folder doesn't take them for
// new ones and moves them on. Whoever places a file announces it before, and confirms or withdraws it after:
//
//   record_placed_path(target);
//   moved ? note_placed_path(target) : forget_placed_path(target);
//
// It is kept in memory only, and any thread may ask.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/clock.h"
#include "os/file_facts.h"

namespace quorva {

// What the file was like when it had been placed.
struct PlacedStamp {
  WallTime modified;
  uint64_t size = 0;
};

void record_placed_path(const std::filesystem::path& path, std::optional<PlacedStamp> stamp = std::nullopt);
void note_placed_path(const std::filesystem::path& path);  // Stamped as it lies there now.
void forget_placed_path(const std::filesystem::path& path);

// Whether the file that lies there is the one that the program has placed: for an hour after it was
// announced, and for a day after it was confirmed, unless somebody changes it. Pass its facts if they are at
// hand.
bool was_placed_by_app(const std::filesystem::path& path, std::optional<FileFacts> facts = std::nullopt);

// By what a file is known that comes back to its place. An equal one under another name is another one.
struct PlacedFileIdentity {
  std::string path;
  uint64_t size = 0;
  std::string content;             // Its fingerprint; empty when its content lies with a cloud service.
  std::optional<int64_t> created;  // Told only then, in seconds since 1970.
  auto operator<=>(const PlacedFileIdentity&) const = default;
};
// Nothing for empty files, which are all alike, and for those that can't be read.
std::optional<PlacedFileIdentity> placed_file_identity(const std::filesystem::path& path);

}  // namespace quorva
