// The text of a workbook as it grows: each sheet's name, then a line for each row. Cells stand apart by a
// tab: with a space, the scrubber would take four sums in a row for the groups of a card's number.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "documents/text/limits.h"

namespace quorva {

class SheetText {
 public:
  void begin_sheet(std::string_view name);
  void drop_sheet();  // The one that was begun last.
  void add_cell(std::string_view text);
  void add_number(double number);  // In its shortest form without exponent: 2.5, 0.0000001.
  void end_row();

  // A row is finished even when it passes the cap.
  bool has_enough() const { return text_.size() >= kEnoughText && !is_in_row_; }
  std::optional<std::string> finish() const { return trimmed_text(text_); }

 private:
  std::string text_;
  size_t sheet_begin_ = 0;
  bool is_in_row_ = false;
};

}  // namespace quorva
