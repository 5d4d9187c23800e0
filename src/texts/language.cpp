/*
 * Picks a language for a code or a system's tag, and says a Sentence in it. The sentence's code
 * leads to a translation, with a plural form if it has a count, and the facts are put into its
 * braces. A fact may be a sentence itself, so saying one can call itself for the inner one. ICU
 * supplies the digits and the plural forms. The table behind it is parsed at the first lookup and
 * not changed afterwards.
 */
#include "texts/language.h"

#include <unicode/numberformatter.h>
#include <unicode/plurrule.h>

#include <algorithm>
#include <array>
#include <memory>
#include <span>

#include "base/braces.h"
#include "base/embedded_file.h"
#include "base/text.h"
#include "texts/embedded_languages.h"

namespace quorva {
namespace {

// The file is used without a check, so each code listed in languages() needs its file in the
// build. `code` is kept as a view and must outlive the language, as a literal does.
Language built_in(std::string_view code) {
  const auto files = embedded_languages();
  const auto file = std::ranges::find(files, "/" + std::string(code) + ".json", &EmbeddedFile::path);
  return {code, std::string_view(file->begin, file->end)};
}

std::span<const Language> languages() {
  // English has to stay first, since english() takes the front. The array is built once, at the
  // first call, and the elements keep their addresses, so pointers to them may be handed out.
  static const std::array<Language, 7> all{built_in("en"), built_in("zh-CN"), built_in("zh-TW"),
                                           built_in("ko"), built_in("de"),    built_in("es"),
                                           built_in("fr")};
  return all;
}

std::string_view primary_part(std::string_view tag) {
  return tag.substr(0, tag.find('-'));
}

icu::Locale locale_of(const Language& language) {
  // ICU wants a terminated string, which a string_view does not promise.
  return icu::Locale(std::string(language.code()).c_str());
}

std::string utf8(const icu::UnicodeString& text) {
  std::string bytes;
  text.toUTF8String(bytes);
  return bytes;
}

// 1234567 becomes "1,234,567" in English and "1.234.567" in German. If ICU fails, the plain digits
// are used.
std::string with_grouped_digits(const Language& language, int64_t amount) {
  UErrorCode status = U_ZERO_ERROR;
  const auto text = icu::number::NumberFormatter::withLocale(locale_of(language))
                        .formatInt(amount, status)
                        .toString(status);
  return U_SUCCESS(status) ? utf8(text) : std::to_string(amount);
}

// "one" or "other", and in some languages "many".
std::string plural_of(const Language& language, int64_t amount) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::PluralRules> rules(icu::PluralRules::forLocale(locale_of(language), status));
  return U_SUCCESS(status) ? utf8(rules->select(static_cast<double>(amount))) : "other";
}

// A sentence that ends another one brings its own full stop, also when it is quoted.
void leave_out_second_stop(std::string_view value, std::string_view& rest) {
  // Each sign is tried once, in this order, so the quotes must come before the spaces: from a
  // French quote that ends with a stop, a narrow space and "»", first the "»" goes and then the
  // space. Only the view gets shorter, not the text that is said.
  for (const std::string_view sign : {"\"", "”", "“", "»", "」", "\u00a0", "\u202f"}) {
    if (value.ends_with(sign)) value.remove_suffix(sign.size());
  }
  const auto ends = [&](std::string_view sign) { return value.ends_with(sign); };
  if (!std::ranges::any_of(std::array{".", "。", "!", "?", "！", "？", "…"}, ends)) return;
  // `rest` is what follows the braces in the translation. "{cause}." with "No network." ends in
  // one stop, while a comma after the braces stays.
  for (const std::string_view stop : {".", "。"}) {
    if (rest.starts_with(stop)) return rest.remove_prefix(stop.size());
  }
}

// Names of files are anything, but stand on one line.
std::string on_one_line(std::string text) {
  std::ranges::replace_if(
      text, [](char sign) { return sign == '\n' || sign == '\r'; }, ' ');
  return text;
}

}  // namespace

const Language& Language::english() {
  return languages().front();
}

const Language* Language::named(std::string_view code) {
  // The code must match exactly, with its capitals: "zh-tw" finds nothing.
  const auto found = std::ranges::find(languages(), code, &Language::code);
  return found == languages().end() ? nullptr : &*found;
}

const Language* Language::closest_to(std::string_view tag) {
  // "de_AT.UTF-8" is cut to "de_AT", becomes "de-at", and its first part "de" is looked up.
  std::string wanted = to_lower(tag.substr(0, tag.find_first_of(".@")));
  std::ranges::replace(wanted, '_', '-');
  const std::string_view language = primary_part(wanted);
  // Chinese is chosen by script or region: "zh-Hant-HK" gives "zh-TW", while "zh" and "zh-SG" give
  // "zh-CN".
  if (language == "zh") {
    const auto parts = split(wanted, '-');
    const bool is_traditional = std::ranges::any_of(parts, [](std::string_view part) {
      return part == "tw" || part == "hk" || part == "mo" || part == "hant";
    });
    return named(is_traditional ? "zh-TW" : "zh-CN");
  }
  return named(language);
}

const std::string* Language::find(std::string_view key) const {
  // Threads that ask at the same time wait until one of them has parsed the table. The pointers
  // handed out stay good because `texts_` is not written again.
  std::call_once(is_read_, [&] { texts_ = json::parse(json_); });
  const json::Value* text = texts_.find(key);
  return text ? text->get<std::string>() : nullptr;
}

std::string Language::say(const Sentence& sentence) const {
  const std::string* text = translation_of(sentence);
  if (!text) return sentence.text;
  return fill_braces(*text, [&](std::string_view name, std::string_view& rest) -> std::optional<std::string> {
    const auto fact = std::ranges::find(sentence.facts, name, &Fact::name);
    if (fact == sentence.facts.end()) return std::nullopt;
    std::string value = said(*fact);
    leave_out_second_stop(value, rest);
    return value;
  });
}

// For a code "x" and a count of 1, English tries "core.x.one", then "core.x.other", then "core.x".
// A count that is not a number goes straight to the last.
const std::string* Language::translation_of(const Sentence& sentence) const {
  if (sentence.code.empty()) return nullptr;
  const std::string key = "core." + sentence.code;
  const auto count = std::ranges::find(sentence.facts, "count", &Fact::name);
  const auto* amount = count == sentence.facts.end() ? nullptr : std::get_if<int64_t>(&count->value);
  if (amount) {
    if (const auto* text = find(key + "." + plural_of(*this, *amount))) return text;
    if (const auto* text = find(key + ".other")) return text;
  }
  return find(key);
}

// Numbers and inner sentences are taken first, and what remains must be a string: std::get throws
// on another kind.
std::string Language::said(const Fact& fact) const {
  if (const auto* amount = std::get_if<int64_t>(&fact.value)) return with_grouped_digits(*this, *amount);
  if (const auto* inner = std::get_if<Sentence>(&fact.value)) return say(*inner);
  return on_one_line(std::get<std::string>(fact.value));
}

}  // namespace quorva
