// The published packs, their votes, and who has imported which version. `account` is the caller. An unknown
// id throws Refusal. Packs, votes and copies go with their account; a copy outlives the pack that it came
// from.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "service/http/steps.h"
#include "service/packs/shared_rule.h"

namespace quorva::service {

struct Pack {
  int64_t id = 0;
  std::string title;
  std::string description;
  std::string vertical;  // Its category.
  std::vector<std::string> tags;
  int64_t version = 0;
  int64_t rule_count = 0;
  std::string created_at;
  std::string updated_at;
  std::string creator_id;
  std::string creator_name;  // The first name alone.
  int64_t votes = 0;
  bool caller_voted = false;
  std::optional<int64_t> imported_version;  // By the caller.
  bool lacks_copies = false;  // The caller has deleted some of its rules since, and may import them again.

  bool has_update() const { return imported_version && *imported_version < version; }
};

void create_catalogue_tables(const Connection& db);

std::vector<Pack> best_packs(const Connection& db, const std::string& account);  // Most votes first.
std::vector<Pack> imported_packs(const Connection& db, const std::string& account);
std::vector<Pack> packs_of_creator(const Connection& db, const std::string& account,
                                   const std::string& creator);
Pack find_pack(const Connection& db, const std::string& account, const std::string& id);
std::vector<SharedRule> rules_of(const Connection& db, const Pack& pack);

void set_vote(const Connection& db, const std::string& account, const Pack& pack, bool is_for_it);

struct Listing {
  std::string title;
  std::string description;
  std::string vertical;
  std::vector<std::string> tags;
  std::vector<std::string> rule_ids;  // Of the caller's own rules.
  static const json::Record record;
};
// A title that the account has used makes the next version of that pack.
Steps<Pack> publish_pack(Database& database, const std::string& account, Listing listing);

// The ids of the caller's copies.
struct Imported {
  std::vector<std::string> added;      // New, or back after they were deleted.
  std::vector<std::string> refreshed;  // Replaced by a newer version.
  std::vector<std::string> unchanged;
};
// A rule that does the same as one of the caller's adds no copy: both would run.
Steps<Imported> import_pack(Database& database, const std::string& account, const Pack& pack);

}  // namespace quorva::service
