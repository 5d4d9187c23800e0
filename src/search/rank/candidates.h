// The files that fit best what another program asks for: a search with the request's words and its facets,
// weighed by extension and by words that mark a wrong version.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "search/rank/facets.h"

namespace quorva::search {

struct HandoffContext {
  std::string context;  // The text around an upload field.
  std::vector<std::string> identifiers;
  std::optional<HandoffFacets> facets;
  std::optional<std::string> dest_host;  // The site that will get the file.
  std::optional<std::string> expected_ext;
  static const json::Record record;
};

struct EarlierSend {
  std::string destination;
  std::string sent_at;
  static const json::Record record;
};

struct HandoffCandidate {
  std::string path;
  std::string filename;
  double score = 0;
  std::string ext;
  uint64_t size = 0;
  uint64_t mtime = 0;
  std::optional<EarlierSend> last_sent;  // Of the same content; to `dest_host` when there is one.
  static const json::Record record;
};

// Best first. The model makes the facets, unless the request brings them. Throws Error when the index cannot
// be asked.
std::vector<HandoffCandidate> handoff_rank(Database& database, const AskModel& ask, HandoffContext request,
                                           std::optional<uint64_t> limit);

}  // namespace quorva::search
