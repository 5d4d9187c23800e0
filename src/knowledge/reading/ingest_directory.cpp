/*
 * Takes one folder from the check of consent to the final result. After some upkeep of the index,
 * ingest_walk chooses the files and Ingestion::read_files gets them in three passes: the words of
 * the chosen files, the words of those left over, and the cards. FolderRun carries the state from
 * pass to pass: its callbacks decide whether a file starts and what its ending adds to counts,
 * errors and progress. read_files calls them under its lock, so FolderRun needs none of its own.
 */
#include "knowledge/reading/ingest_directory.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <span>
#include <utility>
#include <vector>

#include "base/meaning.h"
#include "base/paths.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/failures.h"
#include "knowledge/reading/ingest_walk.h"
#include "knowledge/reading/missing_facts.h"
#include "knowledge/reading/missing_words.h"
#include "knowledge/reading/moved_files.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"
#include "llm/protocol/no_model.h"
#include "os/system_error.h"

namespace quorva {
namespace {

constexpr uint32_t kUsualDepth = 10;
constexpr uint64_t kUsualAtOnce = 4;
constexpr size_t kMostReadAgain = 500;

// "/x/../y/", "//y" and "/y/." would make three files of one.
std::string tidy(const std::string& folder) {
  // "/x/../y/" becomes "/y/", which has no file name, so the answer is its parent "/y". "/" has no
  // relative part either and stays as it is.
  const std::filesystem::path path = std::filesystem::path(folder).lexically_normal();
  return (path.has_filename() || !path.has_relative_path() ? path : path.parent_path()).native();
}

// Words first, since a model may think for an hour about files that a search could find at once.
class FolderRun {
 public:
  // Keeps references to its arguments, which must outlive it. needs_card_ starts as true
  // throughout, because words() does not see the files behind the first without_words, and those
  // lack nothing but their cards.
  FolderRun(Database& database, const std::string& directory, const WalkSelection& selection, const Run& run)
      : database_(database),
        directory_(directory),
        selection_(selection),
        run_(run),
        is_marked_(has_wanted_mark(database, tidy(directory))),
        needs_card_(selection.paths.size(), true) {
    result_.stopped_early = run.stopped();  // Then not all files were even looked for.
    result_.total_files = selection.paths.size();
    result_.remaining = selection.left_without_words + selection.left_without_cards;
  }

  ReadingSteps words() {
    return {[this](size_t file) { return start_words(selection_.paths[file]); },
            [this](size_t file, const auto& outcome) {
              // A file that was passed over keeps needs_card_ true, so that cards() counts it as
              // remaining after a stop.
              if (!outcome) return;
              std::visit([&](const auto& ending) { count(selection_.paths[file], ending); }, *outcome);
              // After an error or a time-out no card is asked for. With InFlight another reading
              // holds the file, so the choice is left to cards(), which looks for a card first.
              needs_card_[file] = std::holds_alternative<InFlight>(*outcome);
              if (const auto* summary = std::get_if<IngestSummary>(&*outcome)) {
                needs_card_[file] = summary->reading.text_read;
                tally_ingest_outcome(tally_, selection_.paths[file], summary->reading.needs_ocr,
                                     summary->reading.outcome);
              }
              end_step(selection_.paths[file]);
            }};
  }

  // Of files whose cards come with a later run. That tells how they end, too.
  ReadingSteps words_of_left() {
    return {[this](size_t file) { return start_words(selection_.left[file]); },
            [this](size_t file, const auto& outcome) {
              // These files are not part of total_files, so their failures get no line in the
              // errors. A full disk still has to end the run.
              const auto* error = outcome ? std::get_if<IngestError>(&*outcome) : nullptr;
              if (error && error->reason.code == kDiskFull.code) is_disk_full_ = true;
              end_step(selection_.left[file]);
            }};
  }

  ReadingSteps cards() {
    return {.starts =
                [this](size_t file) {
                  const std::string& path = selection_.paths[file];
                  // needs_card_ stands first, so that a file that needs none sends no progress
                  // from here. start() stands before has_model_, so that a stop is noticed also
                  // when no model answers.
                  const bool asks = needs_card_[file] && start(path) && has_model_;
                  // Another run may have been faster.
                  return asks && !has_card(database_, path) ? ReadingSteps::kRead : ReadingSteps::kPassOver;
                },
            .ends =
                [this](size_t file, const auto& outcome) {
                  if (outcome && is_cut_off(*outcome)) result_.stopped_early = true;
                  // A file still without its card counts as remaining if the run broke off before
                  // or during its question. Without a stop, files passed over for want of a model
                  // end as processed.
                  if ((!outcome || is_cut_off(*outcome)) && needs_card_[file] && result_.stopped_early) {
                    return void(++result_.remaining);
                  }
                  if (outcome)
                    std::visit([&](const auto& ending) { count(selection_.paths[file], ending); }, *outcome);
                  ++result_.processed;
                  end_step(selection_.paths[file]);
                },
            .are_cut_off = true};  // A model may think for minutes.
  }

  // Both steps of a file count.
  void tell(std::string_view current_file) const {
    // A chosen file has a card step, one without words has a step more, and one left over has a
    // words step. With 100 files, 60 of them without words and none left over, that makes 160
    // steps; after 80 of them, 80 * 100 / 160 = 50 files are told as done.
    const uint64_t steps = result_.total_files + selection_.without_words + selection_.left.size();
    const uint64_t done = steps == 0 ? 0 : steps_ended_ * result_.total_files / steps;
    report(run_, kIngestionProgress,
           {done, result_.total_files, std::string(current_file), result_.entities_found, result_.remaining,
            directory_});
  }

  // Throws Error when there was no room for what was read.
  const IngestDirectoryResult& result() const {
    if (is_disk_full_) throw Error(kDiskFull);
    return result_;
  }
  const ReadingTally& tally() const { return tally_; }

 private:
  // By the person, and not at its own time limit. One question to a model is about several files.
  bool is_cut_off(const IngestFileOutcome& outcome) const {
    const auto* error = std::get_if<IngestError>(&outcome);
    return run_.stopped() && (std::holds_alternative<TimedOut>(outcome) ||
                              (error && error->kind == IngestError::kBatchLeaderInterrupted));
  }

  ReadingSteps::Choice start_words(const std::string& path) {
    return start(path) ? ReadingSteps::kWordsOnly : ReadingSteps::kPassOver;
  }

  bool start(const std::string& path) {
    // Asked anew before a file starts, in whichever pass, so a full disk or a removed folder
    // noticed in one pass also holds back the files of the later ones.
    if (run_.stopped() || is_disk_full_ || is_taken_out()) {
      result_.stopped_early = true;
      return false;
    }
    tell(search_name(path));
    return true;
  }

  // By the person, with the folder.
  bool is_taken_out() const { return is_marked_ && !has_wanted_mark(database_, tidy(directory_)); }

  void end_step(const std::string& path) {
    ++steps_ended_;
    tell(search_name(path));
  }

  void count(const std::string&, const IngestSummary& summary) {
    result_.entities_found += summary.entities.size();
    result_.relationships_found += summary.relationships.size();
  }

  void count(const std::string& path, const IngestError& error) {
    // These two are not told as errors of this file: a missing model gets one line for the whole
    // run, and a full disk makes result() throw.
    if (error.reason.code == kNoModelAnswers.code) return go_on_without_model();
    if (error.reason.code == kDiskFull.code) return void(is_disk_full_ = true);
    if (!error.is_absent()) add_error(path, error.reason);
  }

  void count(const std::string& path, const TimedOut& timed_out) {
    const auto seconds = kPerFileBound.count();
    add_error(path, meaning({kReadingTooSlow, {{"seconds", seconds}}},
                            fmt::format("indexing timed out after {}s", seconds)));
    if (timed_out.during_ocr) ++tally_.timeout;
  }

  void count(const std::string&, InFlight) {}

  void add_error(const std::string& path, const Sentence& cause) {
    result_.errors.push_back(meaning({kFileNotRead, {{"file", search_name(path)}, {"cause", cause}}},
                                     fmt::format("{}: {}", path, cause.text)));
  }

  // Files that only lack their cards no longer count as remaining, so that whoever runs until none do comes
  // to an end.
  void go_on_without_model() {
    // Several threads may come back with this error, and exchange lets only the first go on.
    if (!std::exchange(has_model_, false)) return;
    result_.errors.emplace_back(kNoModelAnswers);
    // With 30 files left without words and 200 left without cards, remaining falls from 230 to 30.
    result_.remaining = selection_.left_without_words;
  }

  Database& database_;
  const std::string& directory_;
  const WalkSelection& selection_;
  const Run& run_;
  // Whether the mark was there at the start. Without this, a folder that had none would pass for
  // one that was taken out.
  const bool is_marked_;
  IngestDirectoryResult result_;
  ReadingTally tally_;
  // Goes by the same index as selection_.paths. Neighbours in a vector<bool> may share a byte, so
  // even writes to different files need the lock that read_files holds.
  std::vector<bool> needs_card_;
  uint64_t steps_ended_ = 0;
  bool has_model_ = true;
  bool is_disk_full_ = false;
};

}  // namespace

IngestDirectoryResult ingest_directory(Ingestion& ingestion, const IngestDirectoryRequest& request,
                                       const Run& run) {
  Database& database = ingestion.database();
  // Consent comes first: without it, a run throws even with content analysis off.
  if (const auto refusal = missing_consent(database)) throw Error(*refusal);
  if (!is_content_analysis_enabled(database)) return {};

  const std::string directory = tidy(request.directory);
  // Marked before the long work starts, and before FolderRun is built, which notices a removal
  // only if it found the mark at its own start.
  remember_begun_reading(database, directory);
  for (const std::string& next : request.followed_by) remember_begun_reading(database, tidy(next));
  // Both go before the walk, which classifies files by what the database holds at that moment.
  follow_moved_files(database, directory, "", run);
  forget_gone_files(ingestion, directory, run);
  const uint32_t depth = std::max(request.max_depth.value_or(kUsualDepth), 1U);
  const WalkSelection selection = ingest_walk(database, directory, depth, request.refresh_empty_before, run);
  const ReadingOrder order{OcrLabel::kIngestDirectory, request.device_id,
                           parse_extraction_hints(request.extraction_hints)};
  FolderRun folder(database, request.directory, selection, run);
  const uint64_t at_once = request.max_concurrent.value_or(kUsualAtOnce);
  const std::span paths(selection.paths);
  // Files without words stand first in paths, so an index into this shorter span means the same
  // file in needs_card_ and in cards().
  ingestion.read_files(paths.first(selection.without_words), at_once, order, folder.words(), run);
  ingestion.read_files(selection.left, at_once, order, folder.words_of_left(), run);
  read_missing_facts(database, directory, run);  // Photos needn't wait for the model.
  ingestion.read_files(paths, at_once, order, folder.cards(), run);
  read_missing_words(database, directory, kMostReadAgain, run);
  ingestion.track_reading(order.label, folder.tally(), run);
  folder.tell("");
  // On a full disk this throws before the mark is removed, so the folder stays marked as begun.
  const IngestDirectoryResult& result = folder.result();
  forget_begun_reading(database, directory);  // Also when the person has stopped it.
  return result;
}

const json::Record IngestDirectoryRequest::record{
    "IngestDirectoryRequest",
    json::field("directory", &IngestDirectoryRequest::directory),
    json::field("deviceId", &IngestDirectoryRequest::device_id),
    json::field("maxConcurrent", &IngestDirectoryRequest::max_concurrent),
    json::field("extractionHints", &IngestDirectoryRequest::extraction_hints),
    json::field("maxDepth", &IngestDirectoryRequest::max_depth),
    json::field("refreshEmptyBefore", &IngestDirectoryRequest::refresh_empty_before),
    json::field("followedBy", &IngestDirectoryRequest::followed_by).defaulted(),
};

const json::Record IngestionProgress::record{
    "IngestionProgress",
    json::field("processed", &IngestionProgress::processed),
    json::field("total", &IngestionProgress::total),
    json::field("currentFile", &IngestionProgress::current_file),
    json::field("entitiesFound", &IngestionProgress::entities_found),
    json::field("remaining", &IngestionProgress::remaining),
    json::field("directory", &IngestionProgress::directory),
};

// The errors go out twice, under errors and as phrases under errorPhrases.
const json::Record IngestDirectoryResult::record{
    "IngestDirectoryResult",
    json::field("totalFiles", &IngestDirectoryResult::total_files),
    json::field("processed", &IngestDirectoryResult::processed),
    json::field("entitiesFound", &IngestDirectoryResult::entities_found),
    json::field("relationshipsFound", &IngestDirectoryResult::relationships_found),
    json::field("errors", &IngestDirectoryResult::errors),
    json::phrase_field("errorPhrases", &IngestDirectoryResult::errors),
    json::field("remaining", &IngestDirectoryResult::remaining),
    json::field("stoppedEarly", &IngestDirectoryResult::stopped_early),
};

}  // namespace quorva
