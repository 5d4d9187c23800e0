// Sentences for people in records. The text keeps its field, and the phrase stands beside it, with the facts
// by which pages say it in their language:
//
//   struct SkippedFile {
//     Sentence reason;
//     std::vector<Sentence> warnings;
//   };
//   json::field("reason", &SkippedFile::reason),                   "Directory does not exist: /x"
//   json::phrase_field("reasonPhrase", &SkippedFile::reason),      "folder.gone", {"folder":"/x"}
//   json::field("warnings", &SkippedFile::warnings),
//   json::phrase_field("warningPhrases", &SkippedFile::warnings),  as long as the list of texts
//
// The phrase is left out where there is none, and may be missing when it is read. What other devices, outside
// assistants and the sort checkpoint get has the text alone.
#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "json/record.h"

namespace quorva::json {

Value phrase_value(const Sentence& sentence);              // null when it is no phrase.
void read_phrase(Sentence& sentence, const Value& value);  // Leaves its text alone.

// A Sentence is written as its text, which is its first member.
template <>
struct TypeFor<Sentence> {
  static_assert(offsetof(Sentence, text) == 0);
  static constexpr Type type{.kind = Kind::kText, .clear = clear_value<Sentence>};
};

// The same memory, seen as a phrase.
template <class T>
struct PhraseOf;
template <>
struct PhraseOf<Sentence> {
  static constexpr Type type{
      .kind = Kind::kAny,
      .choice_name = "SaidPhrase",
      .clear = [](void* value) { read_phrase(*static_cast<Sentence*>(value), {}); },
      .to_value = [](const void* value) { return phrase_value(*static_cast<const Sentence*>(value)); },
      .from_value = [](void* out, const Value& value) { read_phrase(*static_cast<Sentence*>(out), value); }};
};
template <>
struct PhraseOf<std::optional<Sentence>> {
  static constexpr Type type{.kind = Kind::kAny,
                             .choice_name = "SaidPhrase",
                             .clear = [](void*) {},
                             .to_value =
                                 [](const void* value) {
                                   const auto& sentence = *static_cast<const std::optional<Sentence>*>(value);
                                   return sentence ? phrase_value(*sentence) : Value();
                                 },
                             .from_value =
                                 [](void* out, const Value& value) {
                                   auto& sentence = *static_cast<std::optional<Sentence>*>(out);
                                   if (sentence) read_phrase(*sentence, value);
                                 }};
};
template <>
struct PhraseOf<std::vector<Sentence>> {
  static constexpr Type type{.kind = Kind::kAny,
                             .choice_name = "(SaidPhrase | null)[]",
                             .clear = [](void*) {},
                             .to_value = [](const void* value) -> Value {
                               Value::Array phrases;
                               for (const Sentence& each : *static_cast<const std::vector<Sentence>*>(value))
                                 phrases.push_back(phrase_value(each));
                               const bool are_none = std::ranges::all_of(phrases, &Value::is_null);
                               return are_none ? Value() : Value(std::move(phrases));
                             },
                             .from_value =
                                 [](void* out, const Value& value) {
                                   auto& sentences = *static_cast<std::vector<Sentence>*>(out);
                                   const auto* phrases = value.get<Value::Array>();
                                   for (size_t i = 0; phrases && i < phrases->size() && i < sentences.size();
                                        ++i)
                                     read_phrase(sentences[i], (*phrases)[i]);
                                 }};
};

// Stands behind the field of the text, or its phrase is lost when it is read again.
template <class Struct, class Member>
Field phrase_field(const char* key, Member Struct::*member) {
  return field_as(PhraseOf<Member>::type, key, member).defaulted().omit_empty();
}

}  // namespace quorva::json
