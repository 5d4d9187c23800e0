#include "base/phrase.h"

#include <algorithm>

#include "base/number_text.h"

namespace quorva {
namespace {

std::string text_of(const Fact& fact) {
  if (const auto* amount = std::get_if<int64_t>(&fact.value))
    return (*amount < 0 ? "-" : "") +
           format_count(*amount < 0 ? 0 - static_cast<uint64_t>(*amount) : *amount);
  if (const auto* sentence = std::get_if<Sentence>(&fact.value)) return sentence->text;
  return std::get<std::string>(fact.value);
}

// Goes through the text once, so that a name with braces is not filled in again.
std::string fill_in(std::string_view text, const Sentence::Facts& facts) {
  std::string filled;
  while (!text.empty()) {
    const size_t open = std::min(text.find('{'), text.size());
    const size_t close = text.find('}', open);
    filled += text.substr(0, open);
    if (close == std::string_view::npos) return filled.append(text.substr(open));
    const std::string_view name = text.substr(open + 1, close - open - 1);
    const auto fact = std::ranges::find(facts, name, &Fact::name);
    filled += fact == facts.end() ? std::string(text.substr(open, close + 1 - open)) : text_of(*fact);
    text.remove_prefix(close + 1);
  }
  return filled;
}

bool is_about_one(const Sentence::Facts& facts) {
  const auto count = std::ranges::find(facts, "count", &Fact::name);
  const auto* amount = count == facts.end() ? nullptr : std::get_if<int64_t>(&count->value);
  return amount && *amount == 1;
}

}  // namespace

Sentence::Sentence(const Phrase& phrase, Facts given)
    : text(fill_in(phrase.text_for_one.empty() || !is_about_one(given) ? phrase.text : phrase.text_for_one,
                   given)),
      code(phrase.code),
      facts(std::move(given)) {}

}  // namespace quorva
