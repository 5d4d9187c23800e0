// Names of folders that stand for the date of a file: "{YYYY}", "[Month]", "YEAR", "{YYYY}-{MM}",
// "Tax {Year}". Where more stands beside the word for a date, it needs braces. Dates are written
// "2024-03-09", or as much of that as is known.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorva {

bool is_template_segment(std::string_view segment);

// "2024-03" for "{YYYY}-{MM}". Nothing when the date doesn't tell enough.
std::optional<std::string> with_date(std::string_view segment, std::string_view date);

// Whether a folder of that name may be one for which the placeholder stands, in any letter case. A year with
// its month may always be.
bool fits_date(std::string_view name, std::string_view segment);

// In the way that models are told: "YEAR", "{Month}".
std::string normalize_date_segment(std::string_view segment);

// What stands beside the date: "Tax " for "Tax {Year}".
std::string text_beside_date(std::string_view segment);

// The date that names of folders tell together, in whatever form: "2024" and "March", or "2024-03".
class ToldDate {
 public:
  bool add(std::string_view name, std::string_view segment);  // False when it is no date, or another one.
  // With what they leave open taken from the file's own date, unless that is another one.
  std::string completed_by(std::string_view date) const;

 private:
  std::string year_, month_;
};

}  // namespace quorva
