// Writes any described type, as text or into a value.
#include <cstring>

#include "json/record.h"
#include "json/record_table.h"
#include "json/text_writer.h"

namespace quorva::json {
namespace {

// Members are known here only by address and description. Copying the bytes reads them without a
// cast to a type they may not have; `T` must be as wide as the member.
template <class T>
T load(const void* value) {
  T loaded;
  std::memcpy(&loaded, value, sizeof(loaded));
  return loaded;
}

// The width decides how the sign is carried on: the single byte 0xFF becomes -1 here and 255 in
// `load_unsigned`. A width other than 1, 2 or 4 is read as eight bytes.
int64_t load_signed(const Type& type, const void* value) {
  if (type.bytes == 1) return load<int8_t>(value);
  if (type.bytes == 2) return load<int16_t>(value);
  if (type.bytes == 4) return load<int32_t>(value);
  return load<int64_t>(value);
}

uint64_t load_unsigned(const Type& type, const void* value) {
  if (type.bytes == 1) return load<uint8_t>(value);
  if (type.bytes == 2) return load<uint16_t>(value);
  if (type.bytes == 4) return load<uint32_t>(value);
  return load<uint64_t>(value);
}

// Calls `visit(key, element)` for all that the container holds.
template <class Visitor>
void each(const Type& type, const void* value, Visitor visit) {
  // The callback captures nothing; the visitor travels beside it as an untyped pointer and is cast
  // back inside. It points to this call's parameter, so it must not be kept after `each` returns.
  type.each(value, &visit, [](void* context, std::string_view key, const void* element) {
    (*static_cast<Visitor*>(context))(key, element);
  });
}

// Without an `each` function the member is a `std::string`. Otherwise the text arrives as the key
// of a visit, and as it is used after that visit, it has to point to something that lives on.
std::string_view text_of(const Type& type, const void* value) {
  if (!type.each) return *static_cast<const std::string*>(value);
  std::string_view text;
  each(type, value, [&](std::string_view path, const void*) { text = path; });
  return text;
}

// The name of an enumeration's value. One that has no name is written as null.
const std::string_view* name_of(const Type& type, const void* value) {
  // Widened by the type's own sign, so that a one-byte -1 is compared as -1 with the names' values
  // and not as 255.
  const int64_t number =
      type.is_signed ? load_signed(type, value) : static_cast<int64_t>(load_unsigned(type, value));
  for (const Name& name : type.names) {
    if (name.value == number) return &name.text;
  }
  return nullptr;
}

// What an optional holds, or nullptr.
const void* held_by(const Type& type, const void* optional) {
  // Stays null when the optional is empty, as there is no visit then. The pointer leads to the
  // held element, not to a copy.
  const void* held = nullptr;
  each(type, optional, [&](std::string_view, const void* element) { held = element; });
  return held;
}

// Decides what `omit_empty` leaves out: false, zero, an empty text, null, and containers that hold
// nothing.
bool is_empty(const Type& type, const void* value) {
  switch (type.kind) {
    case Kind::kBoolean:
    case Kind::kInteger:
      return load_unsigned(type, value) == 0;
    case Kind::kFloat:
      // Compared as numbers, not as bits, so that -0.0 counts as empty too.
      return type.bytes == sizeof(float) ? load<float>(value) == 0 : load<double>(value) == 0;
    case Kind::kText:
      return text_of(type, value).empty();
    case Kind::kAny:
      return type.to_value ? type.to_value(value).is_null() : static_cast<const Value*>(value)->is_null();
    case Kind::kOptional:
    case Kind::kList:
    case Kind::kMap: {
      bool empty = true;
      each(type, value, [&](std::string_view, const void*) { empty = false; });
      return empty;
    }
    default:
      // Enumerations, records, pairs and one-of types are never empty, so `omit_empty` has no
      // effect on them, even when all their members are empty.
      return false;
  }
}

// Calls `take(line, member)` for every field of the record that is written now.
template <class Take>
void each_written(const RecordTable& table, const void* record, Take take) {
  // Text and values both take their fields from this loop, so a rule about leaving fields out
  // belongs here and holds for both.
  for (const RecordTable::Line& line : table.lines) {
    const void* member = static_cast<const char*>(record) + line.offset;
    if (line.is_written && !(line.omit_empty && is_empty(*line.type, member))) take(line, member);
  }
}

// Declared ahead because `write` and `write_members` call each other for nested records.
void write(TextWriter& out, const Type& type, const void* value);

// Leaves the braces to the caller. That lets a one-of type put its tag into the same object, in
// front of the members.
void write_members(TextWriter& out, const Record& record, const void* value) {
  each_written(RecordTable::of(record), value, [&](const RecordTable::Line& line, const void* member) {
    out.next();
    out.quoted_key(line.quoted_key);
    write(out, *line.type, member);
  });
}

void write(TextWriter& out, const Type& type, const void* value) {
  switch (type.kind) {
    case Kind::kBoolean:
      return out.write(load<bool>(value));
    case Kind::kInteger:
      return type.is_signed ? out.write(load_signed(type, value)) : out.write(load_unsigned(type, value));
    case Kind::kFloat:
      // A float is handed on in its own width. Widened first, 0.7 would be written as
      // 0.699999988079071.
      return type.bytes == sizeof(float) ? out.write(load<float>(value)) : out.write(load<double>(value));
    case Kind::kText:
      return out.write(text_of(type, value));
    case Kind::kAny:
      return type.to_value ? out.write(type.to_value(value)) : out.write(*static_cast<const Value*>(value));
    case Kind::kEnum: {
      const std::string_view* name = name_of(type, value);
      return name ? out.write(*name) : out.write_null();
    }
    case Kind::kRecord:
      out.open('{');
      write_members(out, *type.record, value);
      return out.close('}');
    case Kind::kOneOf:
      out.open('{');
      each(type, value, [&](std::string_view name, const void* held) {
        out.next();
        out.key(type.tag);
        out.write(name);
        // The value behind a name is the index into `choices`: a name with the value 2 takes
        // `choices[2]`. Names and choices must therefore be kept in step, and each name that is
        // visited must be among the names, as the result of `find` is not checked.
        write_members(out, *type.choices[type.find(name)->value]->record, held);
      });
      return out.close('}');
    case Kind::kOptional: {
      const void* held = held_by(type, value);
      return held ? write(out, *type.element, held) : out.write_null();
    }
    case Kind::kList:
      out.open('[');
      each(type, value, [&](std::string_view, const void* element) {
        out.next();
        write(out, *type.element, element);
      });
      return out.close(']');
    case Kind::kPair:
      out.open('[');
      out.next();
      write(out, *type.element, value);
      out.next();
      // The first half lies at the address of the pair itself, the second at an offset that the
      // description knows.
      write(out, *type.second, static_cast<const char*>(value) + type.second_offset);
      return out.close(']');
    case Kind::kMap:
      out.open('{');
      each(type, value, [&](std::string_view key, const void* element) {
        out.next();
        out.key(key);
        write(out, *type.element, element);
      });
      return out.close('}');
  }
}

Value to_value(const Type& type, const void* value);

// The counterpart of `write_members`. The order of the fields is lost here, since an object sorts
// its keys, and of two fields with the same key the later one stays.
Value::Object to_object(const Record& record, const void* value) {
  Value::Object members;
  each_written(RecordTable::of(record), value, [&](const RecordTable::Line& line, const void* member) {
    members.insert_or_assign(std::string(line.key), to_value(*line.type, member));
  });
  return members;
}

Value to_value(const Type& type, const void* value) {
  switch (type.kind) {
    case Kind::kBoolean:
      return load<bool>(value);
    case Kind::kInteger:
      return type.is_signed ? Value(load_signed(type, value)) : Value(load_unsigned(type, value));
    case Kind::kFloat:
      // A value knows only 64 bits: 0.7 in 32 bits is 0.699999988079071 from here on.
      return type.bytes == sizeof(float) ? load<float>(value) : load<double>(value);
    case Kind::kText:
      return text_of(type, value);
    case Kind::kAny:
      return type.to_value ? type.to_value(value) : *static_cast<const Value*>(value);
    case Kind::kEnum: {
      const std::string_view* name = name_of(type, value);
      return name ? Value(*name) : Value();
    }
    case Kind::kRecord:
      return to_object(*type.record, value);
    case Kind::kOneOf: {
      Value::Object members;
      each(type, value, [&](std::string_view name, const void* held) {
        members = to_object(*type.choices[type.find(name)->value]->record, held);
        // Set after the members, because the line before replaces the whole object. A member with
        // the same key as the tag gives way to it.
        members.insert_or_assign(std::string(type.tag), name);
      });
      return members;
    }
    case Kind::kOptional: {
      const void* held = held_by(type, value);
      // An empty optional and one that holds a null value both end as null.
      return held ? to_value(*type.element, held) : Value();
    }
    case Kind::kList: {
      Value::Array elements;
      each(type, value, [&](std::string_view, const void* element) {
        elements.push_back(to_value(*type.element, element));
      });
      return elements;
    }
    case Kind::kPair:
      return Value::Array{to_value(*type.element, value),
                          to_value(*type.second, static_cast<const char*>(value) + type.second_offset)};
    case Kind::kMap: {
      Value::Object members;
      each(type, value, [&](std::string_view key, const void* element) {
        members.insert_or_assign(std::string(key), to_value(*type.element, element));
      });
      return members;
    }
  }
  // Each case above returns, so only a kind without a case gets here and becomes null.
  return nullptr;
}

}  // namespace

// `value` must point to an object of exactly the type described: it is untyped from here on, and
// nothing below can notice a mismatch.
std::string write_text(const Type& type, const void* value, bool indented) {
  TextWriter out(indented);
  write(out, type, value);
  return out.take();
}

Value write_value(const Type& type, const void* value) {
  return to_value(type, value);
}

}  // namespace quorva::json
