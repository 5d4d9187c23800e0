// Facets: what the model says the file is like that an upload field wants.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"
#include "search/model/brief_question.h"

namespace quorva::search {

struct HandoffFacets {
  std::optional<std::string> doc_type;      // "lease agreement"
  std::vector<std::string> doc_type_terms;  // Words that such a file is likely to hold.
  std::vector<std::string> identifiers;     // Names and numbers that pin the one matter.
  std::vector<std::string> exclude_terms;   // In a name they mark the wrong version.
  std::optional<std::string> date;
  static const json::Record record;
};

// From the cache when the same text was asked within 15 minutes. Whatever goes wrong gives no facets.
std::optional<HandoffFacets> handoff_facets_cached(Database& database, const AskModel& ask,
                                                   std::string_view text);

std::string handoff_context_hash(std::string_view text);  // The key in the cache.

}  // namespace quorva::search
