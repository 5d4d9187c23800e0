// The stamp on a change of the graph, by which devices agree on the order of changes, and the event that
// carries the change to them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

struct EditStamp {
  std::string node_id;  // This device, or "local" when it has no id.
  std::string hlc;      // See hlc.h.
  std::string now;
};
std::string own_node_id();  // Reads it from the disk: ask before the database is locked.
// One for a whole edit, made in its transaction.
EditStamp make_edit_stamp(const Connection& db, const std::string& node);

struct GraphChange {
  std::string_view operation;    // "create", "update" or "delete".
  std::string_view target_type;  // "entity" or "relationship".
  std::string_view target_id;
  std::optional<std::string> payload;  // JSON.
};
// For this team, and no other ever gets it; for nobody when it is empty.
void record_sync_event(const Connection& db, const EditStamp& stamp, const std::string& team,
                       const GraphChange& change);
// Two of a team's ids are one: from now on, and for all its members.
void tell_joined(const Connection& db, const std::string& node, const std::string& team,
                 const std::string& id, const std::string& other);

}  // namespace quorva
