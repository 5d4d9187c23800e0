// The container of old Office files (Compound File Binary, "OLE"): a small file system with a table of sector
// chains. Whatever a damaged one says, reading it takes no more time and memory than its size allows. No
// library does it: libgsf needs GLib in every process that reads a file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "os/file_descriptor.h"

namespace quorva {

inline constexpr Phrase kNeedsPassword{"documents.needs_password", "The file is protected by a password"};

class CompoundFile {
 public:
  static constexpr std::string_view kSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

  // Nothing when the bytes are none. They must outlive it.
  static std::optional<CompoundFile> open(std::string_view bytes);

  // Of the first stream of that name, as much as can be read.
  enum class LetterCase { kExact, kAny };
  std::optional<std::string> read_stream(std::string_view name,
                                         LetterCase letter_case = LetterCase::kExact) const;

 private:
  // Sectors of one size, and the table that tells for each which comes next.
  struct Sectors {
    std::string_view bytes;
    size_t size = 0;
    std::string_view table;

    std::string_view at(uint32_t number) const;  // Many files end within their last one.
    std::string read_chain(uint32_t first, uint64_t most_bytes = UINT64_MAX) const;
  };

  CompoundFile() = default;
  Sectors sectors() const;
  std::string read_fat() const;
  uint64_t size_of_entry(std::string_view entry) const;

  std::string_view bytes_;
  size_t sector_size_ = 0;
  std::string fat_;
  std::string directory_;
};

// The names of its streams in their order, or of as many as a file has that isn't huge or damaged. Reads
// little else than its directory, which may lie anywhere. Throws Error when the disk fails.
std::vector<std::string> stream_names(const FileDescriptor& file);

// Newer Office files with a password lie encrypted in such a container. Throws Error when the disk fails.
bool is_locked_office_file(const FileDescriptor& file);

}  // namespace quorva
