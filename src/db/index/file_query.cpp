#include "db/index/file_query.h"

#include "base/log.h"
#include "base/text.h"
#include "json/record.h"

namespace quorva {
namespace {

// The endings as a JSON list, because a statement has no other place for as many as there are.
std::optional<std::string> as_json_endings(const std::vector<std::string>& extensions) {
  if (extensions.empty()) return std::nullopt;
  std::vector<std::string> endings;
  for (std::string_view extension : extensions) {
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
  try {
    return db.all_readable(
        R"sql(
          SELECT file_path FROM file_index
          WHERE (?1 IS NULL OR space_id = ?1 OR file_path LIKE '%/' || ltrim(?1, '/') || '/%'
              OR file_path LIKE '%\' || ?1 || '\%')
            AND (?2 IS NULL OR EXISTS (SELECT 1 FROM json_each(?2) WHERE LOWER(file_path) LIKE '%' || value))
            AND (?3 IS NULL OR content_created_epoch >= ?3) AND (?4 IS NULL OR content_created_epoch <= ?4)
            AND (?5 IS NULL OR mtime_epoch >= ?5) AND (?6 IS NULL OR mtime_epoch <= ?6)
            AND (?7 IS NULL OR file_size >= ?7) AND (?8 IS NULL OR file_size <= ?8)
          ORDER BY mtime_epoch DESC LIMIT ?9)sql",
        [](const Row& row) { return row.text(0); }, space, as_json_endings(filter.extensions),
        filter.created.from, filter.created.to, filter.modified.from, filter.modified.to, filter.size.from,
        filter.size.to, limit);
  } catch (const DatabaseError& error) {
    log_warn("[file_query] candidate scan failed: {}", error.what());
    return {};
  }
}

}  // namespace quorva
