// Reads zip archives, each file in pieces.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/error.h"
#include "os/file_descriptor.h"

struct zip;

namespace quorva {

// The archive can't be opened, is none or is damaged. Its text is that of libzip: whoever catches it knows
// what that means to people.
class ZipError : public Error {
 public:
  explicit ZipError(const std::string& text) : Error(Sentence(text)) {}
};

// An entry's own time is local and counts in two seconds. This extra field has it exactly, from the year
// 1601.
inline constexpr uint16_t kZipExactTimesField = 0x000a;
using ZipTicks = std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>;
inline constexpr ZipTicks kZipTicksEpoch = std::chrono::seconds(-11'644'473'600);

class ZipArchive {
 public:
  explicit ZipArchive(const std::filesystem::path& file);  // All of these throw ZipError.
  explicit ZipArchive(FileDescriptor file);

  struct Entry {
    uint64_t index = 0;
    std::string name;
    uint64_t size = 0;
    std::optional<WallTime> modified;
    std::optional<uint32_t> rights;  // Only of archives that were made on a system like this one.
    bool is_symlink = false;         // Its content is where it leads.
  };
  uint64_t count() const;
  Entry entry(uint64_t index) const;
  std::optional<Entry> find(const std::string& name) const;

  // Damaged content is an error, but pieces of it have been handed over by then.
  void read(const Entry& entry, const std::function<void(std::string_view piece)>& take) const;
  std::string read(const Entry& entry) const;  // For small ones.
  // Ends early when `take` answers false.
  void read_while(const Entry& entry, const std::function<bool(std::string_view piece)>& take) const;

 private:
  std::shared_ptr<zip> archive_;
};

}  // namespace quorva
