// Corrections of the graph that people made on other devices. They count like those made here: reading files
// never changes such an entity again. Whether a correction is newer than what is here, the caller has
// decided.
//
//   PulledEntities entities(db, node);   // In a transaction.
//   entities.write(...);
//   entities.remove(...);
//   entities.settle_names();             // Once, before the transaction ends.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "db/engine/database.h"
#include "knowledge/graph/joined_entities.h"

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

  // The row that a colleague's id stands for; whoever writes or removes it says that row's id.
  std::string meet(const std::string& id);
  std::string meet(const std::string& id, const std::string& hlc, const TeamWords& words);
  void write(const PulledEntity& entity);  // Adds it, changes it, or brings it back.
  // Leaves the stamp also for an entity that is unknown here, or an older edit that comes later would add it.
  void remove(const std::string& id, const std::string& hlc);
  // Earlier versions say no more of a merge than that the loser is deleted.
  void remove_perhaps_merged(const std::string& id, const std::string& hlc);

  // What files here say of an entity that somebody has deleted goes as well, unless a person here has edited
  // it.
  void forget_read(const std::string& kind, const std::string& fingerprint, const std::string& hlc);

  // Another device has found that these two are one. Answers whether that is news.
  bool join(const std::string& loser, const std::string& survivor);
  // So have we before, but a correction of this id has come after that.
  void tell_joined(const std::string& loser, const std::string& survivor);

  // Each device makes its own ids, so a pulled name is often one that another entity has. The two are joined,
  // as are two new names for one that was read. That waits until here, since two entities may have swapped
  // their names on the way.
  void settle_names();

 private:
  void claim_name(const std::string& id);
  void correct_what_was_read(const std::string& former_name);
  void join_here(const std::string& id, const std::string& other);
  void pass_on(const std::string& deleted, const std::string& name);
  void delete_what_was_read();

  const Connection& db_;
  const std::string team_;
  const std::string node_;
  std::set<std::string> written_;  // They have no `normalized_name` until their names are settled.
  std::set<std::string> merged_;
  std::set<std::string> former_names_;         // Normalized.
  std::map<std::string, std::string> rivals_;  // Those that are new here, with what we call the same.
  std::map<std::pair<std::string, std::string>, std::string>
      forgotten_;  // Kind and fingerprint, and the stamp.
};

}  // namespace quorva
