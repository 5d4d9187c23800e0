// How much of a document is read. Its beginning tells what it is about, and a hostile one has no end.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "os/file_descriptor.h"

namespace quorva {

// A reader stops at the next paragraph, row or slide once it has so many bytes of text.
constexpr size_t kEnoughText = 1'000'000;
constexpr size_t kMostOfficeText = 2'000'000;
constexpr size_t kMostPlainText = 10'000'000;  // Of a text file, whoever reads it.

void append_within_limit(std::string& text,
                         std::string_view more);  // Up to kMostOfficeText, in whole characters.
std::optional<std::string> trimmed_text(std::string_view text);  // Nothing when nothing is left.

// For formats that are read in memory. Throws Error, also for a file that would fill it.
std::string read_whole(const FileDescriptor& file);

}  // namespace quorva
