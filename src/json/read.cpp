// Reads any described type, from a text and from a parsed value by the same rules.
#include <bit>
#include <cstring>
#include <limits>

#include "json/record.h"
#include "json/record_table.h"
#include "json/text_reader.h"
#include "json/value_reader.h"

namespace quorva::json {
namespace {

std::string quoted_by_ticks(std::string_view text) {
  return "`" + std::string(text) + "`";
}

std::string describe(const Number& number) {
  if (!number.too_large.empty()) return "integer " + quoted_by_ticks(number.too_large);
  if (number.kind == Number::kReal)
    return "floating point " + quoted_by_ticks(to_json_string(Value(number.real)));
  if (number.kind == Number::kNotNegative) return "integer " + quoted_by_ticks(std::to_string(number.whole));
  // A negative number is kept in whole as its two's complement bits, and the cast brings the sign
  // back: all 64 bits set prints as -1.
  return "integer " + quoted_by_ticks(std::to_string(static_cast<int64_t>(number.whole)));
}

std::string integer_name(const Type& type) {
  return (type.is_signed ? "i" : "u") + std::to_string(8 * type.bytes);
}

// Shifts the 64-bit limits down to the type's width. One byte leaves 56 spare bits: unsigned, the
// largest is the 64-bit maximum shifted by 56, which is 255; signed, one more bit goes to the
// sign, which gives 127. The lowest is the 64-bit minimum shifted by 56, which is -128. A negative
// number never fits an unsigned type.
bool fits(const Number& number, const Type& type) {
  const int spare_bits = 64 - 8 * type.bytes;
  if (number.kind == Number::kNotNegative) {
    const uint64_t largest = std::numeric_limits<uint64_t>::max() >> (spare_bits + type.is_signed);
    return number.whole <= largest;
  }
  return type.is_signed &&
         static_cast<int64_t>(number.whole) >= std::numeric_limits<int64_t>::min() >> spare_bits;
}

template <class T>
void store(void* out, T value) {
  std::memcpy(out, &value, sizeof(value));
}

// Integers and enumerations of any width; two's complement makes signed ones the same bytes.
void store_whole(void* out, uint8_t bytes, uint64_t value) {
  // The casts keep the low bytes, so -2 becomes 0xFFFE in two bytes. read_integer has called fits
  // before, so its values lose nothing.
  if (bytes == 1) return store(out, static_cast<uint8_t>(value));
  if (bytes == 2) return store(out, static_cast<uint16_t>(value));
  if (bytes == 4) return store(out, static_cast<uint32_t>(value));
  store(out, value);
}

std::string unknown_name(std::string_view text, std::span<const Name> names) {
  std::string message = "unknown variant " + quoted_by_ticks(text) + ", expected ";
  if (names.size() > 2) message += "one of ";
  for (size_t i = 0; i < names.size(); ++i) {
    if (i > 0) message += names.size() == 2 ? " or " : ", ";
    message += quoted_by_ticks(names[i].text);
  }
  return message;
}

template <class In>
void read(In& in, const Type& type, void* out);

// The value that comes next is not what was expected.
template <class In>
[[noreturn]] void fail_type(In& in, std::string_view expected) {
  std::string found;
  std::string buffer;
  switch (in.form()) {
    case Form::kNull:
      in.read_null();
      found = "null";
      break;
    case Form::kBoolean:
      found = "boolean " + quoted_by_ticks(in.read_boolean() ? "true" : "false");
      break;
    case Form::kNumber:
      found = describe(in.read_number());
      break;
    case Form::kText:
      found = "string " + json_quote_text(in.read_text(buffer));
      break;
    case Form::kList:
      found = "sequence";
      break;
    case Form::kObject:
      found = "map";
      break;
  }
  in.fail("invalid type: " + found + ", expected " + std::string(expected));
}

template <class In>
void expect(In& in, Form form, std::string_view expected) {
  if (in.form() != form) fail_type(in, expected);
}

template <class In>
void read_integer(In& in, const Type& type, void* out) {
  if (in.form() != Form::kNumber) fail_type(in, integer_name(type));
  const Number number = in.read_number();
  // For a u8, 1.5 is of the wrong type, while 300 is of the right type with a wrong value. A
  // number kept in too_large belongs to the second case, so it is let through here.
  if (number.kind == Number::kReal && number.too_large.empty()) {
    in.fail("invalid type: " + describe(number) + ", expected " + integer_name(type));
  }
  // The test for kReal must come first: fits takes whatever is not kNotNegative for a negative
  // whole number.
  if (number.kind == Number::kReal || !fits(number, type)) {
    in.fail("invalid value: " + describe(number) + ", expected " + integer_name(type));
  }
  store_whole(out, type.bytes, number.whole);
}

template <class In>
void read_float(In& in, const Type& type, void* out) {
  const bool is_single = type.bytes == sizeof(float);
  expect(in, Form::kNumber, is_single ? "f32" : "f64");
  const double value = in.read_number().real;
  if (is_single) {
    store(out, static_cast<float>(value));
  } else {
    store(out, value);
  }
}

template <class In>
void read_text(In& in, const Type& type, void* out) {
  expect(in, Form::kText, "a string");
  std::string buffer;
  const std::string_view text = in.read_text(buffer);
  if (type.add) {
    type.add(out, text);  // A path.
  } else {
    // A type without add has a std::string at offset 0. Sentence is such a type, so only its text
    // is set, and its code and facts stay as they are.
    static_cast<std::string*>(out)->assign(text);
  }
}

// An enumeration's name, also as the only key of an object: "ai" or {"ai": null}.
template <class In>
void read_enum(In& in, const Type& type, void* out) {
  std::string buffer;
  std::string_view text;
  // Captures text by reference, so it must run after text is filled and before object.next fills
  // it anew.
  const auto store_named = [&] {
    const Name* name = type.find(text);
    if (!name) in.fail(unknown_name(text, type.names));
    store_whole(out, type.bytes, static_cast<uint64_t>(name->value));
  };
  if (in.form() == Form::kText) {
    text = in.read_text(buffer);
    store_named();
    return;
  }
  expect(in, Form::kObject, "string or map");
  constexpr std::string_view kNotSingle = "invalid value: map, expected map with a single key";
  typename In::Object object(in);
  if (!object.next(text, buffer)) in.fail(kNotSingle);
  store_named();
  In& value = object.value();
  expect(value, Form::kNull, "null");
  value.read_null();
  if (object.next(text, buffer)) in.fail(kNotSingle);
}

template <class In>
void read_list(In& in, const Type& type, void* out, bool drop_bad) {
  expect(in, Form::kList, "a sequence");
  type.clear(out);
  typename In::List list(in);
  while (list.next()) {
    In& value = list.value();
    if (!drop_bad) {
      read(value, *type.element, type.add(out, {}));
      continue;
    }
    const auto start = value.mark();
    try {
      read(value, *type.element, type.add(out, {}));
    } catch (const ReadError&) {
      // The element was added before its read failed, so it is the last one and is dropped. The
      // failed read may have stopped anywhere inside it, so the input returns to its start and
      // skips it whole: [1, "x", 3] read as integers leaves 1 and 3. What skip throws is not
      // caught here.
      type.drop_last(out);
      value.go_back(start);
      value.skip();
    }
  }
}

template <class In>
void read_pair(In& in, const Type& type, void* out) {
  constexpr std::string_view kExpected = "an array of 2 elements";
  expect(in, Form::kList, kExpected);
  typename In::List list(in);
  // place is also the number of elements found so far: [7] passes next(0) and fails at next(1)
  // with "invalid length 1".
  const auto next = [&](int place) {
    if (!list.next())
      in.fail("invalid length " + std::to_string(place) + ", expected " + std::string(kExpected));
  };
  next(0);
  read(list.value(), *type.element, out);
  next(1);
  read(list.value(), *type.second, static_cast<char*>(out) + type.second_offset);
  list.end();
}

template <class In>
void read_map(In& in, const Type& type, void* out) {
  expect(in, Form::kObject, "a map");
  type.clear(out);
  typename In::Object object(in);
  std::string buffer;
  std::string_view key;
  while (object.next(key, buffer)) {
    void* place = type.add(out, key);
    read(object.value(), *type.element, place);
  }
}

// A value as a field's own reader sees it.
template <class In>
class FieldSource final : public Source {
 public:
  explicit FieldSource(In& in) : in_(in), start_(in.mark()) {}
  Form form() override {
    rewind();
    return in_.form();
  }
  void fail(std::string_view message) override { in_.fail(message); }
  // To be called once the reader has returned. It leaves the input behind the value: a completed
  // read has done that already, otherwise the value is skipped from its start. Calling form after
  // a read clears was_read_, so the skip then runs too.
  void finish() {
    if (was_read_) return;
    rewind();
    in_.skip();
  }

 private:
  void read(const Type& type, void* out) override {
    rewind();
    // Qualified because a plain read would name this class's own member. If it throws, was_read_
    // stays false, so a reader that catches the error still has the value skipped.
    json::read(in_, type, out);
    was_read_ = true;
  }
  void rewind() {
    in_.go_back(start_);
    was_read_ = false;
  }

  In& in_;
  typename In::Mark start_;
  bool was_read_ = false;
};

template <class In>
void read_field(In& in, const RecordTable::Line& line, void* record) {
  void* out = static_cast<char*>(record) + line.offset;
  // Null is dealt with first, so under null_as_empty the field's own reader never sees it. A field
  // with its own reader does not use drop_bad.
  if (line.null_as_empty && in.form() == Form::kNull) {
    in.read_null();
    line.type->clear(out);
  } else if (line.reader) {
    FieldSource<In> source(in);
    line.reader(source, out);
    source.finish();
  } else if (line.drop_bad) {
    read_list(in, *line.type, out, true);
  } else {
    // What a nested record's text leaves out has that record's defaults, not those of the member around it.
    if (line.type->kind == Kind::kRecord || line.type->kind == Kind::kPair) line.type->clear(out);
    read(in, *line.type, out);
  }
}

template <class In>
void read_members(In& in, const RecordTable& table, void* out) {
  typename In::Object object(in);
  uint64_t seen = 0;
  // The line after the one found last, so that find can hit at its first look when the text keeps
  // the table's order.
  size_t likely = 0;
  std::string buffer;
  std::string_view key;
  while (object.next(key, buffer)) {
    const size_t i = table.find(key, likely);
    if (i == RecordTable::kNone) {
      object.value().skip();
      continue;
    }
    const RecordTable::Line& line = table.lines[i];
    // A second name leads to the same line as the key, so giving both is a duplicate too, reported
    // under the key.
    if (seen >> i & 1) in.fail("duplicate field " + quoted_by_ticks(line.key));
    seen |= uint64_t{1} << i;
    likely = i + 1;
    read_field(object.value(), line, out);
  }
  const uint64_t missing = table.required & ~seen;
  if (missing) in.fail("missing field " + quoted_by_ticks(table.lines[std::countr_zero(missing)].key));
}

template <class In>
void read_elements(In& in, const RecordTable& table, void* out) {
  typename In::List list(in);
  size_t place = 0;
  bool has_more = true;
  for (const RecordTable::Line& line : table.lines) {
    if (!line.is_read) continue;
    has_more = has_more && list.next();
    if (has_more) {
      read_field(list.value(), line, out);
    } else if (!line.defaulted) {
      // Being optional is not enough here, unlike in an object; the field must be defaulted. With
      // three lines to read of which only the last is defaulted, [1, 2] has enough elements and
      // [1] fails with "invalid length 1".
      in.fail("invalid length " + std::to_string(place) + ", expected struct " + std::string(table.name) +
              " with " + std::to_string(table.read_count) +
              (table.read_count == 1 ? " element" : " elements"));
    }
    ++place;
  }
  if (has_more) list.end();
}

// Does not clear out: a field that the text leaves out keeps what is there, so out should hold the
// defaults beforehand.
template <class In>
void read_record(In& in, const Record& record, void* out) {
  const RecordTable& table = RecordTable::of(record);
  const Form form = in.form();
  if (form == Form::kObject) {
    read_members(in, table, out);
  } else if (form == Form::kList) {
    read_elements(in, table, out);
  } else {
    fail_type(in, "struct " + std::string(table.name));
  }
}

// The tag may stand anywhere in the object, so the object is walked twice.
template <class In>
void read_one_of(In& in, const Type& type, void* out) {
  expect(in, Form::kObject, "a map");
  const auto start = in.mark();
  typename In::Object object(in);
  std::string buffer;
  std::string_view key;
  while (true) {
    if (!object.next(key, buffer)) in.fail("missing field " + quoted_by_ticks(type.tag));
    if (key == type.tag) break;
    object.value().skip();
  }
  In& value = object.value();
  expect(value, Form::kText, "a string");
  const std::string_view text = value.read_text(buffer);
  const Name* name = type.find(text);
  if (!name) in.fail(unknown_name(text, type.names));
  in.go_back(start);
  // The name's value is the index into choices. add gets the tag's text and returns the place for
  // that record. read_record meets the tag again and skips it unless the record reads a field from
  // that key.
  read_record(in, *type.choices[name->value]->record, type.add(out, text));
}

template <class In>
void read(In& in, const Type& type, void* out) {
  switch (type.kind) {
    case Kind::kBoolean:
      expect(in, Form::kBoolean, "a boolean");
      store(out, in.read_boolean());
      return;
    case Kind::kInteger:
      return read_integer(in, type, out);
    case Kind::kFloat:
      return read_float(in, type, out);
    case Kind::kText:
      return read_text(in, type, out);
    case Kind::kAny:
      // A type with from_value converts the parsed value itself, as phrase fields do; without it,
      // out must point to a Value.
      if (type.from_value) return type.from_value(out, in.read_value());
      *static_cast<Value*>(out) = in.read_value();
      return;
    case Kind::kEnum:
      return read_enum(in, type, out);
    case Kind::kRecord:
      return read_record(in, *type.record, out);
    case Kind::kOneOf:
      return read_one_of(in, type, out);
    case Kind::kOptional:
      if (in.form() != Form::kNull) return read(in, *type.element, type.add(out, {}));
      in.read_null();
      type.clear(out);
      return;
    case Kind::kList:
      return read_list(in, type, out, false);
    case Kind::kPair:
      return read_pair(in, type, out);
    case Kind::kMap:
      return read_map(in, type, out);
  }
}

}  // namespace

// Fills out in place, so after a ReadError it may hold what was read before the failure.
void read_text(const Type& type, void* out, std::string_view text) {
  TextReader in(text);
  read(in, type, out);
  in.end();
}

void read_value(const Type& type, void* out, const Value& value) {
  ValueReader in(value);
  read(in, type, out);
}

}  // namespace quorva::json
