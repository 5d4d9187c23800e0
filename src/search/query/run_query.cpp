#include "search/query/run_query.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "os/file_facts.h"
#include "search/index/file_matches.h"
#include "search/index/local_search.h"
#include "search/query/scan.h"

namespace quorva::search {
namespace {

constexpr size_t kCandidatesPerHit = 6;
constexpr size_t kLeastCandidates = 60;
constexpr size_t kScannedPerCandidate = 4;
constexpr double kAgainstFilter = 0.45;
constexpr double kAsWell = 0.8;        // Of another one's strength.
constexpr double kScanned = 0.5 / 61;  // Half as much as the first that words have found.

std::vector<std::string> terms_of(const FileQuery& query) {
  std::vector<std::string> terms = query.text;
  terms.insert(terms.end(), query.entities.begin(), query.entities.end());
  return terms;
}

// Those that meet most of the filters. It goes on when so many of them are gone that too few are left.
std::vector<FileQueryHit> scan_files(Database& database, const FileQuery& query, size_t most) {
  std::vector<FileQueryHit> hits;
  for (size_t rows = kScannedPerCandidate * most;; rows *= 4) {
    const auto scanned = files_that_meet(database, query, rows);
    hits.clear();
    for (const std::string& path : scanned) {
      if (file_facts_behind_links(path)) hits.push_back({path, kScanned, {}});
    }
    if (scanned.size() < rows || hits.size() >= most) return hits;
  }
}

bool has_preferences(FileQuery query) {
  query.ext.clear();
  query.space = query.media_type = std::nullopt;
  query.width = query.height = std::nullopt;
  return file_query_has_filters(query);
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
  FileMatches meant;
  if (has_words) {
    meant = match_files(database, request, most, terms);
    for (const GraphFileHit& hit : with_mentions(database, request, most, meant)) {
      const double strength = meant.match_of(hit.file_path).strength;
      found.hits.push_back({hit.file_path, hit.score * (strength > 0 ? strength : 1), {}});
    }
    typed = match_files(database, request, most);
  }
  const auto is_known = [&](std::string_view term) {
    return std::ranges::any_of(
        split(term, '|'), [&](std::string_view way) { return !match_files(database, way, 1).hits.empty(); });
  };
  // "Photo" stands in notes rather than in the photos of last summer. But of a xylophone no photo is any one.
  if (!has_words || (query.media_type && has_preferences(query) && std::ranges::all_of(terms, is_known))) {
    const std::vector<FileQueryHit> by_words = found.hits;
    for (FileQueryHit& hit : scan_files(database, query, most)) {
      if (std::ranges::find(by_words, hit.path, &FileQueryHit::path) == by_words.end())
        found.hits.push_back(std::move(hit));
    }
  }

  // A filter may be the model's own idea. So it hides only files beside which it lets through one that fits
  // as well, and has the same words of the person. The others it puts further down.
  const auto others = std::ranges::stable_partition(
      found.hits, [&](const FileQueryHit& hit) { return meets_hard_constraints(database, query, hit.path); });
  found.relaxed = has_words && !others.empty() && others.begin() == found.hits.begin();
  if (!found.relaxed) {
    std::vector<FileMatches::Match> let_through;
    const auto match_of = [&](const FileQueryHit& hit) {
      return FileMatches::Match{typed.match_of(hit.path).words, meant.match_of(hit.path).strength};
    };
    std::transform(found.hits.begin(), others.begin(), std::back_inserter(let_through), match_of);
    const auto is_hidden = [&](const FileQueryHit& hit) {
      const FileMatches::Match match = match_of(hit);
      return std::ranges::any_of(let_through, [&](const FileMatches::Match& other) {
        return other.strength >= kAsWell * match.strength && !(match.words & ~other.words);
      });
    };
    const auto shown = std::remove_if(others.begin(), others.end(), is_hidden);
    for (FileQueryHit& hit : std::span(others.begin(), shown)) hit.score *= kAgainstFilter;
    found.hits.erase(shown, found.hits.end());
  }

  // Of "price list 2026" the model makes a date, but what has the typed one need not bear another.
  const bool has_year = std::ranges::any_of(typed.words, &SearchWord::has_year);
  for (FileQueryHit& hit : found.hits)
    weigh_preferences(database, query, hit, has_year && typed.match_of(hit.path).is_then);
  std::ranges::stable_sort(found.hits, std::greater(), &FileQueryHit::score);
  std::ranges::stable_partition(
      found.hits, [&](const FileQueryHit& hit) { return !typed.match_of(hit.path).has_only_greater_amount; });
  // Whatever else the model thinks of, a file that is called as the person said comes first.
  std::ranges::stable_partition(found.hits, [&](const FileQueryHit& hit) {
    return is_among(std::span(typed.hits).first(typed.by_name), hit);
  });
  if (found.hits.size() > limit) found.hits.resize(limit);
  return found;
}

}  // namespace quorva::search
