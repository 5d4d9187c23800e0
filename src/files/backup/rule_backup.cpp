/*
 * Packs copies of a run's files into one zip archive that ends with a manifest. The files are
 * first filtered and their deepest shared folder is found, since names in the archive are relative
 * to it. Size and folder are checked before anything is written. Each file is then read once, in
 * pieces that go to both the archive and a hash. The archive gets its final name only after it was
 * written and flushed, so a stopped or failed run leaves none under that name.
 */
#include "files/backup/rule_backup.h"

#include <sys/stat.h>
#include <xxhash.h>

#include <map>

#include "base/error.h"
#include "base/log.h"
#include "base/paths.h"
#include "files/backup/backup_manifest.h"
#include "files/backup/backup_phrases.h"
#include "files/backup/backups.h"
#include "files/backup/session_ids.h"
#include "files/backup/zip_writer.h"
#include "files/move/new_file.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "files/read/content.h"
#include "os/file_facts.h"
#include "os/file_tags.h"
#include "os/private_dir.h"
#include "os/remove.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr uint64_t kMega = 1024 * 1024;
// Applied twice: to the sum of the sizes before the start, and to each single file while it is
// read.
constexpr uint64_t kLargestBackup = 500 * kMega;

struct Contents {
  std::vector<std::string> files;  // Without links in their paths: a restore follows none out of its folder.
  uint64_t size = 0;
  fs::path folder;  // That holds them all.
};

Contents contents_of(const std::vector<fs::path>& files) {
  Contents contents;
  std::map<std::string, fs::path> real_folders;
  for (const fs::path& file : files) {
    const auto details = own_file_details(file);
    if (!details || details->kind != FileKind::kFile || details->is_cloud_placeholder) continue;
    const auto [known, is_new] = real_folders.try_emplace(file.parent_path());
    fs::path& folder = known->second;
    // Links are resolved once for each parent folder. An empty answer stays in the map, so the
    // other files of that folder are skipped too.
    if (is_new) folder = resolve_links(known->first);
    if (folder.empty()) continue;
    if (contents.folder.empty()) contents.folder = folder;
    // Climbs until the shared folder holds this one as well: after /a/b/c, a file in /a/b/d makes
    // it /a/b. A folder seen before is already inside, so only new ones are checked.
    while (is_new && !is_within(folder.native(), contents.folder.native()))
      contents.folder = contents.folder.parent_path();
    contents.files.push_back(folder / file.filename());
    contents.size += details->size;
  }
  return contents;
}

// Answers its line in the manifest; nothing when it can't be read to its end.
std::optional<json::Value> store(ZipWriter& zip, const std::string& file, const std::string& name,
                                 std::vector<char>& buffer, const Run& run) {
  const FileDescriptor in = open_content(file);
  struct stat facts {};
  if (!in || fstat(in.get(), &facts) != 0) return std::nullopt;
  const std::unique_ptr<XXH64_state_t, decltype(&XXH64_freeState)> hash(XXH64_createState(), XXH64_freeState);
  XXH64_reset(hash.get(), 0);
  const WallTime modified(std::chrono::seconds(facts.st_mtim.tv_sec) +
                          std::chrono::nanoseconds(facts.st_mtim.tv_nsec));
  zip.begin({name, modified, facts.st_mode & 0777});
  uint64_t size = 0;
  // A piece shorter than the buffer is the last. With 256 KiB a file of 600 KiB comes as 256, 256
  // and 88; one of exactly 256 KiB needs a second, empty piece to end.
  for (bool is_more = true; is_more;) {
    const auto piece = read_piece(in.get(), buffer);
    if (!piece || run.stopped() || size > kLargestBackup) return std::nullopt;  // It may still be growing.
    zip.add(*piece);
    XXH64_update(hash.get(), piece->data(), piece->size());
    size += piece->size();
    is_more = piece->size() == buffer.size();
  }
  zip.end();
  json::Value::Object line{
      {"hash", fmt::format("{:016x}", XXH64_digest(hash.get()))}, {"path", name}, {"size", size}};
  if (const auto tags = read_file_tags(file); !tags.empty())  // A zip has no place for them.
    line["tags"] = json::Value::Array(tags.begin(), tags.end());
  return line;
}

// False when there is nothing to keep.
bool write_archive(int descriptor, const Contents& contents, const std::string& session_id, const Run& run) {
  ZipWriter zip(descriptor);
  std::vector<char> buffer(256 * 1024);
  json::Value::Array stored;
  for (const std::string& file : contents.files) {
    // The 1 is for the slash: /a/b/c/x.txt under /a/b becomes c/x.txt.
    const std::string name = file.substr(contents.folder.native().size() + 1);
    // A person's own file with the manifest's name, right in the shared folder, gets "./" in
    // front, or two entries would have the same name.
    auto line = store(zip, file, name == kBackupManifest ? "./" + name : name, buffer, run);
    // A stop also makes store() answer nothing, so it is checked before the file could count as
    // unread.
    if (run.stopped()) return false;
    if (line) stored.push_back(std::move(*line));
  }
  if (const size_t unread = contents.files.size() - stored.size())
    log_warn("Backup: failed to read {} file(s)", unread);
  if (stored.empty()) return false;

  json::Value::Object manifest{{"file_count", stored.size()},
                               {"folder_path", contents.folder.native()},
                               {"kind", "automation"},
                               {"session_id", session_id},
                               {"timestamp", time_text(wall_now())},
                               {"total_size_bytes", contents.size}};
  manifest["files"] = std::move(stored);
  // The manifest comes last because only now is it known which files could be read.
  zip.begin({std::string(kBackupManifest), wall_now()});
  zip.add(json::to_json_string_indented(json::Value(std::move(manifest))));
  zip.end();
  zip.finish();
  return true;
}

void throw_if(std::error_code error, const char* details) {
  if (error) throw Error(kBackupNotStored, {{"details", details}, {"cause", sentence_of(error)}});
}

}  // namespace

// Nothing means that there is no backup, be it for want of files, for size, for the folder or for
// a stop. Trouble with writing the archive's file throws instead.
std::optional<fs::path> create_rule_run_backup(const std::string& session_id,
                                               const std::vector<fs::path>& files, const Run& run) {
  const Contents contents = contents_of(files);
  if (contents.files.empty()) return std::nullopt;
  if (contents.size > kLargestBackup) {
    log_warn("Rule backup skipped: total size {}MB exceeds {}MB limit ({} files)", contents.size / kMega,
             kLargestBackup / kMega, contents.files.size());
    return std::nullopt;
  }
  if (classify_protected_folder(contents.folder)) {
    log_warn("Rule backup skipped: {} has no shared parent folder", session_id);
    return std::nullopt;
  }

  fs::path backup = rule_backups_dir() / (session_id + ".zip");
  if (file_facts(backup)) {  // Of an earlier run, whose entry this one goes on with.
    // A name of its own keeps the earlier archive, which holds other copies of the same entry.
    backup.replace_filename(fmt::format("{}{}{}.zip", session_id, kBackupPart, random_uuid()));
  }
  make_private_dir(backup.parent_path());
  NewFile file;
  throw_if(file.create_for(backup), "Failed to create backup zip");
  if (!write_archive(file.descriptor(), contents, session_id, run)) return std::nullopt;
  throw_if(file.flush(), "Failed to finalize backup zip");
  throw_if(file.give_name(backup), "Failed to finalize backup zip");
  return backup;
}

void drop_rule_run_backup(const fs::path& backup) {
  if (const std::error_code error = remove_name(backup))
    log_warn("A needless backup stays: {}", error.message());
}

}  // namespace quorva
