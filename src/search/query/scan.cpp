/*
 * Turns a query into one SQL statement over the file index and returns the paths it finds.
 * Conditions that a file must meet stand in the inner WHERE; each of the others adds a point to
 * `met`, by which the rows are sorted. The helpers before it bring the query's values into the
 * form that the statement compares with, and a null stands for "not asked for" throughout. The
 * placeholders are numbered, so the order of the bound values has to match the numbers in the SQL.
 */
#include "search/query/scan.h"

#include <algorithm>
#include <chrono>

#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "json/record.h"
#include "knowledge/graph/records.h"
#include "search/index/extensions.h"
#include "search/query/query_score.h"

namespace quorva::search {
namespace {

using Limit = std::optional<int64_t>;

// Both ends of a range, or none: SQL's BETWEEN needs both.
struct Ends {
  // Either both are null or both are set. The outer WHERE relies on this: it looks at the lower
  // ends alone to see whether a range was asked for.
  Limit from;
  Limit to;

  // The open side gets the widest value. With a greatest size of 10,000,000 and no least one,
  // `from` becomes INT64_MIN; left null, it would make the query look as if it had no size limit.
  Ends(Limit least, Limit most) : from(least), to(most) {
    if (most && !least) from = INT64_MIN;
    if (least && !most) to = INT64_MAX;
  }
  explicit Ends(std::optional<DateRange> time) {
    if (time) std::tie(from, to) = std::pair(time->start, time->end);
  }
};

// An absent number stays null, which turns its condition off, whereas a 0 would be compared with.
template <class Number>
Limit limit_of(const std::optional<Number>& number) {
  return number ? Limit(row_limit(*number)) : std::nullopt;
}

// As the index has the days that a document bears: "2024-03-01".
std::optional<std::string> day_of(Limit time) {
  // The statement compares days as texts, and these sort like dates only while each year has four
  // digits. An open end may lie far outside of that, so it is cut to this range first.
  constexpr int64_t kLastDay = 253'402'300'799;  // Of the year 9999.
  if (!time) return std::nullopt;
  return time_text(WallTime(std::chrono::seconds(std::clamp<int64_t>(*time, 0, kLastDay)))).substr(0, 10);
}

// The endings as a JSON list, because a statement has no other place for as many as there are.
std::optional<std::string> endings_of(const FileQuery& query) {
  std::vector<std::string> endings;
  for (const std::string& extension : query.ext) endings.push_back("." + plain_extension(extension));
  // Null rather than an empty list, for EXISTS over an empty list is false and would shut out
  // every file. The dot before each ending keeps "pdf" from fitting a name that merely ends in
  // these letters.
  return endings.empty() ? std::nullopt : std::optional(json::to_json_string(endings));
}

}  // namespace

// For a query with a period and a least width, a picture that meets both has `met` 2 and comes
// before those with 1; one with 0 is left out. Without such wishes, all that pass the inner WHERE
// are returned, up to `limit`.
std::vector<std::string> files_that_meet(const Connection& db, const FileQuery& query, size_t limit) {
  const std::string space(trim(query.space.value_or("")));
  // False counts as no wish, not as a wish for the opposite. Bound as 0, it would not be null, so
  // the outer WHERE would take it for a wish that no file can meet.
  const auto wish = [](const std::optional<bool>& is_wanted) {
    return is_wanted == true ? std::optional(1) : std::nullopt;
  };
  const Ends authored(date_bounds(query.authored_after, query.authored_before));
  const Ends modified(date_bounds(query.modified_after, query.modified_before));
  const Ends created(date_bounds(query.created_after, query.created_before));
  const Ends size(limit_of(query.min_size_bytes), limit_of(query.max_size_bytes));
  const Ends pages(query.min_pages, query.max_pages);
  const Ends words(query.min_words, query.max_words);
  const Ends widths(limit_of(query.min_width), std::nullopt);
  const Ends heights(limit_of(query.min_height), std::nullopt);
  const Ends document(date_bounds(query.content_date_after, query.content_date_before));
  try {
    // COALESCE around each comparison turns an unknown column into 0 points; a single null would
    // otherwise make the whole sum null and lose the points from the other columns.
    return db.all_readable(
        R"sql(
          SELECT file_path FROM (
            SELECT file_path, mtime_epoch,
              COALESCE(content_created_epoch BETWEEN ?7 AND ?8, 0) + COALESCE(mtime_epoch BETWEEN ?9 AND ?10, 0)
              + COALESCE(btime_epoch BETWEEN ?11 AND ?12, 0) + COALESCE(file_size BETWEEN ?13 AND ?14, 0)
              + COALESCE(page_count BETWEEN ?15 AND ?16, 0) + COALESCE(word_count BETWEEN ?17 AND ?18, 0)
              + COALESCE(img_width BETWEEN ?19 AND ?20, 0) + COALESCE(img_height BETWEEN ?21 AND ?22, 0)
              + COALESCE(instr(LOWER(COALESCE(camera_make, '') || ' ' || COALESCE(camera_model, '')), LOWER(?23)) > 0, 0)
              + COALESCE(instr(LOWER(doc_author), LOWER(?24)) > 0, 0)
              + COALESCE(instr(LOWER(download_host), LOWER(?25)) > 0, 0)
              + (?26 IS NOT NULL AND gps_lat IS NOT NULL AND gps_lon IS NOT NULL)
              + COALESCE(?27 AND sensitive_flags != 0, 0) + COALESCE(?28 AND has_text_layer = 0, 0)
              + (?29 IS NOT NULL AND EXISTS (
                  SELECT 1 FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
                  WHERE m.source_file_path = file_path AND e.kind = 'date' AND e.tombstone = 0
                    AND json_valid(e.properties) AND e.properties ->> '$.normalized_value' BETWEEN ?29 AND ?30)) AS met
            FROM file_index
            WHERE (?1 IS NULL OR space_id = ?1 OR file_path LIKE '%/' || ltrim(?1, '/') || '/%'
                OR file_path LIKE '%\' || ?1 || '\%')
              AND (?2 IS NULL OR EXISTS (SELECT 1 FROM json_each(?2) WHERE LOWER(file_path) LIKE '%' || value))
              AND (?3 IS NULL OR mime LIKE ?3 || '%')
              AND (?4 IS NULL OR img_width = ?4) AND (?5 IS NULL OR img_height = ?5))
          WHERE met > 0 OR COALESCE(?7, ?9, ?11, ?13, ?15, ?17, ?19, ?21, ?23, ?24, ?25, ?26, ?27, ?28, ?29) IS NULL
          ORDER BY met DESC, mtime_epoch DESC LIMIT ?6)sql",
        [](const Row& row) { return row.text(0); }, space.empty() ? std::nullopt : std::optional(space),
        endings_of(query), query.media_type, limit_of(query.width), limit_of(query.height), limit,
        authored.from, authored.to, modified.from, modified.to, created.from, created.to, size.from, size.to,
        pages.from, pages.to, words.from, words.to, widths.from, widths.to, heights.from, heights.to,
        query.camera, query.author, query.download_host, wish(query.has_location), wish(query.has_sensitive),
        wish(query.is_scanned), day_of(document.from), day_of(document.to));
  } catch (const DatabaseError& error) {
    // With an empty list, scan_files stops at once, and run_file_query goes on with what the words
    // have found.
    log_warn("[file_query] candidate scan failed: {}", error.what());
    return {};
  }
}

}  // namespace quorva::search
