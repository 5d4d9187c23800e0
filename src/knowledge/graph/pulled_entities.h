// Corrections of the graph that people made on other devices. They count like those made here: reading files
// never changes such an entity again. Whether a correction is newer than what is here, the caller has
// decided.
//
//   PulledEntities entities(db, node);   // In a transaction.
//   entities.write(...);
//   entities.remove(...);
//   entities.settle_names();             // Once, before the transaction ends.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "db/engine/database.h"

namespace quorva {

struct PulledEntity {
  std::string id;
  std::string hlc;
  std::string kind;
  std::string name;
  std::string former_name;  // Empty unless this correction renames it.
  std::string properties;   // JSON.
  // Of one that is new here:
  std::optional<std::string> source_file_path;
  std::string created_by;
};

class PulledEntities {
 public:
  // From this team. `node` is this device.
  PulledEntities(const Connection& db, std::string team, std::string node)
      : db_(db), team_(std::move(team)), node_(std::move(node)) {}

  void write(const PulledEntity& entity);  // Adds it, changes it, or brings it back.
  // Leaves the stamp also for an entity that is unknown here, or an older edit that comes later would add it.
  void remove(const std::string& id, const std::string& hlc);

  // Each device makes its own ids, so a pulled name is often one that another entity has. The two are merged.
  // That waits until here, since two entities may have swapped their names on the way.
  void settle_names();

 private:
  void claim_name(const std::string& id, const std::string& name);
  void correct_what_was_read(const std::string& former_name);
  void merge(const std::string& survivor, const std::string& loser);
  void pass_on(const std::string& deleted, const std::string& name);

  const Connection& db_;
  const std::string team_;
  const std::string node_;
  std::set<std::string> written_;  // They have no `normalized_name` until their names are settled.
  std::set<std::string> removed_;
  std::set<std::string> former_names_;  // Normalized.
};

}  // namespace quorva
