// Walks through a parsed value with the functions of TextReader. Its faults have no place.
// Only the files of this folder include it.
#pragma once

#include <string>
#include <string_view>

#include "json/text_reader.h"
#include "json/value.h"

namespace quorva::json {

// Nothing but a pointer, so the value has to outlive the reader and all that it hands out. The
// typed reads dereference what `get` returns: ask `form()` first, since a wrong shape would be a
// null pointer.
class ValueReader {
 public:
  explicit ValueReader(const Value& value) : value_(&value) {}

  Form form() const;

  void read_null() {}
  bool read_boolean() const { return *value_->get<bool>(); }
  Number read_number() const;
  // The view leads into the value. The buffer in the parameter stays untouched.
  std::string_view read_text(std::string&) const { return *value_->get<std::string>(); }
  Value read_value() const { return *value_; }
  void skip() {}

  class Object;
  class List;

  using Mark = ValueReader;
  // Reading uses nothing up, so a copy of the pointer is a full bookmark.
  Mark mark() const { return *this; }
  void go_back(Mark mark) { *this = mark; }

  [[noreturn]] void fail(std::string_view message) const { throw ReadError(std::string(message)); }

 private:
  const Value* value_;
};

class ValueReader::Object {
 public:
  // `value_` has to start with something, so it stands for the object itself until `next` has
  // returned true.
  explicit Object(ValueReader& in)
      : members_(*in.value_->get<Value::Object>()), next_(members_.begin()), value_(in) {}
  bool next(std::string_view& key, std::string&) {
    if (next_ == members_.end()) return false;
    key = next_->first;
    value_ = ValueReader(next_++->second);
    return true;
  }
  ValueReader& value() { return value_; }

 private:
  const Value::Object& members_;
  Value::Object::const_iterator next_;
  ValueReader value_;
};

class ValueReader::List {
 public:
  explicit List(ValueReader& in) : elements_(*in.value_->get<Value::Array>()), value_(in) {}
  bool next() {
    if (next_ == elements_.size()) return false;
    value_ = ValueReader(elements_[next_++]);
    return true;
  }
  // For callers that take a fixed number of elements: after two calls of `next` on a list of
  // three, this throws with "invalid length 3".
  void end() const {
    if (next_ == elements_.size()) return;
    value_.fail("invalid length " + std::to_string(elements_.size()) + ", expected fewer elements in array");
  }
  ValueReader& value() { return value_; }

 private:
  const Value::Array& elements_;
  size_t next_ = 0;
  ValueReader value_;
};

}  // namespace quorva::json
