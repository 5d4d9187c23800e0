/*
 * Turns a model's reply into cards and finds the file that a card means. Small slips are forgiven
 * one by one: names are compared by a simplified key, amounts in quotes become numbers, and an
 * unreadable entry or a card without a file is left out. `json::ReadError` leaves
 * `parse_card_batch_reply` when no card remains. The records at the end name the keys of the
 * entries.
 */
#include "knowledge/cards/card.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"

namespace quorva {
namespace {

// nullptr both for a missing key and for something that is no list.
const json::Value::Array* list_at(const json::Value& object, std::string_view key) {
  const json::Value* list = object.find(key);
  return list ? list->get<json::Value::Array>() : nullptr;
}

std::string text_or_empty(const json::Value& card, std::string_view path) {
  const std::string* text = card.text_at(path);
  return text ? *text : std::string();
}

constexpr std::string_view kDigits = "0123456789";

// "1,250.00" and "1.250,00 €": a sign before one or two last digits is the decimal one.
std::optional<double> written_amount(std::string_view text) {
  const size_t begin = text.find_first_of(kDigits), last = text.find_last_of(kDigits);
  if (begin == text.npos) return std::nullopt;
  // Currency signs and words around the number fall away here; what is left begins and ends with a
  // digit.
  const std::string_view written = text.substr(begin, last + 1 - begin);
  const size_t sign = written.find_last_not_of(kDigits);
  std::string number;
  for (size_t i = 0; i < written.size(); ++i) {
    if (is_ascii_digit(written[i])) number += written[i];
    // "1,250.00" has 8 characters and its last sign at 5: 8 - 5 = 3, so it becomes "1250.00". In
    // "1,250" it is 5 - 1 = 4, so the comma only groups and the result is "1250". With digits
    // alone `sign` is npos and no point is added.
    if (i == sign && written.size() - sign <= 3) number += '.';
  }
  return parse_number<double>(number);
}

// Small models put an amount into quotes.
json::Value with_amount(json::Value entry) {
  auto* members = entry.get<json::Value::Object>();
  // Has to come before the lookup of "/amount", which compares keys exactly.
  if (members) *members = with_small_keys(std::move(*members));
  const std::string* text = members ? entry.text_at("/amount") : nullptr;
  if (text) {
    // Worked out before the assignment, which replaces the string that `text` points to. An amount
    // that can't be read becomes null.
    const std::optional<double> amount = written_amount(*text);
    (*members)["amount"] = amount ? json::Value(*amount) : json::Value();
  }
  return entry;
}

template <class Entry>
std::vector<Entry> readable_entries(const json::Value& card, std::string_view key) {
  std::vector<Entry> entries;
  const json::Value::Array* list = list_at(card, key);
  if (!list) return entries;
  for (const json::Value& entry : *list) {
    // Inside the loop, so that a fault costs one entry and the rest of the list is still read.
    try {
      entries.push_back(json::from_json<Entry>(with_amount(entry)));
    } catch (const json::ReadError&) {
      // One slip of the model doesn't spoil the card.
    }
  }
  return entries;
}

}  // namespace

std::string card_file_key(std::string_view file_name) {
  const std::string name = to_lower(without_accents(trim(file_name)));
  const std::string letters = letters_and_digits(name);
  // Without this, all names that have neither letters nor digits would share the empty key and be
  // taken for the same file.
  return letters.empty() ? name : letters;
}

std::optional<size_t> file_meant(std::string_view written, std::span<const std::string> file_names) {
  // The whole name goes first, so a full match wins over the looser comparison below. Among files
  // with equal keys the first is taken.
  const auto exact = std::ranges::find(file_names, card_file_key(written), card_file_key);
  if (exact != file_names.end()) return exact - file_names.begin();

  // Cuts off folders: "docs/a.pdf" becomes "a.pdf". Without a separator npos + 1 is 0, and the
  // name stays whole.
  const std::string key = card_file_key(written.substr(written.find_last_of("/:") + 1));
  const auto may_be_meant = [&](const std::string& name) {
    return key == card_file_key(name) || key == card_file_key(name_stem(name));
  };
  const auto found = std::ranges::find_if(file_names, may_be_meant);
  // "report" fits "report.pdf" by its stem, but with "report.docx" beside it there are two
  // candidates, and no answer is better than a wrong file.
  if (found == file_names.end() || std::ranges::count_if(file_names, may_be_meant) > 1) return std::nullopt;
  return found - file_names.begin();
}

std::vector<ExtractionCard> parse_card_batch_reply(std::string_view reply) {
  // The checks go from coarse to fine, so that the message tells how far the reply could be
  // understood.
  if (values_in_reply(reply).empty()) throw json::ReadError("card response is not JSON");
  const auto files = find_list_in_reply(reply, "files", "file");
  if (!files) throw json::ReadError("card response has no files array");
  if (files->empty()) throw json::ReadError("card response files array is empty");

  std::vector<ExtractionCard> cards;
  for (const json::Value& written : *files) {
    json::Value card = without_nulls(written);
    if (auto* members = card.get<json::Value::Object>()) *members = with_small_keys(std::move(*members));
    std::string file = text_or_empty(card, "/file");
    // Without a file name a card can't be assigned to anything. A missing type or summary only
    // leaves that text empty.
    if (trim(file).empty()) continue;
    cards.push_back({std::move(file), text_or_empty(card, "/doc_type"), text_or_empty(card, "/summary"),
                     readable_entries<ExtractedEntity>(card, "entities"),
                     readable_entries<ExtractedRelationship>(card, "relationships")});
  }
  // The list had elements, but each may have been skipped above. Several cards for the same file
  // are all kept, in the order of the reply.
  if (cards.empty()) throw json::ReadError("no card in the response was parseable");
  return cards;
}

// The key "amount" is also spelled out in `with_amount`; both have to stay the same.
const json::Record ExtractedEntity::record{
    "ExtractedEntity",
    json::field("name", &ExtractedEntity::name),
    json::field("kind", &ExtractedEntity::kind),
    json::field("description", &ExtractedEntity::description).defaulted(),
    json::field("confidence", &ExtractedEntity::confidence).defaulted(),
    json::field("normalized_value", &ExtractedEntity::normalized_value).defaulted(),
    json::field("amount", &ExtractedEntity::amount).defaulted(),
    json::field("currency", &ExtractedEntity::currency).defaulted(),
    json::field("properties", &ExtractedEntity::properties).defaulted(),
};

// `source`, `target` and `kind` stand without a default, since a relationship says nothing when
// one of them is missing.
const json::Record ExtractedRelationship::record{
    "ExtractedRelationship",
    json::field("source", &ExtractedRelationship::source),
    json::field("target", &ExtractedRelationship::target),
    json::field("kind", &ExtractedRelationship::kind),
    json::field("confidence", &ExtractedRelationship::confidence).defaulted(),
    json::field("properties", &ExtractedRelationship::properties).defaulted(),
};

}  // namespace quorva
