// Which files are worth reading for their text: told by the ending of their names alone.
#pragma once

#include <string_view>

namespace quorva {

bool is_text_extractable(std::string_view file);  // They hold text.
bool is_ocr_candidate(std::string_view file);     // They may hold a picture of one.

}  // namespace quorva
