// What one entity has to do with others, and which files say so.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

// Not stored: people, organizations and places that the same files name.
inline constexpr const char* kAppearsWith = "appears_with";

enum class RelationDirection { kBoth, kIn, kOut };  // In the order in which they are listed.
template <>
inline constexpr auto json::names_of<RelationDirection> = json::names<RelationDirection>(
    {{RelationDirection::kBoth, "both"}, {RelationDirection::kIn, "in"}, {RelationDirection::kOut, "out"}});

struct EntityRelation {
  std::string other_id;
  std::string other_name;
  std::string other_kind;
  std::string relation_kind;
  RelationDirection direction{};
  int64_t corroboration = 0;              // Files that say so; statements without a file count as one.
  std::vector<std::string> sample_files;  // At most three.
  static const json::Record record;
};

// Its stored relationships, and kAppearsWith for whoever else shares two files or more with it. By the
// other's name. Empty for an unknown id.
std::vector<EntityRelation> entity_relations(const Connection& db, std::string_view id);

}  // namespace quorva
