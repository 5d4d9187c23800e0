// The names that a model suggests for documents.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorva::clio {

// Fit for a name, and with the file's own extension. Nothing when it says no more than the file's name.
std::optional<std::string> clean_suggested_name(std::string_view suggestion, std::string_view file_name);

std::string single_spaced(std::string_view text);  // Trimmed, with one space for each run of white space.

}  // namespace quorva::clio
