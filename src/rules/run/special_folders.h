// The person's own folders, as a destination can name them: "{DOCUMENTS}/Scans".
#pragma once

#include <map>
#include <string>

namespace quorva::rules {

std::map<std::string, std::string> special_folders();  // By their tokens.

// "~/Dokumente/Bills" is "{DOCUMENTS}/Bills", unless there is such a folder at home.
std::string with_special_folder(const std::string& destination);

}  // namespace quorva::rules
