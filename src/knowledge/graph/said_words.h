// What is said of an entity, apart for each account: for each team, and for the personal account. Of each
// field the newest word counts (last writer wins). Only these words go to a team, so what is said in one
// account says nothing in another. The row in `entities` shows them together: see joined_entities.h.
//
// Call the functions that write in a transaction.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "knowledge/graph/hlc.h"

namespace quorva {

inline constexpr std::string_view kPersonalAccount = "";  // Else it is the team's id.

// "life" is kLive or kDeleted, the others are as in `entities`.
inline constexpr std::string_view kName = "name", kKind = "kind", kProperties = "properties", kLife = "life";
inline constexpr std::string_view kLive = "live", kDeleted = "deleted";

struct Word {
  HlcStamp stamp;  // Of no time where it is as somebody's files say: then any correction is newer.
  std::string text;
  bool is_correction() const { return stamp.wall_ms > 0; }
};
std::string stamp_of_files(const std::string& entity_id);

using Words = std::map<std::string, Word, std::less<>>;  // By their fields.
Words words_of(const Connection& db, std::string_view account, std::string_view id);
std::string text_of(const Words& words, std::string_view field, std::string_view otherwise = "");
// Answers whether it is news: the newest word on this field.
bool say(const Connection& db, std::string_view account, std::string_view id, std::string_view field,
         const std::string& hlc, std::string_view text);

// Each computer makes its own ids, so a team has several for one entity. It knows it by the smallest of them,
// under which its words are. Nothing for an id that it has never heard of.
std::optional<std::string> id_in_team(const Connection& db, std::string_view team, std::string_view id);
// `read_name` is what the files of whoever told it first call it.
void meet_in_team(const Connection& db, std::string_view team, std::string_view id,
                  std::string_view read_name);
void join_in_team(const Connection& db, std::string_view team, std::string_view id, std::string_view other);
// Its own first, and at least one, which is empty where nobody has said it.
std::vector<std::string> read_names_in_team(const Connection& db, std::string_view team, std::string_view id);

// Pairs that the team calls the same, or that were read under one name: they are one.
std::vector<std::pair<std::string, std::string>> namesakes_in_team(const Connection& db,
                                                                   std::string_view team);

}  // namespace quorva
