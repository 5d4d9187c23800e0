/*
 * Turns typed text into FTS5 expressions by making each run of blanks and operator signs one
 * space.
 */
#include "knowledge/graph/fts_query.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva {

std::string fts_query_text(std::string_view text) {
  static const FixedPattern kGaps(R"re([\s"%()*+:^{}~]+)re");
  const std::string valid = to_valid_utf8(text);
  return std::string(trim(kGaps->replace_all(valid, [](const PatternMatch&) { return " "; })));
}

std::string fts_plain_words(std::string_view text) {
  const std::string plain = fts_query_text(text);
  // cat OR (dog*) becomes "cat" "OR" "dog". Empty text is returned early, or it would become a
  // pair of quotes.
  return plain.empty() ? "" : fmt::format("\"{}\"", fmt::join(split(plain, ' '), "\" \""));
}

}  // namespace quorva
