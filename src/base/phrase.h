// Sentences for people that keep their meaning: a phrase with its facts. Pages know it by its code, and say
// it in the person's language.
//
//   inline constexpr Phrase kFolderGone{"folder.gone", "This folder is gone: {folder}"};
//   inline constexpr Phrase kMoved{"files.moved", "{count} file was moved.", "{count} files were moved."};
//   inline constexpr Phrase kBusy{"scan.busy", "A search is still running.", Fixed("scan_error:busy")};
//
// Logs, other programs and stored rows get its English text, too. Where they rely on the one that they know,
// it stands in `Fixed`, and the sentence for people can be improved at any time.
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

// A text in English. One that depends on the number `count` has another for 1.
class Wording {
 public:
  explicit constexpr Wording(std::string_view text) : text_(text) {}
  constexpr Wording(std::string_view text_for_one, std::string_view text)
      : text_(text), text_for_one_(text_for_one) {}

  constexpr bool has_count() const { return !text_for_one_.empty(); }
  constexpr std::string_view text(bool is_about_one = false) const {
    return is_about_one && has_count() ? text_for_one_ : text_;
  }

 private:
  std::string_view text_;
  std::string_view text_for_one_ = {};
};

// The text that is never changed, because other programs and stored rows know it.
struct Fixed : Wording {
  using Wording::Wording;
};

struct Phrase {
  constexpr Phrase(std::string_view code, std::string_view text) : Phrase(code, text, Fixed(text)) {}
  constexpr Phrase(std::string_view code, std::string_view text_for_one, std::string_view text)
      : Phrase(code, text_for_one, text, Fixed(text_for_one, text)) {}
  constexpr Phrase(std::string_view code, std::string_view text, Fixed fixed)
      : code(code), for_people(text), fixed(fixed) {}
  constexpr Phrase(std::string_view code, std::string_view text_for_one, std::string_view text, Fixed fixed)
      : code(code), for_people(text_for_one, text), fixed(fixed) {}

  std::string_view code;  // "room.what": never changed, because stored rows and translations know it.
  Wording for_people;
  Fixed fixed;
};

struct Fact;

struct Sentence {
  using Facts = std::vector<Fact>;

  Sentence() = default;  // Says nothing.
  Sentence(const Phrase& phrase);
  Sentence(const Phrase& phrase, Facts facts);
  explicit Sentence(std::string text);  // Words of others, and those of older rows.

  bool empty() const { return text.empty(); }

  std::string text;  // The fixed one. First, because json/sentence.h writes a Sentence as it writes a text.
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
