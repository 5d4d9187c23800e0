/*
 * Cleans one extraction card in place, in steps that rest on each other. The document joins the
 * entities first, so that relationships can lead to it. Code-like names fall before values are
 * normalized, junk after, and only then is the list cut to its limit. Relationships are held
 * against the entities that are left, and names get their final case last, in entities and
 * relationships alike. The text that the model was shown is lowered and reduced to bare words
 * once, and names are looked up in it.
 */
#include "knowledge/cards/card_preparation.h"

#include <unicode/uscript.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <set>

#include "base/characters.h"
#include "base/patterns.h"
#include "base/text.h"
#include "base/written_dates.h"
#include "knowledge/cards/entity_names.h"

namespace quorva {
namespace {

constexpr size_t kMostEntities = 15;

constexpr std::string_view kCurrencies[] = {"USD", "EUR", "GBP", "JPY", "CNY", "CAD", "AUD", "NZD", "CHF",
                                            "SEK", "NOK", "DKK", "INR", "BRL", "MXN", "SGD", "HKD", "KRW",
                                            "VND", "THB", "IDR", "MYR", "PHP", "TWD", "PLN", "CZK", "HUF",
                                            "RON", "TRY", "ILS", "AED", "SAR", "ZAR", "UAH", "RUB"};

// Aliases are compared after normalize_doc_type has made a slug, so they are written in lower case
// with underscores, and single blanks part them.
constexpr struct {
  std::string_view slug;
  std::string_view aliases;
} kDocTypes[] = {
    {"tax_form", "w2 w9 w_2 w_9 1099 form_1099 tax_return tax_document"},
    {"contract",
     "msa nda agreement service_agreement services_agreement purchase_agreement employment_agreement "
     "non_disclosure_agreement master_services_agreement"},
    {"lease", "lease_agreement rental_agreement"},
    {"invoice", "bill"},
    {"letter", "memo notice memorandum cover_letter notice_letter correspondence"},
    {"meeting_notes", "notes minutes meeting_minutes"},
    {"bank_statement", "statement account_statement billing_statement"},
};

// Fits a slash, backslash, underscore or double colon anywhere, or three numbers joined by dots,
// as in "1.20.3".
constinit const FixedPattern kSignOfCode(R"([/\\_]|::|\d\.\d++\.\d)");

bool is_one_of(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::find(words, word) != words.end();
}

// --- The document as an entity ---

std::string doc_type_words(std::string_view slug) {
  std::string name;
  for (const std::string_view word : split(slug, '_')) {
    if (!word.empty()) name += (name.empty() ? "" : " ") + with_capital(word);
  }
  return name;
}

// Relationships name the document by the type the model gave. For "nda" the type becomes
// "contract" and the entity "Contract"; ends that read "nda", "contract" or "this document" are
// renamed to it. An end left at "nda" would match no entity, and keep_sound_relationships would
// drop its relationship.
void attach_document_entity(ExtractionCard& card) {
  const std::string written = normalized_name(card.doc_type);
  card.doc_type = normalize_doc_type(written);
  if (card.doc_type.empty()) return;

  ExtractedEntity& document = card.entities.emplace_back();
  document.name = doc_type_words(card.doc_type);
  document.kind = "document";
  document.confidence = "high";
  const std::set<std::string> its_names = {written, replace_each(written, '_', ' '), card.doc_type,
                                           replace_each(card.doc_type, '_', ' '), "this document"};
  for (ExtractedRelationship& relationship : card.relationships) {
    for (std::string* end : {&relationship.source, &relationship.target}) {
      if (its_names.contains(normalized_name(*end))) *end = document.name;
    }
  }
}

// --- Values ---

std::optional<std::string> known_confidence(const std::optional<std::string>& written) {
  const std::string word = to_lower(trim(written.value_or("")));
  return is_one_of(word, {"high", "medium", "low"}) ? std::optional(word) : std::nullopt;
}

std::optional<std::string> known_currency(const std::optional<std::string>& written) {
  for (const std::string_view code : kCurrencies) {
    if (written && equal_but_ascii_case(trim(*written), code)) return std::string(code);
  }
  return std::nullopt;
}

void normalize_entity_value(ExtractedEntity& entity) {
  if (entity.kind != "date") {
    entity.normalized_value.reset();
  } else if (!is_iso_date(entity.normalized_value.value_or(""))) {
    // An ISO date from the model stands. Failing that, the name is read as a date, and the value
    // is left empty when that fails too.
    entity.normalized_value = to_iso_date(trim(entity.name));
  }
  const bool is_money = entity.kind == "financial";
  // Infinity and NaN are dropped; a missing amount counts as 0 here and stays missing.
  if (!is_money || !std::isfinite(entity.amount.value_or(0))) entity.amount.reset();
  entity.currency = is_money ? known_currency(entity.currency) : std::nullopt;
  entity.confidence = known_confidence(entity.confidence);
}

// --- Junk ---

std::vector<std::string_view> name_tokens(std::string_view text) {
  // The tokens are views into `text`, which must outlive them. Hyphens and apostrophes belong to
  // the word: "co-op's" is one token.
  std::vector<std::string_view> tokens;
  for_each_run(
      text,
      [](UChar32 character) {
        return character == '-' || character == '\'' || is_letter_or_digit(character);
      },
      [&](std::string_view token) { tokens.push_back(token); });
  return tokens;
}

// Chinese, Japanese and Korean: names have two letters there, and nothing need stand between words.
bool is_syllable(UChar32 character) {
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = character < 0 ? USCRIPT_UNKNOWN : uscript_getScript(character, &error);
  return script == USCRIPT_HAN || script == USCRIPT_HANGUL || script == USCRIPT_HIRAGANA ||
         script == USCRIPT_KATAKANA;
}

// " 31 the mall bristol ": without the signs between words. Each syllable stands alone.
std::string bare_words(std::string_view text) {
  // A blank at both ends lets a search match whole words only: " york " isn't in " yorkshire ".
  std::string words = " ";
  while (!text.empty()) {
    const char* const begin = text.data();
    const UChar32 character = take_character(text);
    // "東京 ltd" becomes " 東 京 ltd ": a syllable gets a blank on both sides, a sign leaves only a
    // blank, and no blank is doubled.
    const bool is_alone = is_syllable(character) || !is_letter_or_digit(character);
    if (is_alone && words.back() != ' ') words += ' ';
    if (is_letter_or_digit(character)) words.append(begin, text.data());
    if (is_alone && words.back() != ' ') words += ' ';
  }
  return words.back() == ' ' ? words : words + ' ';
}

// What the model was shown, in lower case.
struct ShownText {
  explicit ShownText(const CardFile& file)
      : text(join_name_tokens(to_lower(file.name + "\n" + file.excerpt))), words(bare_words(text)) {}

  // Must stay declared before `words`, which is built from it: members are initialised in the
  // order of their declaration.
  const std::string text;  // With single spaces.
  const std::string words;
};

// An address stands on several lines, and the model puts commas between them. Forms print the parts of a
// person's name in separate fields.
bool stands_in(const ShownText& shown, const ExtractedEntity& entity) {
  // Three tries, each looser: the name as written, then its whole words without signs, then for a
  // person each part somewhere in the text.
  const std::string name = join_name_tokens(to_lower(entity.name));
  if (shown.text.find(name) != std::string::npos) return true;
  const std::string words = bare_words(name);
  // A name of nothing but signs leaves " ", which would be found in every text.
  if (words != " " && shown.words.find(words) != std::string::npos) return true;
  const std::vector<std::string_view> parts = name_tokens(name);
  if (entity.kind != "person" || parts.size() < 2) return false;
  const std::vector<std::string_view> known = name_tokens(shown.text);
  return std::ranges::all_of(parts,
                             [&](std::string_view part) { return std::ranges::count(known, part) > 0; });
}

// "£1,150/month" looks like it. The model has understood it when it gives its value. So it is with dates:
// what we would read into "03/12/2026" ourselves may be another day. Only where dots stand the day comes
// first everywhere.
bool is_code(const ExtractedEntity& entity) {
  const std::string_view name = trim(entity.name);
  const bool is_clear_date = name.find('.') != name.npos && to_iso_date(name);
  const bool has_value = entity.kind == "date"
                             ? is_clear_date || is_iso_date(entity.normalized_value.value_or(""))
                         : entity.kind == "financial" ? entity.amount.has_value()
                                                      : false;
  // A blank speaks for a real name: "src/main" is code, "A/B Partners" isn't.
  return !has_value && count_characters(name, is_white_space) == 0 && kSignOfCode->matches(name);
}

// One or two letters are a name only where they are known to be one: 李华, or a firm in capitals.
bool is_long_enough(const ExtractedEntity& entity, const ShownText& shown) {
  const std::string_view name = trim(entity.name);
  // Three characters or more pass at once, and so do short dates and amounts such as "$5".
  if (first_characters(name, 2) != name || is_one_of(entity.kind, {"date", "financial"})) return true;
  if (first_characters(name, 1) == name) return false;
  if (count_characters(name, is_syllable) > 0) return true;
  // Something must change in lower case, and no letter may be small: "QX" and "Q7" qualify, "Qx"
  // doesn't. The name must then also stand in the text as a token of its own.
  const bool is_firm = entity.kind == "organization" && to_lower(name) != name &&
                       count_characters(name, [](UChar32 letter) { return u_isULowercase(letter); }) == 0;
  return is_firm && std::ranges::count(name_tokens(shown.text), std::string_view(to_lower(name))) > 0;
}

bool passes_junk_floor(const ExtractedEntity& entity, const CustomKinds& custom_kinds,
                       const ShownText& shown) {
  const std::string_view name = trim(entity.name);
  if (name.empty()) return false;
  // Kinds that the collection asks for skip both checks within, so an identifier of digits alone
  // can stay.
  if (std::ranges::count(custom_kinds, entity.kind) == 0) {
    if (!is_one_of(entity.kind, {"person", "organization", "location", "date", "financial", "document"})) {
      return false;
    }
    // normalize_entity_value has cleared amounts and dates from other kinds, so "2024" as an
    // organization falls, while "$500" stays with its amount.
    if (count_characters(name, is_letter) == 0 && !entity.amount && !entity.normalized_value) return false;
  }
  if (!is_long_enough(entity, shown)) return false;
  // Only these three must be found in the text. The document's name is made by
  // attach_document_entity and needn't stand there.
  return !is_one_of(entity.kind, {"person", "location", "organization"}) || stands_in(shown, entity);
}

void keep_the_surest(std::vector<ExtractedEntity>& entities) {
  if (entities.size() <= kMostEntities) return;
  // The sort is stable, so equals keep the card's order. No confidence ranks as medium. With 15
  // entities or fewer the order isn't touched.
  std::ranges::stable_sort(entities, std::greater(), [](const ExtractedEntity& entity) {
    return entity.confidence == "high" ? 2 : entity.confidence == "low" ? 0 : 1;
  });
  entities.resize(kMostEntities);
}

// Must run after the last entity is dropped, or relationships would lead to names that are gone.
void keep_sound_relationships(ExtractionCard& card) {
  std::set<std::string> names;
  for (const ExtractedEntity& entity : card.entities) names.insert(normalized_name(entity.name));
  std::erase_if(card.relationships, [&](const ExtractedRelationship& relationship) {
    return is_one_of(relationship.kind, {"mentions", "contains"}) ||
           known_confidence(relationship.confidence) == "low" ||
           !names.contains(normalized_name(relationship.source)) ||
           !names.contains(normalized_name(relationship.target));
  });
  for (ExtractedRelationship& relationship : card.relationships) {
    relationship.confidence = known_confidence(relationship.confidence);
    if (!is_one_of(relationship.kind, {"authored_by", "addressed_to", "party_to", "works_for", "invoices",
                                       "located_at", "governed_by", "cites"})) {
      relationship.kind = "related_to";
    }
  }
}

// The ends of relationships go along, or they would no longer name the entity.
void recase_name(ExtractedEntity& entity, std::vector<ExtractedRelationship>& relationships) {
  if (!is_one_of(entity.kind, {"person", "organization", "document", "location"})) return;
  // Taken before the name changes, because the ends still have to be found by the old one.
  const std::string before = normalized_name(entity.name);
  entity.name = normalize_name_case(entity.name);
  for (ExtractedRelationship& relationship : relationships) {
    for (std::string* end : {&relationship.source, &relationship.target}) {
      if (normalized_name(*end) == before) *end = entity.name;
    }
  }
}

}  // namespace

void prepare_card(ExtractionCard& card, const CardFile& file, const CustomKinds& custom_kinds) {
  attach_document_entity(card);
  card.summary = std::string(trim(card.summary));
  // Comes before normalizing, which may fill in a date of its own from the name; is_code must see
  // whether the model gave one.
  std::erase_if(card.entities, [&](const ExtractedEntity& entity) {
    return std::ranges::count(custom_kinds, entity.kind) == 0 && is_code(entity);
  });
  for (ExtractedEntity& entity : card.entities) normalize_entity_value(entity);
  const ShownText shown(file);
  std::erase_if(card.entities, [&](const ExtractedEntity& entity) {
    return !passes_junk_floor(entity, custom_kinds, shown);
  });
  keep_the_surest(card.entities);
  keep_sound_relationships(card);
  for (ExtractedEntity& entity : card.entities) recase_name(entity, card.relationships);
}

std::string normalize_doc_type(std::string_view text) {
  std::string slug = replace_each(replace_each(to_lower(trim(text)), ' ', '_'), '-', '_');
  // "W-2" is "w_2" by now, which is an alias of "tax_form". In a text of nothing but underscores
  // no other character is found, npos + 1 is 0, and all is erased.
  slug.erase(slug.find_last_not_of('_') + 1);
  slug.erase(0, slug.find_first_not_of('_'));
  for (const auto& type : kDocTypes) {
    if (std::ranges::count(split(type.aliases, ' '), slug) > 0) return std::string(type.slug);
  }
  // A slug that is no alias is returned as it is, so "lease" stays "lease" and unlisted types
  // pass.
  return slug;
}

}  // namespace quorva
