#include "search/query/run_query.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "db/index/file_query.h"
#include "os/file_facts.h"
#include "search/index/file_matches.h"
#include "search/index/index_keeper.h"
#include "search/index/local_search.h"

namespace quorva::search {
namespace {

enum class Pass { kStrict, kRelaxed };

constexpr size_t kCandidatesPerHit = 6;
constexpr size_t kLeastCandidates = 60;
constexpr size_t kScannedPerCandidate = 4;
constexpr double kAgainstFilter = 0.45;

std::vector<std::string> terms_of(const FileQuery& query) {
  std::vector<std::string> terms = query.text;
  terms.insert(terms.end(), query.entities.begin(), query.entities.end());
  return terms;
}

Range time_range(const std::optional<DateRange>& bounds) {
  return bounds ? Range{bounds->start, bounds->end} : Range{};
}

FileQueryFilter scan_filter(const FileQuery& query, Pass pass) {
  FileQueryFilter filter;
  if (pass == Pass::kStrict) {
    filter.space = query.space;
    filter.extensions = query.ext;
  }
  filter.created = time_range(date_bounds(query.authored_after, query.authored_before));
  filter.modified = time_range(date_bounds(query.modified_after, query.modified_before));
  if (query.min_size_bytes) filter.size.from = row_limit(*query.min_size_bytes);
  if (query.max_size_bytes) filter.size.to = row_limit(*query.max_size_bytes);
  return filter;
}

std::vector<GraphFileHit> with_all_words(Database& database, std::string_view request, size_t most) {
  FileMatches matches = match_files(database, request, most);
  return matches.has_all_words ? std::move(matches.hits) : std::vector<GraphFileHit>();
}

// What the words find. Where that is nothing, the newest files that pass the filters.
std::vector<FileQueryHit> find_candidates(Database& database, const FileQuery& query,
                                          std::string_view request, size_t most, Pass pass) {
  std::vector<FileQueryHit> candidates;
  if (const std::vector<std::string> terms = terms_of(query); !terms.empty()) {
    const std::string together = fmt::to_string(fmt::join(terms, " "));
    for (const GraphFileHit& hit : top_weighted_terms({search_graph_and_files(database, together, most),
                                                       search_any_of(database, terms, most),
                                                       with_all_words(database, request, most)})) {
      candidates.push_back({hit.file_path, hit.score, {}});
    }
  }
  if (!candidates.empty() || !file_query_has_filters(query)) return candidates;

  // It goes on when so many of the files are gone that too few are left.
  for (size_t rows = kScannedPerCandidate * most;; rows *= 4) {
    const auto scanned = file_query_candidates(database, scan_filter(query, pass), rows);
    candidates.clear();
    for (const std::string& path : scanned) {
      if (file_facts_behind_links(path)) candidates.push_back({path, 1.0, {}});
    }
    if (scanned.size() < rows || candidates.size() >= most) break;
  }
  return candidates;
}

// A filter may be the model's own idea. So where it leaves something over, it hides no file that has all
// words of the person, but puts it further down.
void apply_filters(Database& database, const FileQuery& query, std::string_view request, size_t most,
                   std::vector<FileQueryHit>& hits) {
  const auto others = std::ranges::stable_partition(
      hits, [&](const FileQueryHit& hit) { return meets_hard_constraints(database, query, hit.path); });
  const bool keeps_others = others.begin() != hits.begin() && !others.empty() && !terms_of(query).empty();
  const std::vector<GraphFileHit> typed =
      keeps_others ? with_all_words(database, request, most) : std::vector<GraphFileHit>();
  const auto is_hidden = [&](const FileQueryHit& hit) {
    return std::ranges::find(typed, hit.path, &GraphFileHit::file_path) == typed.end();
  };
  for (FileQueryHit& hit : others) hit.score *= kAgainstFilter;
  hits.erase(std::remove_if(others.begin(), others.end(), is_hidden), hits.end());
}

std::vector<FileQueryHit> evaluate_file_query(Database& database, const FileQuery& query,
                                              std::string_view request, size_t limit, Pass pass) {
  const size_t most = std::max(kCandidatesPerHit * limit, kLeastCandidates);
  std::vector<FileQueryHit> hits = find_candidates(database, query, request, most, pass);
  if (pass == Pass::kStrict) apply_filters(database, query, request, most, hits);
  for (FileQueryHit& hit : hits) weigh_preferences(database, query, hit);
  std::ranges::stable_sort(hits, std::greater(), &FileQueryHit::score);
  if (hits.size() > limit) hits.resize(limit);
  return hits;
}

}  // namespace

FileQueryResult run_file_query(Database& database, const FileQuery& query, std::string_view request,
                               size_t limit) {
  probe_search_index(database);
  std::vector<FileQueryHit> hits = evaluate_file_query(database, query, request, limit, Pass::kStrict);
  const bool can_relax = !listed_query_keys(query, QueryKeys::kHard).empty() && !terms_of(query).empty();
  if (!hits.empty() || !can_relax) return {std::move(hits), false};
  return {evaluate_file_query(database, query, request, limit, Pass::kRelaxed), true};
}

}  // namespace quorva::search
