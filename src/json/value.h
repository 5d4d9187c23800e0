// A JSON value of any shape. Objects hold each key once, in the order of their bytes.
#pragma once

#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/error.h"

namespace quorva::json {

// What was read is no JSON, or not what was expected. From text it ends with line and column.
class ReadError : public ProgramError {
 public:
  using ProgramError::ProgramError;
};

class Value {
 public:
  using Array = std::vector<Value>;
  using Object = std::map<std::string, Value, std::less<>>;

  Value() = default;  // null
  Value(std::nullptr_t) {}
  template <std::integral Integral>
  Value(Integral value) {
    if constexpr (std::same_as<Integral, bool>) {
      data_ = value;
    } else if (std::in_range<int64_t>(value)) {
      data_ = static_cast<int64_t>(value);
    } else {
      data_ = static_cast<uint64_t>(value);
    }
  }
  Value(double value);  // JSON has no infinity: what is not finite becomes null.
  Value(std::string value) : data_(std::move(value)) {}
  Value(std::string_view value) : data_(std::string(value)) {}
  Value(const char* value) : data_(std::string(value)) {}
  Value(Array value) : data_(std::move(value)) {}
  Value(Object value) : data_(std::move(value)) {}

  bool is_null() const { return std::holds_alternative<std::nullptr_t>(data_); }
  // The part of that type, or nullptr: `if (auto* text = value.get<std::string>())`.
  // A whole number is an int64_t, or a uint64_t when it is too large for that; 2.0 is a double.
  template <class T>
  const T* get() const {
    return std::get_if<T>(&data_);
  }
  template <class T>
  T* get() {
    return std::get_if<T>(&data_);
  }
  std::optional<double> number() const;           // Any number, whole or not.
  const Value* find(std::string_view key) const;  // nullptr when this is no object or has no such key.
  // What lies deeper: at("/choices/0/text"). nullptr when there is no such place.
  const Value* at(std::string_view path) const;
  const std::string* text_at(std::string_view path) const;        // nullptr when no text is there.
  std::optional<uint64_t> count_at(std::string_view path) const;  // Nothing but whole numbers from 0 up.

  bool operator==(const Value&) const = default;

 private:
  std::variant<std::nullptr_t, bool, int64_t, uint64_t, double, std::string, Array, Object> data_;
};

// Throws ReadError. Bytes in a text are kept as they are, also when they are no UTF-8.
Value parse(std::string_view text);
std::optional<Value> parse_if_json(std::string_view text);  // For lines that may be anything.

// Writing never fails: bytes that are no UTF-8 become U+FFFD.
std::string to_json_string(const Value& value);
std::string to_json_string_indented(const Value& value);
std::string json_quote_text(std::string_view text);

}  // namespace quorva::json
