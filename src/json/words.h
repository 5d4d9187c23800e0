// A text that is one of a few words, for the pages' types. Where the core itself decides by the word, use an
// enumeration (json/type.h). This is for texts out of tables that other versions write as well: the core
// hands on whatever stands there.
//
//   inline constexpr auto kRunStatus = json::words("in_progress", "completed", "undone");
//
//   json::word_field<kRunStatus>("status", &HistoryEntry::status)   // "in_progress" | "completed" | "undone"
#pragma once

#include "json/record.h"

namespace quorva::json {

template <class... Texts>
constexpr std::array<Name, sizeof...(Texts)> words(const Texts&... texts) {
  int64_t value = 0;
  return {Name{value++, texts}...};
}

template <const auto& Words, class Text>
struct TypeOfWords {
  static_assert(std::same_as<Text, std::string>, "Only texts can be words.");
  static constexpr Type type = [] {
    Type text = type_of<Text>;
    text.names = Words;
    return text;
  }();
};
template <const auto& Words, class Text>
struct TypeOfWords<Words, std::optional<Text>> {
  static constexpr Type type = [] {
    Type optional = type_of<std::optional<Text>>;
    optional.element = &TypeOfWords<Words, Text>::type;
    return optional;
  }();
};

template <const auto& Words, class Struct, class Member>
Field word_field(const char* key, Member Struct::*member) {
  return field_as(TypeOfWords<Words, Member>::type, key, member);
}

}  // namespace quorva::json
