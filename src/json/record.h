// Records: plain structs that are read from JSON and written to it by one table.
//
//   struct OsInfo {
//     std::string name;
//     std::string version;
//     uint32_t cores = 1;
//     std::optional<std::string> arch;
//     static const json::Record record;
//   };
//
//   const json::Record OsInfo::record{
//       "OsInfo",
//       json::field("name", &OsInfo::name),
//       json::field("version", &OsInfo::version).also("osVersion"),
//       json::field("cores", &OsInfo::cores).defaulted(),
//       json::field("arch", &OsInfo::arch).omit_empty(),
//   };
//
// A field of type std::optional may be absent or null; any other must be there unless it is `defaulted`.
// Unknown keys are skipped. A record is also read from an array of its fields' values in the table's order;
// at its end only `defaulted` fields may be absent.
// json/type.h tells which types a field may have, and how enumerations and variants get their names.
#pragma once

#include <atomic>
#include <bit>
#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "json/type.h"
#include "json/value.h"

namespace quorva::json {

class Source;
struct RecordTable;  // What the engine makes of the lines when the record is first used.

// Text or an already parsed value in, the record (or list, map, optional, plain type) out. Throws ReadError.
template <class T>
T from_json(std::string_view text);
template <class T, std::same_as<Value> V>
T from_json(const V& value);

// Writing never fails: bytes that are not UTF-8 become U+FFFD, numbers that are not finite become null.
template <class T>
std::string to_json_string(const T& value);  // Compact, keys in the table's order.
template <class T>
std::string to_json_string_indented(const T& value);
template <class T>
Value to_json_value(const T& value);

// One line of a record's table.
class Field {
 public:
  Field& also(const char* key);  // Is read from this key, too.
  Field& defaulted();            // May be absent; then the member keeps its initial value.
  Field& null_as_empty();        // Takes null as the empty value of its type.
  Field& drop_bad();             // Of a list: leaves out elements that can't be read.
  // Is not written when none, empty, false or 0. An optional "" is not empty. Only a field that is
  // `defaulted` or optional can be read again from what was written without it.
  Field& omit_empty();
  Field& never_written();  // Such as a password that pages send.
  Field& never_read();     // And no part of the array form.
  // Is read by `void read_it(json::Source& in, Member& out)`: field(...).read_by<read_it>()
  template <auto Read>
  Field& read_by();

  // What it is.
  std::string_view key() const { return key_; }
  const Type& type() const { return *type_; }
  bool is_read() const { return !never_read_; }
  bool is_written() const { return !never_written_; }
  bool may_be_absent() const { return defaulted_ || type_->kind == Kind::kOptional; }  // When it is read.
  bool may_be_null() const { return null_as_empty_ || type_->kind == Kind::kOptional; }
  bool may_be_omitted() const { return omit_empty_; }         // When it is written.
  bool has_own_reader() const { return reader_ != nullptr; }  // Then `type` tells only what is written.

 private:
  friend class Record;
  friend struct RecordTable;
  template <class Struct, class Member>
  friend Field field_as(const Type& type, const char* key, Member Struct::*member);
  template <class Struct, class Member>
  friend const Field flat(Member Struct::*member);

  Field(const char* key, const Record& owner, size_t offset, const Type& type);
  Field& read_by(const Type& type, void (*reader)(Source& in, void* out));

  const char* key_;  // nullptr when the member's own fields lie in its place.
  const char* also_[4] = {};
  const Record* owner_;
  const Type* type_;
  size_t offset_;
  void (*reader_)(Source& in, void* out) = nullptr;
  bool defaulted_ = false;
  bool null_as_empty_ = false;
  bool drop_bad_ = false;
  bool omit_empty_ = false;
  bool never_written_ = false;
  bool never_read_ = false;
};

// The member seen as another type than its own.
template <class Struct, class Member>
Field field_as(const Type& type, const char* key, Member Struct::*member) {
  // A pointer to a member is the member's distance from the start of the struct (Itanium C++ ABI).
  return Field(key, Struct::record, std::bit_cast<ptrdiff_t>(member), type);
}
template <class Struct, class Member>
Field field(const char* key, Member Struct::*member) {
  return field_as(type_of<Member>, key, member);
}

// The member is a record whose fields stand among those of this one: json::flat(&ScanEvent::progress)
// Const, because how they are read and written is told in their own record alone.
template <class Struct, class Member>
const Field flat(Member Struct::*member) {
  static_assert(HasRecord<Member>, "Only a record can lie flat in another.");
  return Field(nullptr, Struct::record, std::bit_cast<ptrdiff_t>(member), type_of<Member>);
}

class Record {
 public:
  template <std::same_as<Field>... Fields>
  explicit Record(const char* name, const Fields&... fields)
      : Record(name, *new const std::vector<Field>{fields...}) {}
  Record(const Record&) = delete;
  Record& operator=(const Record&) = delete;

  std::string_view name() const { return name_; }
  std::span<const Field> fields() const;  // In order, those of flat members in their place.

 private:
  friend struct RecordTable;
  Record(const char* name, const std::vector<Field>& declared);

  const char* name_;
  // Never freed, like the table: threads may still write when the program ends.
  const std::vector<Field>& declared_;
  mutable std::atomic<const RecordTable*> table_ = nullptr;
};

enum class Form : uint8_t { kNull, kBoolean, kNumber, kText, kList, kObject };

// Where a field's own reader finds its value: in a text or in a parsed value, it need not know which.
//
//   void read_names(json::Source& in, std::vector<std::string>& out) {
//     if (in.form() == json::Form::kText) {
//       out = {in.read<std::string>()};  // a single one, without its list
//     } else {
//       in.read(out);
//     }
//   }
//
// It may read its value more than once, to try one type after another. What it does not read is skipped.
class Source {
 public:
  virtual Form form() = 0;
  template <class T>
  void read(T& out) {
    read(type_of<T>, &out);
  }
  template <class T>
  T read() {
    T out{};
    read(type_of<T>, &out);
    return out;
  }
  [[noreturn]] virtual void fail(std::string_view message) = 0;

 protected:
  ~Source() = default;
  virtual void read(const Type& type, void* out) = 0;
};

// --- From here on: the thin typed doors to the engine. ---

void read_text(const Type& type, void* out, std::string_view text);
void read_value(const Type& type, void* out, const Value& value);
std::string write_text(const Type& type, const void* value, bool indented);
Value write_value(const Type& type, const void* value);

template <class T>
T from_json(std::string_view text) {
  T out{};
  read_text(type_of<T>, &out, text);
  return out;
}
template <class T, std::same_as<Value> V>
T from_json(const V& value) {
  T out{};
  read_value(type_of<T>, &out, value);
  return out;
}
template <class T>
std::string to_json_string(const T& value) {
  return write_text(type_of<T>, &value, false);
}
template <class T>
std::string to_json_string_indented(const T& value) {
  return write_text(type_of<T>, &value, true);
}
template <class T>
Value to_json_value(const T& value) {
  return write_value(type_of<T>, &value);
}

template <class Member>
constexpr const Type& type_of_target(void (*)(Source&, Member&)) {
  return type_of<Member>;
}
template <class Member>
Member& as_target(void (*)(Source&, Member&), void* out) {
  return *static_cast<Member*>(out);
}
template <auto Read>
Field& Field::read_by() {
  return read_by(type_of_target(+Read), [](Source& in, void* out) { Read(in, as_target(+Read, out)); });
}

}  // namespace quorva::json
