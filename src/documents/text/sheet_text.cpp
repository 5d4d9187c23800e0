/*
 * Grows a workbook's text cell by cell. A tab is put in front of each cell but the first of its
 * row, so `is_in_row_` alone decides on separators and line ends. Readers begin a sheet, add cells
 * and end each row.
 */
#include "documents/text/sheet_text.h"

#include <charconv>
#include <cmath>
#include <iterator>

#include "base/number_text.h"

namespace quorva {
namespace {

// From the fewest digits that read back to it. The fixed form of to_chars() would spell 1e23 with nines.
std::string number_text(double number) {
  // Lays the shortest digits around a decimal point, `whole` being how many stand before it.
  // 2.5e-07 has digits 25 and whole -6, so 0.00000025; 1.2345e+03 has whole 4, so 1234.5; 1e+23 is
  // filled up with zeros to 24 digits.
  char buffer[32];
  const std::string_view scientific(
      buffer, std::to_chars(buffer, std::end(buffer), std::abs(number), std::chars_format::scientific).ptr);
  const size_t mark = scientific.find('e');
  std::string digits(scientific.substr(0, mark));
  std::erase(digits, '.');
  if (mark != std::string_view::npos) {  // "inf" and "nan" have none.
    const int whole = *parse_number<int>(scientific.substr(mark + 1)) + 1;
    if (whole <= 0) {
      digits = "0." + std::string(static_cast<size_t>(-whole), '0') + digits;
    } else if (whole < std::ssize(digits)) {
      digits.insert(static_cast<size_t>(whole), ".");
    } else {
      digits.resize(static_cast<size_t>(whole), '0');
    }
  }
  return number < 0 ? "-" + digits : digits;
}

}  // namespace

void SheetText::begin_sheet(std::string_view name) {
  // Noted before the name is written, so that drop_sheet() removes the name too.
  sheet_begin_ = text_.size();
  add_cell(name);
  end_row();
}

void SheetText::drop_sheet() {
  text_.resize(sheet_begin_);
  is_in_row_ = false;
}

void SheetText::add_cell(std::string_view text) {
  // Empty cells leave no tab, so columns need not line up between rows.
  if (text.empty()) return;
  if (is_in_row_) append_within_limit(text_, "\t");
  append_within_limit(text_, text);
  is_in_row_ = true;
}

void SheetText::add_number(double number) {
  // The bound also keeps the cast within int64_t. Infinity and NaN fail it and take the other way.
  const bool is_small_and_whole = std::abs(number) < 1e15 && number == std::trunc(number);  // Most are.
  add_cell(is_small_and_whole ? std::to_string(static_cast<int64_t>(number)) : number_text(number));
}

void SheetText::end_row() {
  if (is_in_row_) append_within_limit(text_, "\n");
  // A row without cells leaves no line.
  is_in_row_ = false;
}

}  // namespace quorva
