/*
 * Writes the audit lines as JSON into a file for the day of each line's timestamp, and deletes
 * files that have grown too old. append_clio_audit_log adds the program's version, turns the line
 * into text by its record and appends it; an Error on the way ends as a warning in the program's
 * log. prune_clio_audit_logs goes through the same folder and knows the files by the prefix and
 * suffix that appending gave them.
 */
#include "clio/upload/audit_log.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>

#include "base/clock.h"
#include "base/log.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/private_dir.h"
#include "os/system_error.h"

// This must stand before its first use, as C++ demands of a specialization. The two words are what
// is written to the files.
template <>
inline constexpr auto quorva::json::names_of<quorva::clio::AuditAction> = json::names<clio::AuditAction>(
    {{clio::AuditAction::kUpload, "upload"}, {clio::AuditAction::kFail, "fail"}});

namespace quorva::clio {
namespace fs = std::filesystem;

// These names are the keys in the files: a changed one would make new lines differ from those
// already written.
const json::Record ClioAuditLogLine::record{
    "ClioAuditLogLine",
    json::field("timestamp", &ClioAuditLogLine::timestamp),
    json::field("user_email", &ClioAuditLogLine::user_email),
    json::field("region", &ClioAuditLogLine::region),
    json::field("matter_id", &ClioAuditLogLine::matter_id),
    json::field("file_path", &ClioAuditLogLine::file_path),
    json::field("file_hash", &ClioAuditLogLine::file_hash),
    json::field("action", &ClioAuditLogLine::action),
    json::field("clio_doc_id", &ClioAuditLogLine::clio_doc_id),
    json::field("error", &ClioAuditLogLine::error),
    json::field("confidence", &ClioAuditLogLine::confidence),
    json::field("quorva_version", &ClioAuditLogLine::quorva_version),
};

namespace {

// Shared by writing and pruning. After a change here, files with the old names would no longer be
// pruned.
constexpr std::string_view kPrefix = "clio_audit_";
constexpr std::string_view kSuffix = ".jsonl";
constexpr std::chrono::days kKeptFor{90};

// The same on every system, so that a firm can say where its records lie.
fs::path clio_audit_dir() {
  return home_folder() / "Library" / "Application Support" / "Quorva";
}

// In one write, so that lines never interleave.
void append(const fs::path& file, const std::string& line) {
  make_private_dir(file.parent_path());
  // O_APPEND puts each write at the end of the file as it is at that moment, also with several
  // threads at work. The mode, read and write for the owner, counts only when the file is created.
  const FileDescriptor out(open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR));
  if (!out) throw system_error();
  if (const std::error_code error = write_all(out.get(), line + "\n")) throw Error(sentence_of(error));
}

bool has_expired(const fs::path& file) {
  const std::string name = file.filename();
  if (!name.starts_with(kPrefix) || !name.ends_with(kSuffix)) return false;
  const std::optional<FileFacts> facts = file_facts(file);
  // Age goes by the last write, not by the date in the name: a file last written 91 days ago goes,
  // one of 89 days stays. Links, folders and files without facts stay too.
  return facts && facts->kind == FileKind::kFile && facts->modified < wall_now() - kKeptFor;
}

}  // namespace

void append_clio_audit_log(ClioAuditLogLine line) {
  line.quorva_version = QUORVA_VERSION;
  try {
    // "{:.10}" keeps the first ten characters, so a timestamp of "2026-03-14T09:30:00Z" leads to
    // clio_audit_2026-03-14.jsonl. The timestamp must therefore begin with the date.
    append(clio_audit_dir() / fmt::format("{}{:.10}{}", kPrefix, line.timestamp, kSuffix),
           json::to_json_string(line));
  } catch (const Error& error) {
    log_warn("write audit log: {}", error.what());
  }
}

void prune_clio_audit_logs() {
  std::error_code unlisted, stays;  // There is no folder yet, or the next start tries again.
  // With an error code the constructor doesn't throw for a missing folder but gives the end
  // iterator, so the loop has no rounds.
  for (fs::directory_iterator entry(clio_audit_dir(), unlisted), end; entry != end;
       entry.increment(unlisted)) {
    if (has_expired(entry->path())) fs::remove(entry->path(), stays);
  }
}

}  // namespace quorva::clio
