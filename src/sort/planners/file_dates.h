// The day to which a file of a sort belongs: "2019-08-03", or empty when nothing tells.
#pragma once

#include <string>

#include "sort/plan/input_file.h"

namespace quorva {

std::string date_taken(const InputFile& file);  // By a camera.
std::string file_date(const InputFile& file);   // That, or the day in its name, or else when it was made.

}  // namespace quorva
