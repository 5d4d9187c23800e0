// What the system tells about a file without reading it (stat). "Links" are symlinks.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "base/clock.h"

namespace quorva {

enum class FileKind { kFile, kFolder, kLink, kOther };  // Pipes and devices are others.

struct FileFacts {
  FileKind kind = FileKind::kOther;
  uint64_t size = 0;
  WallTime modified;
  WallTime changed;  // Its content, name or rights. Nobody can set this time.
  // Both together tell a file from all others: names of one file have the same.
  uint64_t volume = 0;
  uint64_t number = 0;
  uint64_t names = 1;  // Hard links.

  bool is_same_file(const FileFacts& other) const { return volume == other.volume && number == other.number; }
  bool operator==(const FileFacts&) const = default;
};
// Of a link itself, not of what it leads to. Nothing when there is no such file or the system won't tell.
std::optional<FileFacts> file_facts(const std::filesystem::path& file);
std::optional<FileFacts> file_facts_behind_links(const std::filesystem::path& file);
std::optional<FileFacts> file_facts(int open_file);

// Memory sticks, and what programs make look like a folder, number all files anew each time. They keep no
// time of change, either.
bool keeps_file_numbers(const std::filesystem::path& file);
// The same, asked once a second for all files of that volume.
bool keeps_file_numbers(const std::filesystem::path& file, uint64_t volume);

// Whether somebody may have changed, moved or made it since then. Where that time isn't kept, it may always
// be.
bool may_be_touched_since(const std::filesystem::path& file, WallTime time);

// A file that has a size but nothing on this disk: its content
// lies with a cloud service, and reading it would fetch it.
bool is_cloud_placeholder(const std::filesystem::path& file);
bool is_cloud_placeholder(int open_file);

// More, asked of the system at once: for lists of many files. Links are followed.
struct FileDetails : FileFacts {
  std::optional<WallTime> created;  // Not every file system keeps it.
  WallTime accessed;
  bool is_cloud_placeholder = false;
};
std::optional<FileDetails> file_details(const std::filesystem::path& file);
std::optional<FileDetails> own_file_details(const std::filesystem::path& file);  // Of a link itself.

// A folder of another computer. Also what programs make look like a folder, as desktops show shares and
// phones.
bool lies_on_network(const std::filesystem::path& file);
// Whether its volume is of a kind to which nobody writes but through this system, so that inotify hears of
// all.
bool tells_all_changes(const std::filesystem::path& file);

// When the file was created, in whole seconds since 1970. Not every file system keeps it.
std::optional<int64_t> birth_epoch(const std::filesystem::path& file);

}  // namespace quorva
