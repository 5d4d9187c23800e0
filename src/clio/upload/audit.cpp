/*
 * Keeps the records of uploads in two tables, one for those that Clio has yet to confirm and one
 * for the audit. An upload is noted in the first; confirm_upload carries it over to the second,
 * and forget_unconfirmed_upload drops it. The queries then tell by hash, path or matter what has
 * been sent. Database failures in the functions that run the SQL for callers leave through
 * or_throw with the step's name, whereas clio_previously_uploaded_paths turns an Error into an
 * empty answer.
 */
#include "clio/upload/audit.h"

#include "clio/api/failures.h"
#include "clio/upload/open_file.h"
#include "db/or_throw.h"

namespace quorva::clio {
namespace {

// The columns are read by position: their order must stay that of the SELECT in
// unconfirmed_uploads_of and of the fields of UnconfirmedUpload.
UnconfirmedUpload read_unconfirmed(const Row& row) {
  return {row.text(0), row.text(1), row.integer(2), row.integer(3),
          row.text(4), row.text(5), row.text(6),    row.text(7)};
}

// The matter to which this content went from this path.
std::optional<int64_t> clio_upload_matter_for(const Connection& db, std::string_view hash,
                                              std::string_view path, std::string_view account) {
  // Rows without an account match whoever asks, but sort last. With matter 5 under '' and matter 7
  // under "us/42", the account "us/42" gets 7 and "eu/9" gets 5.
  return db.first(
      "SELECT matter_id FROM clio_upload_audit WHERE file_hash = ? AND original_path = ?"
      " AND account IN ('', ?) ORDER BY account DESC",
      [](const Row& row) { return row.integer(0); }, hash, path, account);
}

std::optional<int64_t> matter_of_file(Database& db, const std::string& path, const std::string& account,
                                      const Run& run) {
  try {
    // A query by path alone is cheap, and spares opening and hashing files that were never sent.
    if (!was_anything_uploaded_from(db, path)) return std::nullopt;
    const std::string hash = OpenFile(path).sha256_hex(run);  // Before the database's lock is taken.
    return clio_upload_matter_for(db, hash, path, account);
  } catch (const Error&) {
    return std::nullopt;  // It is offered for upload, which looks again and tells what is wrong.
  }
}

}  // namespace

// Region and user are stored apart; confirm_upload joins them into the account when the row moves
// on.
void note_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload) {
  or_throw(kRecordsFailed, {{"step", "note upload"}}, [&] {
    db.run(
        "INSERT INTO clio_unconfirmed_uploads (file_hash, original_path, matter_id, clio_doc_id, "
        "version_uuid,"
        " region, clio_user_id, started_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        upload.file_hash, upload.original_path, upload.matter_id, upload.clio_doc_id, upload.version_uuid,
        upload.region, upload.clio_user_id, upload.started_at);
  });
}

// Hash, document and version pick the row. Where none matches, nothing is deleted and nothing
// thrown, so a second call does no harm.
void forget_unconfirmed_upload(const Connection& db, const UnconfirmedUpload& upload) {
  or_throw(kRecordsFailed, {{"step", "forget upload"}}, [&] {
    db.run(
        "DELETE FROM clio_unconfirmed_uploads WHERE file_hash = ? AND clio_doc_id = ? AND version_uuid = ?",
        upload.file_hash, upload.clio_doc_id, upload.version_uuid);
  });
}

void confirm_upload(const Connection& db, const UnconfirmedUpload& upload) {
  or_throw(kRecordsFailed, {{"step", "insert audit"}}, [&] {
    // One transaction, so that an end in between can't leave the upload in both tables or in
    // neither.
    db.transaction([&] {
      // A row with the same key is replaced, so confirming again doesn't fail on it. `uploaded_at`
      // gets the time when the upload started, not that of the confirmation.
      db.run(
          "INSERT OR REPLACE INTO clio_upload_audit (file_hash, original_path, matter_id, clio_doc_id,"
          " uploaded_at, account) VALUES (?, ?, ?, ?, ?, ?)",
          upload.file_hash, upload.original_path, upload.matter_id, upload.clio_doc_id, upload.started_at,
          upload.account());
      forget_unconfirmed_upload(db, upload);
    });
  });
}

// Oldest first. There can be several, as the same content may have been sent from several paths or
// to several matters.
std::vector<UnconfirmedUpload> unconfirmed_uploads_of(const Connection& db, std::string_view hash) {
  return or_throw(kRecordsFailed, {{"step", "query audit"}}, [&] {
    return db.all(
        "SELECT file_hash, original_path, matter_id, clio_doc_id, version_uuid, region, clio_user_id,"
        " started_at FROM clio_unconfirmed_uploads WHERE file_hash = ? ORDER BY started_at",
        read_unconfirmed, hash);
  });
}

std::vector<AuditedUpload> audited_uploads(const Connection& db, std::string_view hash, std::string_view path,
                                           int64_t matter_id) {
  return or_throw(kRecordsFailed, {{"step", "query audit"}}, [&] {
    // The comparison in ORDER BY yields 1 or 0, so DESC puts rows of this path first. For a.pdf
    // and matter 7, an upload of a.pdf to matter 5 comes before a newer one of b.pdf to matter 7;
    // one of b.pdf to matter 5 is left out. Accounts aren't filtered: the caller has to compare
    // them.
    return db.all(
        "SELECT matter_id, clio_doc_id, account FROM clio_upload_audit"
        " WHERE file_hash = ?1 AND (original_path = ?2 OR matter_id = ?3)"
        " ORDER BY original_path = ?2 DESC, uploaded_at DESC",
        [](const Row& row) {
          return AuditedUpload{row.integer(0), row.maybe_integer(1), row.text(2)};
        },
        hash, path, matter_id);
  });
}

bool was_anything_uploaded_from(const Connection& db, std::string_view path) {
  return or_throw(kRecordsFailed, {{"step", "query audit"}},
                  [&] { return db.exists("SELECT 1 FROM clio_upload_audit WHERE original_path = ?", path); });
}

// Matter and account play no part: it is enough that these bytes once went out from this path.
bool was_uploaded(const Connection& db, std::string_view hash, std::string_view path) {
  return or_throw(kRecordsFailed, {{"step", "query audit"}}, [&] {
    return db.exists("SELECT 1 FROM clio_upload_audit WHERE file_hash = ? AND original_path = ?", hash, path);
  });
}

// The answer has one element for each path, in the same order, so callers can match them by index.
// Without a connected account all are empty, and neither the database nor a file is read.
std::vector<std::optional<int64_t>> clio_previously_uploaded_paths(Database& db,
                                                                   const std::optional<ClioAuth>& connected,
                                                                   const std::vector<std::string>& paths,
                                                                   const Run& run) {
  std::vector<std::optional<int64_t>> matters;
  for (const std::string& path : paths)
    matters.push_back(connected ? matter_of_file(db, path, connected->account(), run) : std::nullopt);
  return matters;
}

}  // namespace quorva::clio
