#include "db/index/file_index.h"

#include <sqlite3.h>

#include <algorithm>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/task.h"
#include "base/text.h"
#include "db/index/search_index.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

// Metadata that was read in full has this version. Else only the path and the system could tell something.
constexpr int kMetadataVersion = 4;
constexpr int kPathOnly = 0;

// All that comes out of the file itself.
constexpr std::string_view kNothingRead =
    "content_hash = NULL, doc_type = NULL, summary = NULL, btime_epoch = NULL, img_width = NULL,"
    " img_height = NULL, exif_taken_epoch = NULL, gps_lat = NULL, gps_lon = NULL, camera_make = NULL,"
    " camera_model = NULL, content_created_epoch = NULL, content_created_source = NULL, page_count = NULL,"
    " word_count = NULL, doc_author = NULL, doc_title = NULL, mime = NULL, has_text_layer = NULL,"
    " ocr_used = NULL, sensitive_flags = NULL, meta_version = NULL";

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
          .download_host = text(18),
          .was_read = integer(19) != kNeverRead};
}

void store_metadata(const Connection& db, std::string_view path, const IndexMetadata& metadata,
                    int version = kMetadataVersion) {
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
          content_created_source = COALESCE(?15, content_created_source),
          meta_version = ?16
        WHERE file_path = ?1)sql",
      path, metadata.img_width, metadata.img_height, metadata.exif_taken_epoch, metadata.gps_lat,
      metadata.gps_lon, metadata.camera_make, metadata.camera_model, metadata.page_count, metadata.word_count,
      metadata.doc_author, metadata.doc_title, metadata.mime, created, created_source, version);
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

void note_unread_file(const Connection& db, std::string_view path, uint64_t mtime_epoch, uint64_t file_size) {
  const auto added = db.try_run(
      "INSERT OR IGNORE INTO file_index"
      " (file_path, space_id, last_indexed_at, mtime_epoch, file_size, extraction_version)"
      " VALUES (?, '', ?, ?, ?, ?)",
      path, stored_now(), mtime_epoch, file_size, kNeverRead);
  if (added == 1) return;
  try {
    if (!db.exists("SELECT 1 FROM file_index WHERE file_path = ? AND extraction_version = ?"
                   " AND (mtime_epoch != ? OR file_size != ?)",
                   path, kNeverRead, mtime_epoch, file_size))
      return;
    upsert_file_excerpt(db, path, "");  // The search knows words for a photo's place and date.
    forget_what_was_read(db, path, mtime_epoch, file_size);
  } catch (const DatabaseError&) {
    // Its row still tells that it has changed.
  }
}

bool forget_what_was_read(const Connection& db, std::string_view path, uint64_t mtime_epoch,
                          uint64_t file_size) {
  static const std::string sql = fmt::format(
      "UPDATE file_index SET mtime_epoch = ?, file_size = ?, extraction_version = ?, {} WHERE file_path = ?",
      kNothingRead);
  return db.run(sql, mtime_epoch, file_size, kNeverRead, path) > 0;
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
      "SELECT mtime_epoch, extraction_version FROM file_index WHERE file_path = ? AND extraction_version != "
      "?",
      [](const Row& row) {
        return IndexedVersion{unsigned_integer(row, 0), row.integer(1)};
      },
      path, kNeverRead);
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
            page_count, word_count, doc_author, mime, has_text_layer, sensitive_flags, download_host,
            extraction_version
          FROM file_index WHERE file_path = ?)sql",
        read_facts, path);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

int64_t fill_facts(Database& database, const std::vector<std::string>& paths, const FactReaders& readers,
                   const Run& run) {
  constexpr size_t kTogether = 200;  // Rows that wait for the disk once.
  struct Facts {
    std::string path;
    std::optional<int64_t> birth;
    int version = kMetadataVersion;
    IndexMetadata metadata;
  };
  int64_t filled = 0;
  for (size_t begin = 0; begin < paths.size() && !run.stopped(); begin += kTogether) {
    std::vector<Facts> facts;
    for (size_t place = begin; place < std::min(begin + kTogether, paths.size()); ++place) {
      const std::string& path = paths[place];
      if (run.stopped() || !file_facts_behind_links(path)) continue;
      const bool is_here = !is_cloud_placeholder(path);
      facts.push_back({path, birth_epoch(path), is_here ? kMetadataVersion : kPathOnly,
                       is_here ? readers.whole_file(path) : readers.without_opening(path)});
    }
    try {
      const Connection db(database);
      db.transaction([&] {
        for (const Facts& file : facts) {
          store_metadata(db, file.path, file.metadata, file.version);
          db.run("UPDATE file_index SET btime_epoch = COALESCE(?2, btime_epoch) WHERE file_path = ?1",
                 file.path, file.birth);
          if (file.metadata.doc_title) index_summary(db, file.path);
        }
      });
      filled += std::ssize(facts);
    } catch (const DatabaseError&) {
      // They stay candidates.
    }
  }
  return filled;
}

int64_t fill_missing_facts(Database& database, const std::string& folder, int64_t most,
                           const FactReaders& readers, const Run& run) {
  std::vector<std::string> paths;
  try {
    paths = Connection(database.beside())
                .all_readable(
                    "SELECT file_path FROM file_index WHERE file_path > ? AND file_path < ?"
                    " AND COALESCE(meta_version, 0) < ? ORDER BY random() LIMIT ?",
                    [](const Row& row) { return row.text(0); }, folder + "/", folder + "0", kMetadataVersion,
                    most);
  } catch (const DatabaseError&) {
    return 0;  // Another time.
  }
  const int64_t filled = fill_facts(database, paths, readers, run);
  if (filled > 0) log_info("[file_index] filled in what {} files tell about themselves", filled);
  return filled;
}

}  // namespace quorva
