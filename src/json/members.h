// The members of one object text, for whoever wants some of them, each as a type of its own:
//
//   json::Members arguments(text);
//   auto folder = arguments.read<std::string>("folder");
//   if (arguments.has_value("depth")) depth = arguments.read<uint32_t>("depth");
//
// Only their places are kept, so the text must live as long.
#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

#include "json/type.h"

namespace quorva::json {

class Record;

bool reads(const Record& record, std::string_view key);  // Unknown keys are skipped without a word.

class Members {
 public:
  // Any JSON but an object has no members. Throws ReadError for what is no JSON.
  explicit Members(std::string_view text);
  template <std::same_as<std::string> Passing>
  explicit Members(Passing&& text) = delete;

  bool has(std::string_view key) const { return !text_of(key).empty(); }
  bool has_value(std::string_view key) const;  // Neither absent nor null.
  // The value's text, or nothing when the key is absent.
  std::string_view text_of(std::string_view key) const;

  // Throws ReadError without line and column: they would count from the start of the member.
  template <class T>
  T read(std::string_view key) const {
    T out{};
    read(key, type_of<T>, &out);
    return out;
  }

  // Reads the member that has the key of the record's field number `place` into that field of `out`.
  void read_field(const Record& record, size_t place, void* out) const;

 private:
  void read(std::string_view key, const Type& type, void* out) const;

  struct Member {
    std::string key;
    std::string_view text;
  };
  std::vector<Member> members_;
};

}  // namespace quorva::json
