// Sentences for people that keep their meaning: a phrase with its facts. Pages know it by its code, and say
// it in the person's language; logs, other programs and older rows have its English text.
//
//   inline constexpr Phrase kFolderGone{"folder.gone", "Directory does not exist: {folder}"};
//   inline constexpr Phrase kMoved{"files.moved", "{count} file was moved.", "{count} files were moved."};
//
//   throw Error(kFolderGone, {{"folder", path}});
//   row.reason = {kNotMoved, {{"name", name}, {"cause", error.sentence()}}};
//
// Each phrase is listed in the command table of its room, as events are: table.phrases({kFolderGone,
// kMoved}). A number is an amount, and gets its digit grouping; what is none (a year, a status) is a text.
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace quorva {

struct Phrase {
  constexpr Phrase(std::string_view code, std::string_view text) : code(code), text(text) {}
  // For one that depends on the number `count`.
  constexpr Phrase(std::string_view code, std::string_view text_for_one, std::string_view text)
      : code(code), text(text), text_for_one(text_for_one) {}

  std::string_view code;  // "room.what": never changed, because stored rows and translations know it.
  std::string_view text;
  std::string_view text_for_one = {};  // Empty when there is no `count`.
};

struct Fact;

struct Sentence {
  using Facts = std::vector<Fact>;

  Sentence() = default;  // Says nothing.
  Sentence(const Phrase& phrase, Facts facts = {});
  explicit Sentence(std::string text) : text(std::move(text)) {}  // Words of others, and those of older rows.

  bool empty() const { return text.empty(); }

  std::string text;  // First, because json/sentence.h writes a Sentence as it writes a text.
  std::string code;  // Empty when it is no phrase.
  Facts facts;
};

struct Fact {
  using Value = std::variant<std::string, int64_t, Sentence>;

  Fact(std::string name, std::string text) : name(std::move(name)), value(std::move(text)) {}
  Fact(std::string name, std::string_view text) : Fact(std::move(name), std::string(text)) {}
  Fact(std::string name, const char* text) : Fact(std::move(name), std::string(text)) {}
  Fact(std::string name, std::integral auto amount)
      : name(std::move(name)), value(static_cast<int64_t>(amount)) {}
  Fact(std::string name, Sentence cause) : name(std::move(name)), value(std::move(cause)) {}

  std::string name;
  Value value;
};

}  // namespace quorva
