// The day to which a file of a sort belongs: "2019-08-03", "2019-08" or "2019" when its name tells no more,
// or empty when nothing tells.
#pragma once

#include <string>
#include <string_view>

#include "sort/plan/input_file.h"

namespace quorva {

std::string date_taken(const InputFile& file);  // By a camera.
std::string date_made(const InputFile& file);   // Or changed, if that was earlier: a copy is made anew.
std::string file_date(const InputFile& file);   // That, or the date in its name, or else when it was made.

// "IMG_1234.jpg", "DSC01234 (1).jpg", "Scan 7.pdf": such names say nothing.
bool is_counted_name(std::string_view name);

}  // namespace quorva
