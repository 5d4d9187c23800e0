/*
 * Turns a filter into one statement over file_index. Conditions in the inner WHERE leave rows out;
 * the others each add 0 or 1 to `met`, by which the rows are ranked. A wish that is absent is
 * bound as NULL, which switches its condition off. Rows that meet none drop out, unless no such
 * wish was made at all.
 */
#include "db/index/file_query.h"

#include "base/log.h"
#include "base/text.h"
#include "json/record.h"

namespace quorva {
namespace {

// The endings as a JSON list, because a statement has no other place for as many as there are.
std::optional<std::string> as_json_endings(const std::vector<std::string>& extensions) {
  // NULL switches the condition off, while an empty list would match no file.
  if (extensions.empty()) return std::nullopt;
  std::vector<std::string> endings;
  for (std::string_view extension : extensions) {
    // Turns "pdf", ".pdf" and "..PDF" alike into ".pdf". For a text without anything but dots the
    // search gives npos, and min() keeps remove_prefix within the text.
    extension.remove_prefix(std::min(extension.find_first_not_of('.'), extension.size()));
    endings.push_back("." + to_lower(extension));
  }
  return json::to_json_string(endings);
}

}  // namespace

std::vector<std::string> file_query_candidates(const Connection& db, const FileQueryFilter& filter,
                                               size_t limit) {
  std::optional<std::string_view> space;
  if (filter.space && !trim(*filter.space).empty()) space = trim(*filter.space);
  // A range with one end gets the other filled in, since BETWEEN with a NULL end can't hold. Sizes
  // up to 1000 become INT64_MIN to 1000, so 500 bytes count. The lower end must be there for
  // another reason: the last WHERE looks at it alone to see whether a range was asked for. With
  // both ends absent, both stay NULL.
  const auto from = [](const Range& range) {
    return range.from || !range.to ? range.from : std::optional<int64_t>(INT64_MIN);
  };
  const auto to = [](const Range& range) {
    return range.to || !range.from ? range.to : std::optional<int64_t>(INT64_MAX);
  };
  // False must become NULL, not 0: the last COALESCE takes whatever isn't NULL for a wish, and
  // would then drop all rows that meet nothing.
  const auto wish = [](bool is_wanted) { return is_wanted ? std::optional(1) : std::nullopt; };
  try {
    // COALESCE around the terms matters, because a single NULL would make the whole sum NULL. If 1
    // to 10 pages and a camera are asked for, a row with 5 pages and no camera gets 1 + 0 = 1 and
    // stays, behind those with 2. The limit cuts after this sorting.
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
        [](const Row& row) { return row.text(0); }, space, as_json_endings(filter.extensions),
        filter.media_type, filter.width, filter.height, limit, from(filter.authored), to(filter.authored),
        from(filter.modified), to(filter.modified), from(filter.created), to(filter.created),
        from(filter.size), to(filter.size), from(filter.pages), to(filter.pages), from(filter.words),
        to(filter.words), from(filter.widths), to(filter.widths), from(filter.heights), to(filter.heights),
        filter.camera, filter.author, filter.host, wish(filter.has_location), wish(filter.has_sensitive),
        wish(filter.is_scanned), filter.first_day, filter.last_day);
  } catch (const DatabaseError& error) {
    log_warn("[file_query] candidate scan failed: {}", error.what());
    return {};
  }
}

}  // namespace quorva
