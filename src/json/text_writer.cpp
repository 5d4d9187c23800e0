/*
 * Appends JSON to one string, which take() hands over at the end. For a list or object the caller
 * calls open(), then next() before each element or member, with a key before a member's value, and
 * last close(). The commas, line breaks and indentation come from `empty_` and `depth_`, which
 * these calls keep up to date, so leaving one out or changing their order gives broken JSON.
 */
#include "json/text_writer.h"

#include <unicode/utf8.h>

#include <array>
#include <charconv>
#include <cmath>

namespace quorva::json {
namespace {

// The shortest digits that read back to the same number, laid out as 0.25, 5.0, 1e+16 or 1.5e-7.
template <class Float>
void append_float(std::string& text, Float value) {
  // JSON has no spelling for infinity or NaN.
  if (!std::isfinite(value)) {
    text += "null";
    return;
  }
  char scientific[32];
  const auto end = std::to_chars(scientific, scientific + sizeof(scientific), std::abs(value),
                                 std::chars_format::scientific)
                       .ptr;
  // signbit also sees the minus of -0.0, which a comparison with 0 would miss.
  if (std::signbit(value)) text += '-';
  const std::string_view number(scientific, end);
  const size_t exponent_at = number.find('e');
  std::string digits(number.substr(0, 1));
  // Drops the point, if there is one: 1.5e-07 becomes the digits 15 and the exponent -7.
  if (exponent_at > 2) digits += number.substr(2, exponent_at - 2);
  int exponent = 0;
  // from_chars refuses a plus, so that is stepped over; a minus is read along.
  std::from_chars(scientific + exponent_at + (number[exponent_at + 1] == '+' ? 2 : 1), end, exponent);
  const int count = static_cast<int>(digits.size());

  if (exponent < -5 || exponent > 15) {
    text += digits[0];
    if (count > 1) text.append(1, '.').append(digits, 1);
    text.append(exponent < 0 ? "e-" : "e+").append(std::to_string(std::abs(exponent)));
  } else if (exponent < 0) {
    // 0.00025 has the digits 25 and the exponent -4, so three zeros follow the point.
    text.append("0.").append(-exponent - 1, '0').append(digits);
  } else if (count <= exponent + 1) {
    // Fills up to the point with zeros: 1500 has the digits 15 and the exponent 3, which gives
    // 1500.0. The .0 keeps it recognizable as a real number.
    text.append(digits).append(exponent + 1 - count, '0').append(".0");
  } else {
    // The point falls inside the digits: 125 with the exponent 1 gives 12.5.
    text.append(digits, 0, exponent + 1).append(1, '.').append(digits, exponent + 1);
  }
}

void append_whole(std::string& text, auto value) {
  // Enough for the longest 64-bit number, 20 characters with its sign; to_chars adds no zero byte.
  char digits[24];
  text.append(digits, std::to_chars(digits, digits + sizeof(digits), value).ptr);
}

// Bytes that are copied as they are: plain ASCII. All others need a look.
constexpr auto kIsPlain = [] {
  std::array<bool, 256> plain{};
  for (int byte = 0x20; byte < 0x80; ++byte) plain[byte] = byte != '"' && byte != '\\';
  return plain;
}();

void append_escaped(std::string& text, unsigned char byte) {
  constexpr std::string_view kBytes = "\"\\\b\f\n\r\t";
  constexpr std::string_view kLetters = "\"\\bfnrt";
  text += '\\';
  if (const size_t i = kBytes.find(static_cast<char>(byte)); i != kBytes.npos) {
    text += kLetters[i];
    return;
  }
  constexpr std::string_view kHex = "0123456789abcdef";
  text += "u00";
  text += kHex[byte >> 4];
  text += kHex[byte & 15];
}

}  // namespace

void TextWriter::write(int64_t value) {
  append_whole(text_, value);
}
void TextWriter::write(uint64_t value) {
  append_whole(text_, value);
}
// Kept apart from double so that the digits are the shortest for a float: 0.1f gives 0.1, not
// 0.10000000149011612.
void TextWriter::write(float value) {
  append_float(text_, value);
}
void TextWriter::write(double value) {
  append_float(text_, value);
}

void TextWriter::write(std::string_view value) {
  text_ += '"';
  const auto* bytes = reinterpret_cast<const uint8_t*>(value.data());
  const size_t size = value.size();
  // Bytes from `copied` up to `i` are good but not yet appended, so that long runs go over in one
  // piece.
  size_t copied = 0;
  size_t i = 0;
  while (i < size) {
    if (kIsPlain[bytes[i]]) {
      ++i;
      continue;
    }
    const size_t start = i;
    if (bytes[i] < 0x80) {
      text_.append(value, copied, start - copied);
      append_escaped(text_, bytes[i++]);
      copied = i;
      continue;
    }
    int32_t character = 0;
    U8_NEXT(bytes, i, size, character);
    // Valid UTF-8 stays in the run. U8_NEXT has moved `i` behind the sequence, or behind the bad
    // bytes when `character` is negative.
    if (character >= 0) continue;
    text_.append(value, copied, start - copied).append("\uFFFD");
    copied = i;
  }
  text_.append(value, copied, size - copied);
  text_ += '"';
}

void TextWriter::write(const Value& value) {
  if (auto* elements = value.get<Value::Array>()) {
    open('[');
    for (const Value& element : *elements) {
      next();
      write(element);
    }
    close(']');
  } else if (auto* members = value.get<Value::Object>()) {
    open('{');
    for (const auto& [name, member] : *members) {
      next();
      key(name);
      write(member);
    }
    close('}');
  } else if (auto* text = value.get<std::string>()) {
    write(std::string_view(*text));
  } else if (auto* boolean = value.get<bool>()) {
    write(*boolean);
  } else if (auto* whole = value.get<int64_t>()) {
    write(*whole);
  } else if (auto* large = value.get<uint64_t>()) {
    write(*large);
  } else if (auto* real = value.get<double>()) {
    write(*real);
  } else {
    write_null();
  }
}

void TextWriter::next() {
  if (!empty_) text_ += ',';
  empty_ = false;
  if (indented_) new_line();
}

// Escapes the key; quoted_key() then adds the colon and, when indented, the space.
void TextWriter::key(std::string_view key) {
  write(key);
  quoted_key(":");
}

void TextWriter::close(char bracket) {
  // Comes before the line break, so that the bracket lines up with the level around it. An empty
  // list stays [] on one line.
  --depth_;
  if (indented_ && !empty_) new_line();
  text_ += bracket;
  empty_ = false;  // The level around holds at least what was just closed.
}

void TextWriter::new_line() {
  text_.append(1, '\n').append(2 * depth_, ' ');
}

}  // namespace quorva::json
