// The properties of entities and relationships: flat JSON objects, kept small whatever a model writes.
#pragma once

#include <string_view>

#include "json/value.h"
#include "knowledge/cards/card.h"

namespace quorva {

json::Value::Object entity_properties(const ExtractedEntity& entity);
json::Value::Object relationship_properties(const ExtractedRelationship& relationship);

// Fills the gaps of what is stored. A known value stays, and the confidence is never lowered.
json::Value::Object merge_entity_properties(std::string_view stored, const json::Value::Object& added);

}  // namespace quorva
