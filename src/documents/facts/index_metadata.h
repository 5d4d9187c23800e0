// What the file index keeps of a file beside its text: its kind, what a photo or an Office document tells of
// itself, and when its content came into being. Nothing here fails: what can't be read is absent.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

#include "db/index/file_index.h"

namespace quorva {

// The words of `text` are counted where the file doesn't tell their number.
IndexMetadata read_index_metadata(const std::filesystem::path& file, std::string_view text = {});

// Only the date, from the name or the file system. The file isn't opened, so a cloud placeholder stays one.
IndexMetadata content_created_date(const std::filesystem::path& file);

// Noon of that day, in seconds since 1970: "2023-01-05", "20230105" or, month first, "01-05-2023".
std::optional<int64_t> date_from_file_name(std::string_view name);

}  // namespace quorva
