// The text that a file holds. All of these throw Error when it can't be read, and Stopped when their run is.
#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>

#include "base/phrase.h"
#include "base/task.h"

namespace quorva {

inline constexpr Phrase kFileMissing{"files.missing", "File not found: {file}",
                                     Fixed("File does not exist: {file}")};

// The whole text; nothing when there is no reader for files of this kind, or the reader finds none.
std::optional<std::string> extract_text(const std::filesystem::path& file, const Run& run);

// So many characters of it for a model, without personal numbers; empty when there is no reader or the file
// is too large.
std::string extract_text_for_classification(const std::filesystem::path& file, size_t most_characters,
                                            const Run& run);

// The beginning as it stands there.
std::string get_file_content(const std::filesystem::path& file, size_t most_bytes);

}  // namespace quorva
