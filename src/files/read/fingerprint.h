// A short mark of what a file holds, made of its size and its first 64 KiB. History keeps it, so that an undo
// brings back the file that was moved and no other of that name.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace quorva {

struct ContentFingerprint {
  uint64_t size = 0;
  std::string hash;  // 16 hexadecimal digits.
  bool operator==(const ContentFingerprint&) const = default;
};

// Nothing for what can't be read: folders, pipes, and files whose content lies with a cloud service.
std::optional<ContentFingerprint> file_content_fingerprint(const std::filesystem::path& file);

// Byte for byte. False when one of them can't be read.
bool have_equal_content(const std::filesystem::path& one, const std::filesystem::path& other);

}  // namespace quorva
