// What a docx, xlsx or pptx file says of itself. What can't be read is absent.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace quorva {

struct OfficeProperties {
  std::optional<std::string> author;  // These two as they stand there: "Smith &amp; Co".
  std::optional<std::string> title;
  std::optional<int64_t> created;  // In seconds since 1970.
  std::optional<int64_t> words;
  std::optional<int64_t> pages;
};
OfficeProperties read_office_properties(const std::filesystem::path& file);

}  // namespace quorva
