/*
 * Brings one changed file into the index in two steps. `index_without_reading` settles what it can
 * from the stored rows, the content hash or a file that has moved; an empty result means that the
 * file must be read. `read` then has the ingestion read it and writes the Space into the row that
 * this has left. Database errors end as kNotIndexed in both, so the caller can go on with its
 * rules.
 */
#include "spaces/watching/indexing.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "db/index/file_index.h"
#include "documents/text/readable_types.h"
#include "knowledge/reading/known_names.h"
#include "knowledge/reading/missing_facts.h"
#include "knowledge/reading/moved_files.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"
#include "spaces/watching/index_changes.h"

namespace quorva::spaces {
namespace {

FileState state_of(const ChangedFile& file) {
  return {file.path, file.facts.modified, file.facts.size};
}

// And not because text recognition has failed on it.
bool has_no_words(const ReadingRecord& reading) {
  return !reading.text_read && reading.outcome != ReadingOutcome::kError &&
         reading.outcome != ReadingOutcome::kTimeout;
}

}  // namespace

std::optional<FileIndexing::Outcome> FileIndexing::index_without_reading(const ChangedFile& file) {
  try {
    learn_names(file.space, {file.path});
    const std::optional<Outcome> outcome = outcome_without_reading(file);
    // Files without extractable text whose name is known get their facts read here, whatever the
    // outcome was, even when it is empty and a reading follows.
    if (is_text_extractable(file.path) || !is_name_known(db_, file.path)) return outcome;
    // Photos are found by when and where they were taken. Of a text its reading tells more.
    if (outcome == Outcome::kNotIndexed) forget_earlier_content(db_, state_of(file));
    read_facts_of(db_, file.path);
    return outcome;
  } catch (const DatabaseError& error) {
    log_warn("Watcher: failed to index a file ({}); running automations anyway", error.what());
    // Not an empty result, which would send the file on to be read.
    return Outcome::kNotIndexed;
  }
}

std::optional<FileIndexing::Outcome> FileIndexing::outcome_without_reading(const ChangedFile& file) {
  if (!is_indexable(file)) return Outcome::kNotIndexed;
  // Another Space or a re-index may have read it first.
  const bool is_known = is_indexed_as(db_, file.path, file.facts);
  // The same time and size can hide an edit. Such a file goes on; `adopt_time_of_same_content`
  // then turns it down because its time equals the stored one, so it can still reach the reading.
  if (is_known && !has_hidden_edit(db_, state_of(file))) return Outcome::kNotIndexed;
  // Asked before `wants_reading`, so a file that was only touched gets its new time even in a
  // Space where nothing is read.
  if (adopt_time_of_same_content(file)) return Outcome::kOnlyTouched;
  if (!wants_reading(file)) return Outcome::kNotIndexed;
  return follow_moved_file(db_, file.path, file.space.id) ? std::optional(Outcome::kIndexed) : std::nullopt;
}

bool FileIndexing::lacks_card(const ChangedFile& file) {
  return indexed_content(db_, file.path) == IndexedContent::kWordsOnly && wants_reading(file);
}

FileIndexing::Outcome FileIndexing::read(const ChangedFile& file, const Run& run) {
  try {
    return read_whole(file, run) ? Outcome::kIndexed : Outcome::kNotIndexed;
  } catch (const DatabaseError& error) {
    log_warn("Watcher: failed to index a file ({})", error.what());
    return Outcome::kNotIndexed;
  }
}

void FileIndexing::watcher_outcome_analytics(const Run& run) {
  // The tally is handed over and starts again from zero, so no reading is reported twice.
  ingestion_.track_reading(OcrLabel::kWatcher, std::exchange(tally_, {}), run);
}

void FileIndexing::learn_names(const Space& space, const std::vector<std::string>& paths) {
  if (!space.kg_ingest || !is_content_analysis_enabled(db_)) return;
  KnownNames names(db_, [&](const Connection&) { return spaces_.find(space.id).has_value(); });
  for (const std::string& path : paths) names.add(path);
  names.store();
}

bool FileIndexing::is_indexable(const ChangedFile& file) {
  const std::string& path = file.path;
  // A path that is not valid UTF-8 is turned away before anything is looked up or forgotten under
  // it.
  if (to_valid_utf8(path) != path) return false;
  if (file.facts.size == 0 || file.facts.size > kLargestReadFile) {
    // The file may have been readable before it was emptied or grew too large; it must not be
    // found by words that it no longer holds.
    forget_earlier_content(db_, state_of(file));
    return false;
  }
  const bool may_hold_text =
      is_text_extractable(path) || (is_ocr_candidate(path) && OcrConditions(db_).is_enabled);
  return may_hold_text && !is_cloud_placeholder(path);
}

bool FileIndexing::adopt_time_of_same_content(const ChangedFile& file) {
  const auto row = indexed_file_version(db_, file.path);
  // Content read by an older extraction is read again even if it is the same, so its time must not
  // be adopted.
  if (!row || row->extraction_version < kExtractionVersion) return false;
  if (std::cmp_equal(row->mtime_epoch, state_of(file).mtime)) return false;  // It was read a moment ago.
  const auto stored_hash = indexed_file_content_hash(db_, file.path);
  // The hash needs the file's content, so it comes after the checks that need only the row.
  // Without a stored hash there is nothing to compare.
  if (!stored_hash || stored_hash != file_content_hash(file.path)) return false;
  // Only the time changes. The next event with this time is then settled by `is_indexed_as`,
  // without another hash.
  set_indexed_mtime(db_, file.path, state_of(file).mtime);
  return true;
}

bool FileIndexing::wants_reading(const ChangedFile& file) {
  if (!file.space.kg_ingest || !is_content_analysis_enabled(db_)) return false;
  const OcrConditions ocr(db_);
  return !failures_suppress_retry(db_, state_of(file), ocr);
}

bool FileIndexing::read_whole(const ChangedFile& file, const Run& run) {
  const ReadingOrder order{OcrLabel::kWatcher, device_id_,
                           parse_extraction_hints(file.space.extraction_hints)};
  const IngestFileOutcome outcome = ingestion_.watcher_ingest_scope(file.path, order, run);
  const auto* summary = std::get_if<IngestSummary>(&outcome);
  if (summary) tally_ingest_outcome(tally_, file.path, summary->reading.needs_ocr, summary->reading.outcome);
  // Asked even without a summary, as a row may have been stored all the same; only the case
  // without words needs one.
  return give_row_its_space(file, summary && has_no_words(summary->reading));
}

// The reading has stored the row, also when only the model failed; its version tells which. A file without
// words gets one here, so that it is found by its name. False when there is no row.
bool FileIndexing::give_row_its_space(const ChangedFile& file, bool has_no_words) {
  const Connection db(db_);  // Whoever moves the file after this look finds the row and takes it along.
  const auto now = file_facts(file.path);
  // If the file has changed since it was taken, the row would get the size and time of a file that
  // is no longer there.
  if (!now || !is_unchanged(file.facts, *now)) return false;
  const bool is_stored = is_indexed_as(db, file.path, file.facts);
  // A stored row is enough. Without one, two things must hold: the reading found no words, and the
  // name is known.
  if (!is_stored && !(has_no_words && is_name_known(db, file.path))) return false;
  // A stored row keeps its own version: were the current one written over an older one,
  // `adopt_time_of_same_content` would take the file for fully read.
  const int64_t version =
      is_stored ? indexed_file_version(db, file.path)->extraction_version : kExtractionVersion;
  upsert_indexed_file(db, file.path, file.space.id, state_of(file).mtime, file.facts.size, version);
  return true;
}

}  // namespace quorva::spaces
