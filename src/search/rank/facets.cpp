#include "search/rank/facets.h"

#include <fmt/format.h>

#include <chrono>

#include "base/siphash.h"
#include "base/text.h"
#include "db/handoff_store.h"
#include "search/rank/facet_prompt.h"

namespace quorva::search {

const json::Record HandoffFacets::record{
    "HandoffFacets",
    json::field("docType", &HandoffFacets::doc_type).defaulted(),
    json::field("docTypeTerms", &HandoffFacets::doc_type_terms).defaulted(),
    json::field("identifiers", &HandoffFacets::identifiers).defaulted(),
    json::field("excludeTerms", &HandoffFacets::exclude_terms).defaulted(),
    json::field("date", &HandoffFacets::date).defaulted(),
};

std::optional<HandoffFacets> handoff_facets_cached(Database& database, const AskModel& ask,
                                                   std::string_view text) {
  constexpr std::chrono::minutes kMostAge{15};
  if (trim(text).empty()) return std::nullopt;
  const std::string key = handoff_context_hash(text);
  if (auto cached = read_reply<HandoffFacets>(get_facet_cache(database, key, kMostAge).value_or("")))
    return cached;

  const auto facets = read_reply<HandoffFacets>(ask(kUploadFieldPrompt, std::string(text)).value_or(""));
  if (facets) put_facet_cache(database, key, json::to_json_string(*facets));
  return facets;
}

std::string handoff_context_hash(std::string_view text) {
  return fmt::format("p{:016x}", siphash_1_3(std::string(text) + '\xff'));
}

}  // namespace quorva::search
