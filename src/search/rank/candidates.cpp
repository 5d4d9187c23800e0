/*
 * Ranks files for an upload field in another program. The text around the field, with a date and
 * document terms from the facets, goes to the index search; each file found that still exists gets
 * its score multiplied for extension and version, and a note of when its content was last sent.
 * Sorting and cutting come last, since the factors can change the order. The records at the top
 * give the JSON names of the types.
 */
#include "search/rank/candidates.h"

#include <algorithm>
#include <chrono>

#include "base/paths.h"
#include "base/text.h"
#include "db/egress_log.h"
#include "db/index/file_index.h"
#include "os/file_facts.h"
#include "search/index/extensions.h"
#include "search/index/local_search.h"
#include "search/query/query_score.h"

namespace quorva::search {

// `context` alone has no default; the other fields are marked as defaulted.
const json::Record HandoffContext::record{
    "HandoffContext",
    json::field("context", &HandoffContext::context),
    json::field("identifiers", &HandoffContext::identifiers).defaulted(),
    json::field("facets", &HandoffContext::facets).defaulted(),
    json::field("destHost", &HandoffContext::dest_host).defaulted(),
    json::field("expectedExt", &HandoffContext::expected_ext).defaulted(),
};
const json::Record EarlierSend::record{
    "EarlierSend",
    json::field("destination", &EarlierSend::destination),
    json::field("sentAt", &EarlierSend::sent_at),
};
const json::Record HandoffCandidate::record{
    "HandoffCandidate",
    json::field("path", &HandoffCandidate::path),
    json::field("filename", &HandoffCandidate::filename),
    json::field("score", &HandoffCandidate::score),
    json::field("ext", &HandoffCandidate::ext),
    json::field("size", &HandoffCandidate::size),
    json::field("mtime", &HandoffCandidate::mtime),
    json::field("lastSent", &HandoffCandidate::last_sent).omit_empty(),
};

namespace {

// The expected extension is a preference and not a filter: a score of 0.8 becomes 1.0 with the
// right one and 0.68 with another.
constexpr double kRightExtension = 1.25;
constexpr double kWrongExtension = 0.85;

// The factors multiply: the right extension on a wrong version gives 1.25 × 0.4 = 0.5. Without an
// expected extension or facets, the respective factor stays 1.
double factor_for(const HandoffCandidate& file, const HandoffContext& request) {
  double factor = 1;
  const std::string expected = plain_extension(request.expected_ext.value_or(""));
  if (!expected.empty()) factor *= expected == file.ext ? kRightExtension : kWrongExtension;
  if (request.facets && names_wrong_version(file.filename, request.facets->exclude_terms))
    factor *= kWrongVersion;
  return factor;
}

std::optional<EarlierSend> earlier_send(Database& database, const std::string& path,
                                        const std::optional<std::string>& host) {
  try {
    // The lookup goes by content, so a file sent under another name is recognized too, provided
    // the index has its hash.
    const auto hash = indexed_file_content_hash(database, path);
    if (!hash) return std::nullopt;
    const auto last = last_egress_of_content(database, *hash, host);
    if (last) return EarlierSend{last->destination, last->sent_at};
  } catch (const DatabaseError&) {
    // The file is offered without this hint.
  }
  return std::nullopt;
}

// A time before 1970 is negative and would turn into a huge number when made unsigned, so it
// becomes 0.
uint64_t seconds_since_1970(WallTime time) {
  return std::max<int64_t>(std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count(), 0);
}

}  // namespace

std::vector<HandoffCandidate> handoff_rank(Database& database, const AskModel& ask, HandoffContext request,
                                           std::optional<uint64_t> wanted) {
  // 8 when the caller names no number, and at most 50.
  const size_t limit = std::min<uint64_t>(wanted.value_or(8), 50);
  // `request` is a copy, so the caller's facets stay untouched. There may be none even after this,
  // hence the next test.
  if (!request.facets) request.facets = handoff_facets_cached(database, ask, request.context);
  std::string typed = request.context;
  std::vector<std::string> terms;
  if (request.facets) {
    // A date already in the text is not added a second time.
    if (request.facets->date && typed.find(*request.facets->date) == typed.npos)
      typed += ' ' + *request.facets->date;
    terms = request.facets->doc_type_terms;
    if (request.facets->doc_type) terms.push_back(*request.facets->doc_type);
  }

  std::vector<HandoffCandidate> candidates;
  // Fetches twice as many as needed, and at least 20, because some files may be gone and a lower
  // one may rise: 0.7 × 1.25 = 0.875 beats 0.8 × 0.85 = 0.68.
  for (const GraphFileHit& hit :
       search_graph_and_files(database, typed, 2 * std::max<size_t>(limit, 10), terms)) {
    const auto facts = file_facts_behind_links(hit.file_path);
    if (!facts) continue;
    // The values must follow the order of the fields in HandoffCandidate.
    HandoffCandidate file{hit.file_path,
                          hit.file_name,
                          hit.score,
                          extension_of(hit.file_path),
                          facts->size,
                          seconds_since_1970(facts->modified),
                          earlier_send(database, hit.file_path, request.dest_host)};
    file.score *= factor_for(file, request);
    candidates.push_back(std::move(file));
  }
  // Stable, so files with equal scores keep the order of the search.
  std::ranges::stable_sort(candidates, std::greater(), &HandoffCandidate::score);
  if (candidates.size() > limit) candidates.resize(limit);
  return candidates;
}

}  // namespace quorva::search
