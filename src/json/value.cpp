/*
 * Looks into values and carries them to text and back. The lookups build on each other: `text_at`
 * and `count_at` go through `at`, which takes one step after another and leaves objects to `find`.
 * A wrong shape gives nothing instead of an error, and the pointers lead into the value itself, so
 * they last no longer than it does.
 */
#include "json/value.h"

#include <charconv>
#include <cmath>

#include "json/text_reader.h"
#include "json/text_writer.h"

namespace quorva::json {

Value::Value(double value) {
  if (std::isfinite(value)) data_ = value;
}

std::optional<double> Value::number() const {
  if (auto* whole = get<int64_t>()) return static_cast<double>(*whole);
  if (auto* whole = get<uint64_t>()) return static_cast<double>(*whole);
  if (auto* real = get<double>()) return *real;
  return std::nullopt;
}

const Value* Value::find(std::string_view key) const {
  auto* members = get<Object>();
  if (!members) return nullptr;
  auto member = members->find(key);
  return member == members->end() ? nullptr : &member->second;
}

const Value* Value::at(std::string_view path) const {
  const Value* here = this;
  while (here && !path.empty()) {
    // The slash is dropped unchecked. "/choices/0/text" gives the step "choices" and leaves
    // "/0/text" for the next round; an empty path is the value itself.
    path.remove_prefix(1);
    const std::string_view step = path.substr(0, path.find('/'));
    path.remove_prefix(step.size());
    if (auto* list = here->get<Array>()) {
      // Starts out of range, because `from_chars` leaves it alone when the step begins with no
      // digit or the number is too large. Both then end as nullptr.
      size_t place = list->size();
      std::from_chars(step.data(), step.data() + step.size(), place);
      here = place < list->size() ? &(*list)[place] : nullptr;
    } else {
      here = here->find(step);
    }
  }
  return here;
}

const std::string* Value::text_at(std::string_view path) const {
  const Value* found = at(path);
  return found ? found->get<std::string>() : nullptr;
}

std::optional<uint64_t> Value::count_at(std::string_view path) const {
  const Value* found = at(path);
  if (!found) return std::nullopt;
  if (auto* large = found->get<uint64_t>()) return *large;
  auto* whole = found->get<int64_t>();
  // Without the check of the sign, -1 would come out as 18446744073709551615.
  return whole && *whole >= 0 ? std::optional<uint64_t>(*whole) : std::nullopt;
}

Value parse(std::string_view text) {
  TextReader in(text);
  Value value = in.read_value();
  in.end();
  return value;
}

std::optional<Value> parse_if_json(std::string_view text) {
  try {
    return parse(text);
  } catch (const ReadError&) {
    return std::nullopt;
  }
}

std::string to_json_string(const Value& value) {
  TextWriter out(false);
  out.write(value);
  return out.take();
}

std::string to_json_string_indented(const Value& value) {
  TextWriter out(true);
  out.write(value);
  return out.take();
}

std::string json_quote_text(std::string_view text) {
  TextWriter out(false);
  out.write(text);
  return out.take();
}

}  // namespace quorva::json
