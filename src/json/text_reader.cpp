/*
 * Reads JSON by moving one pointer, at_, forward through the caller's text and throwing a
 * ReadError with line and column at the first fault. A caller asks form() what comes next, which
 * also passes white space, and then calls the read function of that form or sets up an Object or
 * List; these take the first byte for granted. Object and List share the reader's position and
 * depth count, so an inner one must be finished before the outer one goes on. skip() passes over a
 * value without building it, and end() checks that nothing follows the outermost one.
 */
#include "json/text_reader.h"

#include <unicode/utf.h>

#include <algorithm>
#include <charconv>
#include <limits>

namespace quorva::json {
namespace {

constexpr std::string_view kValueEnds = "EOF while parsing a value";
constexpr std::string_view kObjectEnds = "EOF while parsing an object";
constexpr std::string_view kListEnds = "EOF while parsing a list";
constexpr std::string_view kTextEnds = "EOF while parsing a string";

bool is_digit(char c) {
  return c >= '0' && c <= '9';
}

// True for a decimal that is too large for a double, false for one that is too close to 0.
bool is_huge(std::string_view number) {
  number.remove_prefix(number.starts_with('-'));
  const size_t exponent_at = std::min(number.find_first_of("eE"), number.size());
  const std::string_view digits = number.substr(0, exponent_at);
  // There is a digit other than 0 to find, since from_chars reads a plain zero without an error
  // and this runs only after one.
  const size_t first = digits.find_first_of("123456789");
  const size_t point = std::min(digits.find('.'), digits.size());
  // The rough power of ten: 123.4 gives 3 - 0 = 3, and 0.001 gives 1 - 4 = -3. Only the sign of
  // its sum with the exponent counts, as a number out of range is far from 1.
  const int64_t magnitude = static_cast<int64_t>(point) - static_cast<int64_t>(first);
  if (exponent_at == number.size()) return magnitude > 0;
  std::string_view exponent = number.substr(exponent_at + 1);
  // from_chars takes a leading minus but no plus.
  exponent.remove_prefix(exponent.starts_with('+'));
  int64_t value = 0;
  // An exponent that 64 bits can't hold outweighs the digits, so its sign decides.
  if (std::from_chars(exponent.data(), exponent.data() + exponent.size(), value).ec != std::errc()) {
    return !exponent.starts_with('-');
  }
  return magnitude + value > 0;
}

}  // namespace

void TextReader::fail_at(const char* place, std::string_view message) const {
  const std::string_view before(begin_, place);
  const size_t line_start = before.rfind('\n') + 1;  // 0 when there is none.
  throw ReadError(std::string(message) + " at line " + std::to_string(std::ranges::count(before, '\n') + 1) +
                  " column " + std::to_string(before.size() - line_start));
}

void TextReader::fail_here(std::string_view message) const {
  // Includes the wrong byte itself, so that columns count from 1: in {"a" 1} the missing colon is
  // reported at column 6, where the 1 stands. At the end of the text there is no byte to include.
  fail_at(std::min(at_ + 1, end_), message);
}

// Moves past the white space but not past the byte it returns, so calling it twice gives the same
// byte.
char TextReader::peek(std::string_view text_at_end) {
  while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\t' || *at_ == '\r')) ++at_;
  if (at_ == end_) fail(text_at_end);
  return *at_;
}

Form TextReader::form() {
  // The first byte alone decides; a misspelt word such as "nul1" is found only when the value is
  // read.
  switch (peek(kValueEnds)) {
    case 'n':
      return Form::kNull;
    case 't':
    case 'f':
      return Form::kBoolean;
    case '"':
      return Form::kText;
    case '[':
      return Form::kList;
    case '{':
      return Form::kObject;
    default:
      if (*at_ != '-' && !is_digit(*at_)) fail_here("expected value");
      return Form::kNumber;
  }
}

// Does not look behind the word: in "nullx" the x is left for whatever reads next.
void TextReader::expect_word(std::string_view word) {
  for (char letter : word) {
    if (at_ == end_) fail(kValueEnds);
    if (*at_ != letter) fail_here("invalid literal");
    ++at_;
  }
}

void TextReader::read_null() {
  expect_word("null");
}

bool TextReader::read_boolean() {
  const bool value = *at_ == 't';
  expect_word(value ? "true" : "false");
  return value;
}

// Checks the grammar only, not the range, so skip() accepts 1e400 while read_number() refuses it.
void TextReader::skip_number() {
  const auto skip_digits = [this] {
    if (at_ == end_) fail(kValueEnds);
    if (!is_digit(*at_)) fail_here("invalid number");
    while (at_ != end_ && is_digit(*at_)) ++at_;
  };
  if (*at_ == '-') ++at_;
  if (at_ != end_ && *at_ == '0') {
    ++at_;
    // A leading 0 must stand alone: 01 fails at the 1, while 0.1 and 0e1 go on below.
    if (at_ != end_ && is_digit(*at_)) fail_here("invalid number");
  } else {
    skip_digits();
  }
  if (at_ != end_ && *at_ == '.') {
    ++at_;
    skip_digits();
  }
  if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
    ++at_;
    if (at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
    skip_digits();
  }
}

// Tries the 64-bit integers first and falls back to a double for a fraction, an exponent or too
// many digits. 18446744073709551616 is one more than a uint64_t holds, so it becomes a kReal with
// `too_large` set.
Number TextReader::read_number() {
  const char* start = at_;
  skip_number();
  const std::string_view digits(start, at_);
  const bool is_whole = digits.find_first_of(".eE") == digits.npos;
  Number number{.kind = digits[0] == '-' ? Number::kNegative : Number::kNotNegative};
  if (is_whole) {
    if (number.kind == Number::kNegative) {
      int64_t value = 0;
      if (std::from_chars(start, at_, value).ec == std::errc()) {
        // "-0" is a whole number like 0, but a float keeps its sign.
        if (value == 0) return {.kind = Number::kNotNegative, .whole = 0, .real = -0.0};
        number.whole = static_cast<uint64_t>(value);
        number.real = static_cast<double>(value);
        return number;
      }
    } else if (std::from_chars(start, at_, number.whole).ec == std::errc()) {
      number.real = static_cast<double>(number.whole);
      return number;
    }
    // A view into the text being read, so it is valid only as long as that text.
    number.too_large = digits;
  }
  number.kind = Number::kReal;
  if (std::from_chars(start, at_, number.real).ec != std::errc()) {
    // Both ends of the range give the same error code and leave `real` unset: 1e400 is refused,
    // 1e-400 becomes 0 with its sign kept.
    if (is_huge(digits)) fail("number out of range");
    number.real = digits[0] == '-' ? -0.0 : 0.0;
  }
  return number;
}

// Bytes from 0x80 up pass unchecked. Without the cast they would be negative where char is signed,
// and UTF-8 text would stop here like a control character.
const char* TextReader::find_end_of_plain_text(const char* from) const {
  while (from != end_ && *from != '"' && *from != '\\' && static_cast<unsigned char>(*from) >= 0x20) ++from;
  return from;
}

std::string_view TextReader::read_text(std::string& buffer) {
  // Steps over the opening quote, which the caller has already seen.
  const char* start = ++at_;
  at_ = find_end_of_plain_text(at_);
  // The usual case: no escape, so the result points into the text and `buffer` stays untouched.
  // The view ends before the closing quote, and at_ moves behind it.
  if (at_ != end_ && *at_ == '"') return {start, at_++};

  buffer.assign(start, at_);
  while (true) {
    if (at_ == end_) fail(kTextEnds);
    if (*at_ == '"') {
      ++at_;
      // The result now lies in `buffer` and is lost when the caller uses that for the next text.
      return buffer;
    }
    if (*at_ != '\\') fail_here("control character in a string");
    ++at_;
    read_escape(buffer);
    start = at_;
    at_ = find_end_of_plain_text(at_);
    buffer.append(start, at_);
  }
}

void TextReader::read_escape(std::string& buffer) {
  // The two strings match place by place: the letter n at index 5 stands for the line feed at
  // index 5.
  constexpr std::string_view kLetters = "\"\\/bfnrt";
  constexpr std::string_view kMeanings = "\"\\/\b\f\n\r\t";
  if (at_ == end_) fail(kTextEnds);
  if (const size_t i = kLetters.find(*at_); i != kLetters.npos) {
    ++at_;
    buffer += kMeanings[i];
    return;
  }
  if (*at_ != 'u') fail_here("invalid escape");
  ++at_;
  uint32_t character = read_hex();
  if (U16_IS_LEAD(character) && end_ - at_ >= 2 && at_[0] == '\\' && at_[1] == 'u') {
    const char* second = at_;
    at_ += 2;
    const uint32_t trail = read_hex();
    if (U16_IS_TRAIL(trail)) {
      character = U16_GET_SUPPLEMENTARY(character, trail);
    } else {
      at_ = second;
    }
  }
  // Pages cut texts by UTF-16 units, also through the middle of an emoji: half of one must not fail the read.
  if (U_IS_SURROGATE(character)) character = 0xFFFD;
  char bytes[U8_MAX_LENGTH];
  size_t length = 0;
  // This macro checks neither the room nor the character; U8_MAX_LENGTH bytes are enough for any,
  // and surrogates were replaced above.
  U8_APPEND_UNSAFE(bytes, length, character);
  buffer.append(bytes, length);
}

uint32_t TextReader::read_hex() {
  uint32_t value = 0;
  for (int i = 0; i < 4; ++i) {
    if (at_ == end_) fail(kTextEnds);
    const char c = *at_;
    // Setting this bit turns A to F into a to f. Digits are tested on `c` itself, because the bit
    // would also turn some control characters into digits.
    const char lower = static_cast<char>(c | 0x20);
    if (is_digit(c)) {
      value = value * 16 + (c - '0');
    } else if (lower >= 'a' && lower <= 'f') {
      value = value * 16 + (lower - 'a' + 10);
    } else {
      fail_here("invalid escape");
    }
    ++at_;
  }
  return value;
}

void TextReader::skip_text() {
  std::string unused;
  read_text(unused);
}

void TextReader::open() {
  // Counts down from kMaxDepth, so 127 levels may be open at once and the 128th fails at its
  // bracket. close() gives the level back.
  if (--depth_left_ == 0) fail_here("recursion limit exceeded");
  ++at_;
}

void TextReader::expect_colon() {
  if (peek(kObjectEnds) != ':') fail_here("expected `:`");
  ++at_;
}

// Leaves the reader behind the key; value() must follow to take the colon. After false the closing
// bracket is consumed, so it must not be called again.
bool TextReader::Object::next(std::string_view& key, std::string& buffer) {
  char c = in_.peek(kObjectEnds);
  if (c == '}') {
    in_.close();
    return false;
  }
  if (!first_) {
    if (c != ',') in_.fail_here("expected `,` or `}`");
    ++in_.at_;
    c = in_.peek(kValueEnds);
    if (c == '}') in_.fail_here("trailing comma");
  }
  first_ = false;
  if (c != '"') in_.fail_here("key must be a string");
  key = in_.read_text(buffer);
  return true;
}

bool TextReader::List::next() {
  char c = in_.peek(kListEnds);
  if (c == ']') {
    in_.close();
    return false;
  }
  if (!first_) {
    if (c != ',') in_.fail_here("expected `,` or `]`");
    ++in_.at_;
    if (in_.peek(kValueEnds) == ']') in_.fail_here("trailing comma");
  }
  first_ = false;
  return true;
}

// For a caller that has taken all the elements it wants: it closes the list as next() would, but
// treats a further element as a fault.
void TextReader::List::end() {
  const char c = in_.peek(kListEnds);
  if (c == ',') {
    ++in_.at_;
    in_.fail_here(in_.peek(kListEnds) == ']' ? "trailing comma" : "trailing characters");
  }
  if (c != ']') in_.fail_here("trailing characters");
  in_.close();
}

// Passes the white space without peek(), which would fail at the end of the text, the very result
// wanted here.
void TextReader::end() {
  while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\t' || *at_ == '\r')) ++at_;
  if (at_ != end_) fail_here("trailing characters");
}

// Recurses for each level; the limit in open() keeps the stack bounded.
Value TextReader::read_value() {
  std::string buffer;
  switch (form()) {
    case Form::kNull:
      read_null();
      return nullptr;
    case Form::kBoolean:
      return read_boolean();
    case Form::kNumber: {
      const Number number = read_number();
      if (number.kind == Number::kNegative) return static_cast<int64_t>(number.whole);
      if (number.kind == Number::kNotNegative) return number.whole;
      return number.real;
    }
    case Form::kText:
      return read_text(buffer);
    case Form::kList: {
      Value::Array elements;
      List list(*this);
      while (list.next()) elements.push_back(read_value());
      return elements;
    }
    case Form::kObject: {
      Value::Object members;
      Object object(*this);
      std::string_view key;
      while (object.next(key, buffer)) {
        // A repeated key finds the same member again, so its last value wins.
        Value& member = members[std::string(key)];
        member = object.value().read_value();
      }
      return members;
    }
  }
  return nullptr;
}

void TextReader::skip_key() {
  if (peek(kObjectEnds) != '"') fail_here("key must be a string");
  skip_text();
  expect_colon();
}

// `open` holds the closing bracket of every level, so that a deep value costs a byte a level, not a stack
// frame.
void TextReader::skip() {
  std::string open;
  while (true) {
    switch (form()) {
      case Form::kNull:
        read_null();
        break;
      case Form::kBoolean:
        read_boolean();
        break;
      case Form::kNumber:
        skip_number();
        break;
      case Form::kText:
        skip_text();
        break;
      case Form::kList:
        ++at_;
        open += ']';
        // An element follows, so the loop starts over with it. An empty list goes on to
        // skip_to_next_value(), which takes the bracket.
        if (peek(kListEnds) != ']') continue;
        break;
      case Form::kObject:
        ++at_;
        open += '}';
        if (peek(kObjectEnds) != '}') {
          // Takes the key and its colon too, so that the next round stands at a value.
          skip_key();
          continue;
        }
        break;
    }
    // Behind a value, or before the end of an empty list or object.
    if (!skip_to_next_value(open)) return;
  }
}

// Closes what ends here. False when the outermost value has ended.
bool TextReader::skip_to_next_value(std::string& open) {
  // One value can end several levels: in [1,{}] the braces close first, then the list around them,
  // and `open` is empty.
  while (!open.empty()) {
    const char closing = open.back();
    const bool in_list = closing == ']';
    const char c = peek(in_list ? kListEnds : kObjectEnds);
    if (c == closing) {
      ++at_;
      open.pop_back();
      continue;
    }
    if (c != ',') fail_here(in_list ? "expected `,` or `]`" : "expected `,` or `}`");
    ++at_;
    if (peek(kValueEnds) == closing) fail_here("trailing comma");
    if (!in_list) skip_key();
    return true;
  }
  // Returns without looking further, so a bare number may be the last thing in the text.
  return false;
}

}  // namespace quorva::json
