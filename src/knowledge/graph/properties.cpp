/*
 * Builds property objects from what was extracted, and merges new ones into those already stored.
 * Entities put their dedicated fields in first and relationships put theirs in last, yet both ways
 * a dedicated field beats a free property of the same name: emplace() does not overwrite, and
 * plain assignment does.
 */
#include "knowledge/graph/properties.h"

#include "base/text.h"

namespace quorva {
namespace {

using Object = json::Value::Object;

constexpr size_t kMostProperties = 24;
constexpr size_t kLongestText = 200;  // In characters.

void add_plain_values(Object& properties, const json::Value& written) {
  const Object* entries = written.get<Object>();
  if (!entries) return;
  for (const auto& [key, value] : *entries) {
    if (properties.size() >= kMostProperties) return;
    if (const std::string* text = value.get<std::string>()) {
      properties.emplace(key, first_characters(*text, kLongestText));
    } else if (value.get<bool>() || value.number()) {
      // Nulls, lists and nested objects are left out. get() gives a pointer, so a false is kept
      // too.
      properties.emplace(key, value);
    }
  }
}

// Any other value ranks 0 and so never replaces a confidence.
int rank_of(const json::Value& confidence) {
  return confidence == "high" ? 3 : confidence == "medium" ? 2 : confidence == "low" ? 1 : 0;
}

// 0 and false are known values, not gaps.
bool is_blank(const json::Value& value) {
  const std::string* text = value.get<std::string>();
  return value.is_null() || (text && trim(*text).empty());
}

}  // namespace

Object entity_properties(const ExtractedEntity& entity) {
  Object properties;
  if (entity.description && !trim(*entity.description).empty()) {
    properties["description"] = first_characters(trim(*entity.description), kLongestText);
  }
  if (entity.confidence) properties["confidence"] = *entity.confidence;
  if (entity.normalized_value) properties["normalized_value"] = *entity.normalized_value;
  if (entity.amount) properties["amount"] = *entity.amount;
  if (entity.currency) properties["currency"] = *entity.currency;
  add_plain_values(properties, entity.properties);
  return properties;
}

Object relationship_properties(const ExtractedRelationship& relationship) {
  Object properties;
  add_plain_values(properties, relationship.properties);
  if (relationship.confidence) properties["confidence"] = *relationship.confidence;
  return properties;
}

Object merge_entity_properties(std::string_view stored, const Object& added) {
  const std::optional<json::Value> parsed = json::parse_if_json(stored);
  // Stored text that is not a JSON object counts as empty.
  Object merged = parsed && parsed->get<Object>() ? *parsed->get<Object>() : Object();
  for (const auto& [key, value] : added) {
    const auto known = merged.find(key);
    const bool is_new = known == merged.end();
    // Confidence goes by rank and ignores the limit: "high" (3) replaces "medium" (2), "low" (1)
    // does not. Another new key needs room among the 24, and a known one gives way only when it is
    // blank.
    const bool is_taken = key == "confidence" ? rank_of(value) > (is_new ? 0 : rank_of(known->second))
                          : is_new            ? merged.size() < kMostProperties
                                              : is_blank(known->second);
    if (is_taken) merged[key] = value;
  }
  return merged;
}

}  // namespace quorva
