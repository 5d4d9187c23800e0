// Which files are worth reading for their text: told by the ending of their names alone.
#pragma once

#include <cstdint>
#include <string_view>

namespace quorva {

constexpr uint64_t kLargestReadFile = 50 * 1024 * 1024;

bool is_text_extractable(std::string_view file);  // They hold text.
bool is_ocr_candidate(std::string_view file);     // They may hold a picture of one.

}  // namespace quorva
