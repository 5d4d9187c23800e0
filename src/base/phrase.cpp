/*
 * Turns a phrase and its facts into the English text of a `Sentence`. The wording for one or for
 * many is chosen first, then its braces are filled from the facts, whose causes may be sentences
 * themselves.
 */
#include "base/phrase.h"

#include <algorithm>

#include "base/braces.h"
#include "base/number_text.h"

namespace quorva {
namespace {

std::string text_of(const Fact& fact) {
  // Negated as an unsigned number, because the lowest `int64_t` has no positive counterpart.
  if (const auto* amount = std::get_if<int64_t>(&fact.value))
    return (*amount < 0 ? "-" : "") +
           format_count(*amount < 0 ? 0 - static_cast<uint64_t>(*amount) : *amount);
  if (const auto* sentence = std::get_if<Sentence>(&fact.value)) return sentence->text;
  return std::get<std::string>(fact.value);
}

std::string fill_in(std::string_view text, const Sentence::Facts& facts) {
  return fill_braces(text, [&](std::string_view name, std::string_view&) -> std::optional<std::string> {
    const auto fact = std::ranges::find(facts, name, &Fact::name);
    if (fact == facts.end()) return std::nullopt;
    return text_of(*fact);
  });
}

// A `count` given as text is no amount, so even "1" takes the general wording.
bool is_about_one(const Sentence::Facts& facts) {
  const auto count = std::ranges::find(facts, "count", &Fact::name);
  const auto* amount = count == facts.end() ? nullptr : std::get_if<int64_t>(&count->value);
  return amount && *amount == 1;
}

}  // namespace

Sentence::Sentence(std::string text) : text(std::move(text)) {}

Sentence::Sentence(const Phrase& phrase) : Sentence(phrase, Facts()) {}

// `text` is declared before `facts`, so `given` is read before it is moved away.
Sentence::Sentence(const Phrase& phrase, Facts given)
    : text(fill_in(phrase.fixed.text(is_about_one(given)), given)),
      code(phrase.code),
      facts(std::move(given)) {}

}  // namespace quorva
