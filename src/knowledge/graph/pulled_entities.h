// Corrections of the graph that people made on other devices, for one team. They count like those made here:
// reading files never changes such an entity again. What is said here for others stays apart (said_words.h).
//
//   PulledEntities entities(db, team, node);   // In a transaction.
//   entities.write(...);
//   entities.remove(...);
//   entities.settle();                         // Once, before the transaction ends.
//
// Whatever takes a stamp answers whether it is news: a newer correction may have come before.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "db/engine/database.h"

namespace quorva {

struct PulledEntity {
  std::string id;
  std::string hlc;
  std::string kind;
  std::string name;
  std::string former_name;  // That was read. Empty when it is still the same.
  std::string properties;   // JSON.
  std::optional<std::set<std::string>> changed =
      {};  // Of these fields. Earlier versions don't say it: then all.
  // Of one that is new here:
  std::optional<std::string> source_file_path = {};
  std::string created_by = {};
};

class PulledEntities {
 public:
  // `node` is this device.
  PulledEntities(const Connection& db, std::string team, std::string node)
      : db_(db), team_(std::move(team)), node_(std::move(node)) {}

  bool write(const PulledEntity& entity);  // Adds it, changes it, or brings it back.
  bool remove(const std::string& id, const std::string& hlc);
  // Earlier versions say no more of a merge than that the loser is deleted.
  bool remove_perhaps_merged(const std::string& id, const std::string& hlc);

  // What files here say of an entity that somebody has deleted goes as well, unless a person here has edited
  // it.
  void forget_read(const std::string& kind, const std::string& fingerprint, const std::string& hlc);

  // Another device has found that these two are one. Answers whether that is news.
  bool join(const std::string& id, const std::string& other);

  // Each device makes its own ids, so a pulled entity is often one that we know. Such are joined now, when
  // all has come: two entities may have swapped their names on the way.
  void settle();

 private:
  std::string meet(const std::string& id, const std::string& read_name, const PulledEntity& entity = {});
  void join_namesakes();
  void join_here(const std::string& id, const std::string& other);
  void join_what_was_read(const std::string& id);
  void pass_on(const std::string& deleted);
  void delete_what_was_read();

  const Connection& db_;
  const std::string team_;
  const std::string node_;
  std::set<std::string> met_;
  std::set<std::string> late_;    // Corrected under an id that has been joined to another one.
  std::set<std::string> merged_;  // Perhaps.
  std::map<std::pair<std::string, std::string>, std::string>
      forgotten_;  // Kind and fingerprint, and the stamp.
};

}  // namespace quorva
