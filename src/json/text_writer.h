// Puts JSON text together, compact or indented. Only the files of this folder include it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "json/value.h"

namespace quorva::json {

class TextWriter {
 public:
  explicit TextWriter(bool indented) : indented_(indented) {}

  void write_null() { text_ += "null"; }
  void write(bool value) { text_ += value ? "true" : "false"; }
  void write(int64_t value);
  void write(uint64_t value);
  void write(float value);
  void write(double value);
  void write(std::string_view value);  // Quoted. Bytes that are not UTF-8 become U+FFFD.
  void write(const Value& value);

  void open(char bracket) {
    text_ += bracket;
    ++depth_;
    empty_ = true;
  }
  void next();  // Before each member or element.
  void quoted_key(std::string_view key_and_colon) {
    text_ += key_and_colon;
    if (indented_) text_ += ' ';
  }
  void key(std::string_view key);
  void close(char bracket);

  std::string take() { return std::move(text_); }

 private:
  void new_line();

  std::string text_;
  size_t depth_ = 0;
  bool indented_;
  bool empty_ = true;  // Nothing stands yet in the innermost open bracket.
};

}  // namespace quorva::json
