// The name that a filled rename pattern gives a file. The file keeps its extension, unless the pattern itself
// spells out another: "{file.stem}" of "report.final.pdf" is not a file of the kind ".final".
#pragma once

#include <string>
#include <string_view>

#include "rules/language/filled_template.h"

namespace quorva::rules {

std::string new_file_name(const FilledTemplate& pattern, std::string_view current_name);  // Throws Error.

}  // namespace quorva::rules
