// How the cells of a workbook show their numbers: a date is stored as the days since 1900 or 1904, and only
// the cell's style tells that it is one.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "documents/text/sheet_text.h"

namespace quorva {

class NumberFormats {
 public:
  void add_format(uint32_t id, std::string_view code);  // "dd/mm/yy"
  void add_style(uint32_t format_id);                   // Cells name styles by their order.
  void count_from_1904() { counts_from_1904_ = true; }

  // Dates as 2024-03-05, with 14:30 behind them when they have a time.
  void write(double number, size_t style, SheetText& text) const;

 private:
  enum class Form : uint8_t { kNumber, kDate, kDuration };
  static Form form_of(std::string_view code);
  static Form usual_form(uint32_t format_id);
  Form form_of_style(size_t style) const;

  std::map<uint32_t, Form> formats_;
  std::vector<uint32_t> styles_;
  bool counts_from_1904_ = false;
};

}  // namespace quorva
