// The folder that the destination of a MOVE means. How it begins, as written, tells from where it counts:
//
//   /data/Scans, {DOCUMENTS}/Scans   by itself
//   ~/Scans                          from the home folder
//   ./Scans, ../Scans                from the folder of the file
//   Scans                            from the folder that the run applies to
//
// "Scans" in a folder that is called so means that folder, or each run would nest another one.
#pragma once

#include <string>
#include <string_view>

#include "rules/language/filled_template.h"

namespace quorva::rules {

// By the text alone; whether files may go there, run/safe_folders.h tells. Throws Error.
std::string destination_folder(const FilledTemplate& destination, std::string_view file,
                               const Places& places);

}  // namespace quorva::rules
