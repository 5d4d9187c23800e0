// A person's corrections of the knowledge graph. Each is one transaction, leaves a sync event, and marks the
// entity as theirs: reading files never changes it again, nor brings a deleted one back.
//
// A correction is meant for the team that was chosen when the person began it, and pages name that one:
// another may have been chosen meanwhile. An empty team is the personal account, none is the present one.
//
// Both throw kEntityNotFound for an entity that is unknown or deleted.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/phrase.h"
#include "knowledge/graph/records.h"

namespace quorva {

// What is absent stays as it is.
struct EntityEdit {
  std::string id;
  std::optional<std::string> kind;
  std::optional<std::string> name;
  std::optional<json::Value> properties;
  std::optional<std::string> visibility;
  std::optional<bool> join_namesake;  // The entity that has the new name is the same one.
  std::optional<std::string> team;    // For which it is meant: see below.
  static const json::Record record;
};

inline constexpr Phrase kEntityNameTaken{
    "entity.name_taken",
    "An entity with that name already exists. Edit that one, or delete this one instead."};

// Refuses a name that another entity has, unless they are to be joined.
EntityRecord update_entity(Database& database, const EntityEdit& edit);

// Its row stays as a tombstone, which hides its mentions and relationships: a colleague may bring it back.
void delete_entity(Database& database, const std::string& id, const std::optional<std::string>& team = {});
// The same for a colleague's deletion, in the caller's transaction.
void delete_entity_as(const Connection& db, const std::string& id, const std::string& hlc);

}  // namespace quorva
