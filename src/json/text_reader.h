// Walks through a JSON text, a value at a time, without copying it. Only the files of this folder include it.
//
// A fault of the syntax is placed at the byte that is wrong; any other behind the last byte that was read.
// ValueReader (json/value_reader.h) has the same functions, so that one engine reads from both.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "json/record.h"

namespace quorva::json {

// A number as it stood in the JSON.
struct Number {
  enum Kind : uint8_t { kNegative, kNotNegative, kReal };
  Kind kind;
  uint64_t whole = 0;               // Of kNegative, in two's complement.
  double real = 0;                  // Filled for every kind.
  std::string_view too_large = {};  // The digits of a whole number that no 64 bits hold; its kind is kReal.
};

class TextReader {
 public:
  explicit TextReader(std::string_view text) : begin_(text.data()), at_(begin_), end_(begin_ + text.size()) {}

  Form form();  // Of the value that comes next.

  void read_null();
  bool read_boolean();
  Number read_number();
  std::string_view read_text(std::string& buffer);  // Lies in `buffer` when it had escapes, else in the text.
  Value read_value();
  void skip();  // However deep it nests.

  // The members or elements of the value that comes next. Each must
  // be read or skipped before the next is asked for.
  class Object {
   public:
    explicit Object(TextReader& in) : in_(in) { in_.open(); }
    bool next(std::string_view& key, std::string& buffer);  // False when the object has ended.
    TextReader& value() {                                   // Once for each member.
      in_.expect_colon();
      return in_;
    }

   private:
    TextReader& in_;
    bool first_ = true;
  };
  class List {
   public:
    explicit List(TextReader& in) : in_(in) { in_.open(); }
    bool next();
    void end();  // Fails when more elements follow.
    TextReader& value() { return in_; }

   private:
    TextReader& in_;
    bool first_ = true;
  };

  void end();  // Fails when anything but white space follows.

  // A place to come back to.
  struct Mark {
    const char* at;
    int depth_left;
  };
  Mark mark() const { return {at_, depth_left_}; }
  void go_back(Mark mark) { at_ = mark.at, depth_left_ = mark.depth_left; }
  std::string_view since(Mark mark) const { return {mark.at, at_}; }

  [[noreturn]] void fail(std::string_view message) const { fail_at(at_, message); }

 private:
  static constexpr int kMaxDepth = 128;  // The last level is one too many.

  [[noreturn]] void fail_at(const char* place, std::string_view message) const;
  [[noreturn]] void fail_here(std::string_view message) const;  // At the byte that comes next.
  char peek(std::string_view text_at_end);                      // The next byte that is no white space.
  void open();
  void close() { ++at_, ++depth_left_; }
  void expect_word(std::string_view word);
  void expect_colon();
  const char* find_end_of_plain_text(const char* from) const;
  void read_escape(std::string& buffer);
  uint32_t read_hex();
  void skip_text();
  void skip_key();
  bool skip_to_next_value(std::string& open);
  void skip_number();

  const char* begin_;
  const char* at_;
  const char* end_;
  int depth_left_ = kMaxDepth;
};

}  // namespace quorva::json
