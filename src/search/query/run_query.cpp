#include "search/query/run_query.h"

#include <algorithm>
#include <span>

#include "db/index/file_query.h"
#include "os/file_facts.h"
#include "search/index/file_matches.h"
#include "search/index/local_search.h"

namespace quorva::search {
namespace {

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

FileQueryFilter scan_filter(const FileQuery& query) {
  FileQueryFilter filter;
  filter.space = query.space;
  filter.extensions = query.ext;
  filter.created = time_range(date_bounds(query.authored_after, query.authored_before));
  filter.modified = time_range(date_bounds(query.modified_after, query.modified_before));
  if (query.min_size_bytes) filter.size.from = row_limit(*query.min_size_bytes);
  if (query.max_size_bytes) filter.size.to = row_limit(*query.max_size_bytes);
  return filter;
}

// The newest files that pass the filters. It goes on when so many of them are gone that too few are left.
std::vector<FileQueryHit> scan_files(Database& database, const FileQuery& query, size_t most) {
  std::vector<FileQueryHit> hits;
  for (size_t rows = kScannedPerCandidate * most;; rows *= 4) {
    const auto scanned = file_query_candidates(database, scan_filter(query), rows);
    hits.clear();
    for (const std::string& path : scanned) {
      if (file_facts_behind_links(path)) hits.push_back({path, 1.0, {}});
    }
    if (scanned.size() < rows || hits.size() >= most) return hits;
  }
}

bool is_among(std::span<const GraphFileHit> files, const FileQueryHit& hit) {
  return std::ranges::find(files, hit.path, &GraphFileHit::file_path) != files.end();
}

}  // namespace

FileQueryResult run_file_query(Database& database, const FileQuery& query, std::string_view request,
                               size_t limit) {
  const size_t most = std::max(kCandidatesPerHit * limit, kLeastCandidates);
  const std::vector<std::string> terms = terms_of(query);
  const bool has_words = !terms.empty() || !file_query_has_filters(query);
  FileQueryResult found;
  FileMatches typed;
  if (has_words) {
    for (const GraphFileHit& hit : search_graph_and_files(database, request, most, terms))
      found.hits.push_back({hit.file_path, hit.score, {}});
    typed = match_files(database, request, most);
  } else {
    found.hits = scan_files(database, query, most);
  }

  // A filter may be the model's own idea. So where it leaves something over, it hides no file that has all
  // words of the person, but puts it further down.
  const auto others = std::ranges::stable_partition(
      found.hits, [&](const FileQueryHit& hit) { return meets_hard_constraints(database, query, hit.path); });
  found.relaxed = has_words && !others.empty() && others.begin() == found.hits.begin();
  if (!found.relaxed) {
    const auto is_hidden = [&](const FileQueryHit& hit) {
      return !typed.has_all_words || !is_among(typed.hits, hit);
    };
    for (FileQueryHit& hit : others) hit.score *= kAgainstFilter;
    found.hits.erase(std::remove_if(others.begin(), others.end(), is_hidden), found.hits.end());
  }

  for (FileQueryHit& hit : found.hits) weigh_preferences(database, query, hit);
  std::ranges::stable_sort(found.hits, std::greater(), &FileQueryHit::score);
  // Whatever else the model thinks of, a file that is called as the person said comes first.
  std::ranges::stable_partition(found.hits, [&](const FileQueryHit& hit) {
    return is_among(std::span(typed.hits).first(typed.by_name), hit);
  });
  if (found.hits.size() > limit) found.hits.resize(limit);
  return found;
}

}  // namespace quorva::search
