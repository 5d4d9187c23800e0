/*
 * Tells what is known of a file, going from the best source to the poorest: a stored summary, then
 * the indexed excerpt, then, in read_file_summary_raw only, the beginning of the file itself. Each
 * step that finds nothing or fails gives way to the next or to an empty answer. The entity names
 * come from the mentions in the graph, apart from these steps.
 */
#include "knowledge/graph/file_summary.h"

#include <algorithm>

#include "base/paths.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "os/file_content.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr int kMostEntities = 20;
constexpr size_t kLongSummary = 1000;  // In characters.
constexpr size_t kShortSummary = 300;
constexpr size_t kReadBytes = 4096;

// The cut comes before the trim, so blanks at the start use up part of the limit. Text with
// nothing but blanks in that part counts as none.
std::optional<std::string> first_words(std::string_view text, size_t characters) {
  text = trim(first_characters(text, characters));
  return text.empty() ? std::nullopt : std::optional(std::string(text));
}

// No row, a NULL in the column and a failed query all end as nullopt; value_or takes away the
// outer of the two optionals.
std::optional<std::string> text_in(const Connection& db, std::string_view sql, std::string_view path) {
  try {
    return db
        .first(
            sql, [](const Row& row) { return row.maybe_text(0); }, path)
        .value_or(std::nullopt);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

// Only the excerpt is cut to the given length; a summary that isn't blank is returned whole,
// without the blanks around it.
std::optional<std::string> stored_summary(const Connection& db, std::string_view path, size_t excerpt) {
  const auto summary = text_in(db, "SELECT summary FROM file_index WHERE file_path = ?", path);
  if (!trim(summary.value_or("")).empty()) return std::string(trim(*summary));
  return first_words(text_in(db, "SELECT excerpt FROM file_search WHERE path = ?", path).value_or(""),
                     excerpt);
}

bool is_plain_text(std::string_view path) {
  const std::string extension = to_lower(name_extension(last_name(path).value_or("")));
  constexpr std::string_view kPlainTexts[] = {"txt", "csv", "log", "md", "markdown"};
  return std::ranges::find(kPlainTexts, extension) != std::end(kPlainTexts);
}

}  // namespace

std::vector<PromptEntityRef> file_entity_names(const Connection& db, std::string_view path) {
  try {
    // json_valid guards the ->> operator, which raises an error on malformed JSON. A missing or
    // unfamiliar confidence ranks as 3, behind "low", and equal ranks go by name.
    return db.all_readable(
        R"sql(
          SELECT e.name, e.kind
          FROM entities e JOIN entity_mentions m ON m.entity_id = e.id
          WHERE m.source_file_path = ? AND e.tombstone = 0
          ORDER BY
            CASE CASE WHEN json_valid(e.properties) THEN e.properties ->> '$.confidence' END
              WHEN 'high' THEN 0 WHEN 'medium' THEN 1 WHEN 'low' THEN 2 ELSE 3
            END,
            e.name
          LIMIT ?)sql",
        [](const Row& row) {
          return PromptEntityRef{row.text(0), row.text(1)};
        },
        kg_path::key(path), kMostEntities);
  } catch (const DatabaseError&) {
    return {};
  }
}

std::optional<std::string> read_file_summary(const Connection& db, std::string_view path) {
  return stored_summary(db, path, kLongSummary);
}

FileSummaryRead read_file_summary_raw(Database& database, std::string_view path) {
  if (auto stored = stored_summary(database, path, kShortSummary)) return {std::move(stored), false};
  if (!is_plain_text(path)) return {};
  if (is_cloud_placeholder(path)) return {std::nullopt, true};
  try {
    // Cutting first could split a personal detail at the edge, so that the scrubber no longer
    // recognized what is left of it. 300 code points take at most 1200 bytes in UTF-8, so the 4096
    // read leave room beyond the cut.
    const std::string beginning = scrub_pii(read_beginning(path, kReadBytes)).text;  // Before the cut.
    return {first_words(beginning, kShortSummary), false};
  } catch (const Error&) {
    return {};
  }
}

}  // namespace quorva
