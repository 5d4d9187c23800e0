// How well one file meets a FileQuery, and why. What the index does not know of a file counts neither for nor
// against it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "search/query/date_words.h"
#include "search/query/file_query.h"

namespace quorva::search {

struct FileQueryHit {
  std::string path;
  double score = 0;
  std::vector<Sentence> reasons;
};

// From the start of the one date to the end of the other. A side that is absent or no date is open; nothing
// when both are.
std::optional<DateRange> date_bounds(const std::optional<std::string>& after,
                                     const std::optional<std::string>& before);

bool meets_hard_constraints(Database& database, const FileQuery& query, const std::string& path);

// A single word must be a whole word of the name: "draft" is not in "Lease-drafted.pdf".
bool names_wrong_version(std::string_view filename, const std::vector<std::string>& excluded_terms);
inline constexpr double kWrongVersion = 0.4;  // What such a file counts.

// Multiplies the hit's score by a factor for each preference that its file meets or misses. `has_typed_year`:
// the file has the year that the person typed, and needs no other date.
void weigh_preferences(Database& database, const FileQuery& query, FileQueryHit& hit,
                       bool has_typed_year = false);

}  // namespace quorva::search
