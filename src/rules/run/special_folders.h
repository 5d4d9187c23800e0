// The person's own folders, as a destination can name them: "{DOCUMENTS}/Scans".
#pragma once

#include <map>
#include <string>

namespace quorva::rules {

std::map<std::string, std::string> special_folders();  // By their tokens.

}  // namespace quorva::rules
