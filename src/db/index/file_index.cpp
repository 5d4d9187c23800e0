#include "db/index/file_index.h"

#include <sqlite3.h>

#include <algorithm>
#include <span>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

// Metadata that was read in full has this version; 0 means
// that only the path and the system could tell something.
constexpr int kMetadataVersion = 2;

// Statements that may fail each for itself, with one wait for the disk.
template <class Body>
void try_together(const Connection& db, Body body) {
  try {
    db.transaction(body);
  } catch (const DatabaseError&) {
    // The index is made of the files. The next reading of them fills in what is missing now.
  }
}

uint64_t unsigned_integer(const Row& row, int column) {
  const int64_t value = row.integer(column);
  if (value < 0) throw UnreadableValue(SQLITE_MISMATCH, "the stored number is negative");
  return static_cast<uint64_t>(value);
}

// A value of another type counts as none.
template <class T>
std::optional<T> lenient(const Row& row, int column, std::optional<T> (Row::*read)(int) const) {
  try {
    return (row.*read)(column);
  } catch (const UnreadableValue&) {
    return std::nullopt;
  }
}

std::optional<std::string> camera_name(const std::optional<std::string>& make,
                                       const std::optional<std::string>& model) {
  if (make && model) return *make + " " + *model;
  return make ? make : model;
}

IndexedFileFacts read_facts(const Row& row) {
  const auto integer = [&](int column) { return lenient(row, column, &Row::maybe_integer); };
  const auto real = [&](int column) { return lenient(row, column, &Row::maybe_real); };
  const auto text = [&](int column) { return lenient(row, column, &Row::maybe_text); };
  const std::optional<int64_t> has_text_layer = integer(16);
  return {.file_size = integer(0).value_or(0),
          .mtime_epoch = integer(1).value_or(0),
          .btime_epoch = integer(2),
          .img_width = integer(3),
          .img_height = integer(4),
          .content_created_epoch = integer(5),
          .content_created_source = text(6),
          .exif_taken_epoch = integer(7),
          .gps_lat = real(8),
          .gps_lon = real(9),
          .camera = camera_name(text(10), text(11)),
          .page_count = integer(12),
          .word_count = integer(13),
          .doc_author = text(14),
          .mime = text(15),
          .has_text_layer = has_text_layer ? std::optional(*has_text_layer != 0) : std::nullopt,
          .sensitive_flags = integer(17),
          .download_host = text(18)};
}

void store_metadata(const Connection& db, std::string_view path, const IndexMetadata& metadata) {
  std::optional<int64_t> created;
  std::optional<std::string_view> created_source;
  if (metadata.content_created) {
    created = metadata.content_created->epoch;
    created_source = metadata.content_created->source;
  }
  db.run(
      R"sql(
        UPDATE file_index SET
          img_width = COALESCE(?2, img_width),
          img_height = COALESCE(?3, img_height),
          exif_taken_epoch = COALESCE(?4, exif_taken_epoch),
          gps_lat = COALESCE(?5, gps_lat),
          gps_lon = COALESCE(?6, gps_lon),
          camera_make = COALESCE(?7, camera_make),
          camera_model = COALESCE(?8, camera_model),
          page_count = COALESCE(?9, page_count),
          word_count = COALESCE(?10, word_count),
          doc_author = COALESCE(?11, doc_author),
          doc_title = COALESCE(?12, doc_title),
          mime = COALESCE(?13, mime),
          content_created_epoch = COALESCE(?14, content_created_epoch),
          content_created_source = COALESCE(?15, content_created_source)
        WHERE file_path = ?1)sql",
      path, metadata.img_width, metadata.img_height, metadata.exif_taken_epoch, metadata.gps_lat,
      metadata.gps_lon, metadata.camera_make, metadata.camera_model, metadata.page_count, metadata.word_count,
      metadata.doc_author, metadata.doc_title, metadata.mime, created, created_source);
}

// Each looks at every row there is.
template <class... Values>
std::vector<std::string> paths_to_fill(Database& database, std::string_view sql, const Values&... values) {
  try {
    return Connection(database.beside())
        .all_readable(
            sql, [](const Row& row) { return row.text(0); }, values...);
  } catch (const DatabaseError&) {
    return {};
  }
}

// Reads a fact of each file and stores it where there is one. The lock is free while files are read, and the
// disk is waited for once for many of them. Answers how many facts were stored.
template <class Read, class Store>
int64_t fill(Database& database, std::span<const std::string> paths, Read read, Store store) {
  constexpr size_t kTogether = 500;
  int64_t filled = 0;
  while (!paths.empty()) {
    const auto group = paths.first(std::min(kTogether, paths.size()));
    paths = paths.subspan(group.size());
    std::vector<std::invoke_result_t<Read, const std::string&>> facts;
    for (const std::string& path : group) facts.push_back(read(path));
    try {
      Connection db(database);
      filled += db.transaction([&] {
        int64_t stored = 0;
        for (size_t i = 0; i < group.size(); ++i) {
          if (facts[i]) stored += store(db, group[i], *facts[i]).value_or(0);
        }
        return stored;
      });
    } catch (const DatabaseError&) {
      // They are tried again at the next start.
    }
  }
  return filled;
}

}  // namespace

void upsert_indexed_file(const Connection& db, std::string_view path, std::string_view space_id,
                         uint64_t mtime_epoch, uint64_t file_size, int64_t extraction_version) {
  try_together(db, [&] {
    db.try_run(
        R"sql(
          INSERT INTO file_index
            (file_path, space_id, last_indexed_at, mtime_epoch, file_size, extraction_version)
          VALUES (?1, ?2, ?3, ?4, ?5, ?6)
          ON CONFLICT (file_path) DO UPDATE SET
            space_id = CASE WHEN ?2 = '' THEN file_index.space_id ELSE ?2 END,
            last_indexed_at = ?3, mtime_epoch = ?4, file_size = ?5, extraction_version = ?6)sql",
        path, space_id, stored_now(), mtime_epoch, file_size, extraction_version);
    db.try_run(
        R"sql(
          INSERT INTO file_search (path, name) VALUES (?, ?)
          ON CONFLICT (path) DO UPDATE SET name = excluded.name WHERE name != excluded.name)sql",
        path, search_name(path));
  });
}

void remove_indexed_file(const Connection& db, std::string_view path) {
  try_together(db, [&] {
    db.try_run("DELETE FROM file_index WHERE file_path = ?", path);
    db.try_run("DELETE FROM file_search WHERE path = ?", path);
  });
}

void rename_indexed_path(const Connection& db, std::string_view old_path, std::string_view new_path) {
  try_together(db, [&] {
    // Of a file that was there before only the name may be known.
    db.try_run(
        "DELETE FROM file_search WHERE path = ?2 AND ?1 != ?2"
        " AND EXISTS (SELECT 1 FROM file_search WHERE path = ?1)"
        " AND NOT EXISTS (SELECT 1 FROM file_index WHERE file_path = ?2)",
        old_path, new_path);
    db.try_run("UPDATE file_index SET file_path = ?2 WHERE file_path = ?1", old_path, new_path);
    db.try_run("UPDATE file_search SET path = ?2, name = ?3 WHERE path = ?1", old_path, new_path,
               search_name(new_path));
  });
}

void set_indexed_mtime(const Connection& db, std::string_view path, uint64_t mtime_epoch) {
  db.try_run("UPDATE file_index SET mtime_epoch = ?2 WHERE file_path = ?1", path, mtime_epoch);
}

void set_file_sensitivity(const Connection& db, std::string_view path, int64_t sensitive_flags,
                          std::optional<bool> has_text_layer, bool ocr_used) {
  db.try_run(
      R"sql(
        UPDATE file_index SET sensitive_flags = ?2, has_text_layer = COALESCE(?3, has_text_layer),
          ocr_used = ?4
        WHERE file_path = ?1)sql",
      path, sensitive_flags, has_text_layer, ocr_used);
}

void set_file_metadata(const Connection& db, std::string_view path, const IndexMetadata& metadata) {
  try {
    store_metadata(db, path, metadata);
  } catch (const DatabaseError&) {
    // The file keeps its old facts, and is read again at the next start.
  }
}

std::optional<IndexedVersion> indexed_file_version(const Connection& db, std::string_view path) {
  return db.first(
      "SELECT mtime_epoch, extraction_version FROM file_index WHERE file_path = ?",
      [](const Row& row) {
        return IndexedVersion{unsigned_integer(row, 0), row.integer(1)};
      },
      path);
}

std::optional<std::string> indexed_file_content_hash(const Connection& db, std::string_view path) {
  return db
      .first(
          "SELECT content_hash FROM file_index WHERE file_path = ?",
          [](const Row& row) { return row.maybe_text(0); }, path)
      .value_or(std::nullopt);
}

std::vector<IndexedFile> indexed_files_of_space(const Connection& db, std::string_view space_id) {
  try {
    return db.all_readable(
        "SELECT file_path, mtime_epoch FROM file_index WHERE space_id = ?",
        [](const Row& row) {
          return IndexedFile{row.text(0), unsigned_integer(row, 1)};
        },
        space_id);
  } catch (const DatabaseError&) {
    return {};
  }
}

bool is_indexed_in_space(const Connection& db, std::string_view path, std::string_view space) {
  const std::string_view wanted = trim(space);
  if (wanted.empty()) return true;
  try {
    if (db.exists("SELECT 1 FROM file_index WHERE file_path = ? AND space_id = ?", path, wanted)) return true;
  } catch (const DatabaseError&) {
    // Its path tells, too.
  }
  if (wanted.starts_with('/')) return path.starts_with(wanted) && path.substr(wanted.size()).starts_with('/');
  const std::string folder = to_lower(wanted);
  return std::ranges::any_of(path_parts(path),
                             [&](const PathPart& part) { return to_lower(part.text) == folder; });
}

std::optional<IndexedFileFacts> file_metadata_row(const Connection& db, std::string_view path) {
  try {
    return db.first(
        R"sql(
          SELECT file_size, mtime_epoch, btime_epoch, img_width, img_height, content_created_epoch,
            content_created_source, exif_taken_epoch, gps_lat, gps_lon, camera_make, camera_model,
            page_count, word_count, doc_author, mime, has_text_layer, sensitive_flags, download_host
          FROM file_index WHERE file_path = ?)sql",
        read_facts, path);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

int64_t backfill_birth_times(Database& database, int64_t limit) {
  const std::vector<std::string> paths = paths_to_fill(
      database, "SELECT file_path FROM file_index WHERE btime_epoch IS NULL ORDER BY random() LIMIT ?",
      limit);
  const int64_t filled =
      fill(database, paths, birth_epoch, [](const Connection& db, std::string_view path, int64_t birth) {
        return db.try_run("UPDATE file_index SET btime_epoch = ?2 WHERE file_path = ?1", path, birth);
      });
  if (!paths.empty()) {
    log_info("[file_index] btime backfill: {} of {} pending rows filled", filled, paths.size());
  }
  return filled;
}

int64_t backfill_image_dimensions(Database& database, int64_t limit, const ReadImageSize& read_size) {
  constexpr std::string_view sql = R"sql(
    SELECT file_path FROM file_index
    WHERE img_width IS NULL AND (meta_version IS NULL OR meta_version < ?2)  -- Else it was read in full.
      AND (LOWER(file_path) LIKE '%.png' OR LOWER(file_path) LIKE '%.jpg' OR LOWER(file_path) LIKE '%.jpeg')
    ORDER BY random() LIMIT ?1)sql";
  const std::vector<std::string> paths = paths_to_fill(database, sql, limit, kMetadataVersion);
  const int64_t filled =
      fill(database, paths, read_size, [](const Connection& db, std::string_view path, ImageSize size) {
        return db.try_run("UPDATE file_index SET img_width = ?2, img_height = ?3 WHERE file_path = ?1", path,
                          size.width, size.height);
      });
  if (!paths.empty()) {
    log_info("[file_index] dimension backfill: {} of {} candidate images filled", filled, paths.size());
  }
  return filled;
}

int64_t backfill_file_metadata(Database& database, int64_t limit, const MetadataReaders& readers) {
  const std::vector<std::string> paths =
      paths_to_fill(database,
                    "SELECT file_path FROM file_index WHERE meta_version IS NULL OR meta_version < ?2 "
                    "ORDER BY random() LIMIT ?1",
                    limit, kMetadataVersion);
  int64_t in_full = 0;
  int64_t path_only = 0;
  for (const std::string& path : paths) {
    std::error_code unreachable;
    if (!std::filesystem::exists(path, unreachable)) continue;
    const bool local = !is_cloud_placeholder(path);
    const IndexMetadata metadata = local ? readers.whole_file(path) : readers.without_opening(path);
    try {
      Connection db(database);
      db.transaction([&] {
        store_metadata(db, path, metadata);
        db.run("UPDATE file_index SET meta_version = ?2 WHERE file_path = ?1", path,
               local ? kMetadataVersion : 0);
      });
      ++(local ? in_full : path_only);
    } catch (const DatabaseError&) {
      // Stays a candidate.
    }
  }
  if (!paths.empty()) {
    log_info("[file_index] metadata backfill: {} of {} read in full, {} path-only (bytes not local)", in_full,
             paths.size(), path_only);
  }
  return in_full + path_only;
}

}  // namespace quorva
