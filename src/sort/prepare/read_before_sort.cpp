/*
 * Reads those files of a coming sort that are still unread, up to a limit, and sums up what came
 * of it. prepare_files_for_sort makes one PrePass for the run, which picks the files, is called
 * back by Ingestion while they are read, and turns its counters into a summary. The order is
 * select_unread_files, then start and end, then finish, because the indexes given to end point
 * into the list chosen first. An abort reason, once set, makes start pass over the files that are
 * left. The summary goes to analytics and back to the caller.
 */
#include "sort/prepare/read_before_sort.h"

#include "analytics/track.h"
#include "base/log.h"
#include "base/paths.h"
#include "documents/ocr/failure_codes.h"
#include "documents/pdf/pdf_text.h"
#include "knowledge/reading/content_status.h"
#include "knowledge/reading/failure_streak.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kMaxInFlight = 4;
constexpr size_t kFileCap = 500;

// Those of the deepest watched folder that holds the file, also when that one has none.
CustomKinds custom_kinds_for(const std::string& file, const WatchedFolders& watched) {
  std::optional<WatchedFolder> deepest;
  for (WatchedFolder& folder : watched.list()) {
    // Folders that hold the same file lie within one another, so comparing with the deepest one so
    // far is enough, in any order of the list. For "/a/b/c.pdf" with "/a" and "/a/b" watched,
    // "/a/b" wins even when "/a" comes later.
    const bool is_deeper = !deepest || is_within(folder.path.native(), deepest->path.native());
    if (is_deeper && is_within(file, folder.path.native())) deepest = std::move(folder);
  }
  return deepest ? parse_extraction_hints(deepest->extraction_hints) : CustomKinds();
}

// Holds the counters of one run. No lock guards them, so start and end must not run at the same
// time. The database and the run are kept by reference and must outlive the object.
class PrePass {
 public:
  PrePass(Database& database, const Run& run) : database_(database), run_(run) {}

  // Takes the pending files. Unreadable ones that have reached the strike limit are counted, over
  // the whole input and before the cap; the rest are passed by. The list returned is the member
  // itself and must not change during reading, since end looks paths up in it by index.
  const std::vector<std::string>& select_unread_files(const std::vector<std::string>& paths) {
    for (auto& [path, readiness] : content_analysis_context(database_, paths)) {
      if (readiness == ContentReadiness::kUnreadable && has_given_up(path)) ++summary_.failure_suppressed;
      if (readiness == ContentReadiness::kPending) files_.push_back(std::move(path));
    }
    // emplace returns the value that it stores, so one step sets capped_at and cuts the list: 620
    // pending files give 500 for both capped_at and requested. With exactly 500 files, capped_at
    // stays empty.
    if (files_.size() > kFileCap) files_.resize(summary_.capped_at.emplace(kFileCap));
    summary_.requested = files_.size();
    return files_;
  }

  // The first reason stays: a cancel that comes after "errors" doesn't replace it.
  ReadingSteps::Choice start() {
    if (!summary_.aborted_reason && run_.stopped()) summary_.aborted_reason = "cancelled";
    return summary_.aborted_reason ? ReadingSteps::kPassOver : ReadingSteps::kRead;
  }

  // A file without an outcome still adds to processed_, so progress moves on. visit picks the
  // count overload that fits the ending; a new kind of outcome needs a fitting one to compile.
  // Progress is told last, so that it has this file in it.
  void end(size_t file, const std::optional<IngestFileOutcome>& outcome) {
    if (outcome) {
      if (streak_.stops_at(*outcome)) stop_for_errors();
      std::visit([&](const auto& ending) { count(files_[file], ending); }, *outcome);
    }
    ++processed_;
    tell(search_name(files_[file]), false);
  }

  // Belongs after the reading: the OCR numbers gather in tally_ and are copied over here, so
  // summary_ lacks them until then.
  ContentReadSummary finish() {
    tell("", true);
    summary_.needs_ocr = tally_.needs_ocr;
    summary_.needs_ocr_exts = tally_.needs_ocr_by_extension;
    summary_.ocr_completed = tally_.ocr_completed;
    summary_.ocr_completed_exts = tally_.ocr_completed_by_extension;
    summary_.ocr_blank = tally_.blank;
    summary_.ocr_error = tally_.error;
    summary_.ocr_timeout = tally_.timeout;
    summary_.ocr_unavailable = tally_.unavailable;
    return summary_;
  }

  const ReadingTally& tally() const { return tally_; }

 private:
  // A file that was taken in but gave no text counts as unreadable. has_given_up asks the database
  // anew, so gave_up goes by the strikes as they stand after the attempt.
  void count(const std::string& path, const IngestSummary& read) {
    if (read.reading.text_read) {
      ++summary_.read_ok;
      summary_.no_entities += read.entities.empty();
    } else {
      ++summary_.unreadable;
      ++summary_.unreadable_exts[extension_key(path)];
      summary_.gave_up += has_given_up(path);
    }
    tally_ingest_outcome(tally_, path, read.reading.needs_ocr, read.reading.outcome);
    summary_.attempted_paths.push_back(path);
  }

  // The first three kinds say nothing against the file itself, so it isn't listed as attempted and
  // its strikes aren't looked up. Other errors are listed but don't add to unreadable, so the
  // counts need not add up to requested.
  void count(const std::string& path, const IngestError& error) {
    if (error.kind == IngestError::kFileVanished) {
      ++summary_.vanished;
    } else if (error.kind == IngestError::kFileNotLocal) {
      ++summary_.not_local;
    } else if (error.kind == IngestError::kBatchLeaderInterrupted) {
      ++summary_.interrupted;
    } else {
      summary_.attempted_paths.push_back(path);
      summary_.gave_up += has_given_up(path);
    }
  }

  // A timeout during OCR counts in timed_out and in the tally's timeout, which becomes
  // ocr_timeout. The path isn't added to attempted_paths.
  void count(const std::string& path, const TimedOut& timed_out) {
    ++summary_.timed_out;
    tally_.timeout += timed_out.during_ocr;
    summary_.gave_up += has_given_up(path);
  }

  void count(const std::string&, InFlight) { ++summary_.skipped_in_flight; }

  bool has_given_up(const std::string& path) const {
    return ingest_failure_strikes(database_, path) >= kStrikeLimit;
  }

  // Files already being read can still fail after the stop and lead here again; the early return
  // keeps the first reason and its classes. A run that was cancelled before stays "cancelled" and
  // gets no error classes.
  void stop_for_errors() {
    log_warn("sort prep: {} distinct failures in a row, stopping batch", FailureStreak::kLimit);
    if (summary_.aborted_reason) return;
    summary_.aborted_reason = "errors";
    summary_.first_error_class = streak_.first_class();
    summary_.last_error_class = streak_.last_class();
  }

  // The values meet the fields of SortPrepProgress by position. The four numbers have the same
  // type, so the compiler wouldn't notice if their order changed there.
  void tell(std::string_view current_file, bool done) const {
    report(run_, kSortPrepProgress,
           {run_.task_id(), processed_, files_.size(), summary_.read_ok, summary_.unreadable,
            std::string(current_file), done, summary_.aborted_reason});
  }

  Database& database_;
  const Run& run_;
  std::vector<std::string> files_;
  uint64_t processed_ = 0;
  ContentReadSummary summary_;
  ReadingTally tally_;
  FailureStreak streak_;
};

// Passes on counts, extensions and classes, but not attempted_paths; the cap becomes a mere yes or
// no.
json::Value sort_prep_summary(const ContentReadSummary& summary, OcrTallies::Rejects rejects,
                              int64_t duration_ms) {
  using json::to_json_value;
  return json::Value::Object{
      {"requested", summary.requested},
      {"read_ok", summary.read_ok},
      {"unreadable", summary.unreadable},
      {"no_entities", summary.no_entities},
      {"unreadable_exts", to_json_value(summary.unreadable_exts)},
      {"skipped_in_flight", summary.skipped_in_flight},
      {"capped", summary.capped_at.has_value()},
      {"timed_out", summary.timed_out},
      {"gave_up", summary.gave_up},
      {"failure_suppressed", summary.failure_suppressed},
      {"vanished", summary.vanished},
      {"not_local", summary.not_local},
      {"interrupted", summary.interrupted},
      {"ocr_completed", summary.ocr_completed},
      {"ocr_blank", summary.ocr_blank},
      {"ocr_error", summary.ocr_error},
      {"ocr_timeout", summary.ocr_timeout},
      {"ocr_unavailable", summary.ocr_unavailable},
      {"pdf_password", rejects.contains("pdf_password") ? rejects["pdf_password"] : 0},
      {"ocr_rejects", to_json_value(rejects)},
      {"pdf_text", to_json_value(take_pdf_outcome_counts())},
      {"aborted_reason", to_json_value(summary.aborted_reason)},
      {"first_error_class", to_json_value(summary.first_error_class)},
      {"last_error_class", to_json_value(summary.last_error_class)},
      {"duration_ms", duration_ms},
  };
}

}  // namespace

// With content analysis off, the summary is empty and neither progress nor an analytics event is
// sent. Otherwise both come even when nothing is pending: finish then reports done with 0 of 0
// files.
ContentReadSummary prepare_files_for_sort(Ingestion& ingestion, const WatchedFolders& watched,
                                          const std::vector<std::string>& paths, const std::string& device_id,
                                          const Run& run) {
  const SteadyTime begin = steady_now();
  if (!is_content_analysis_enabled(ingestion.database())) return {};

  // The first path decides the custom kinds for the whole run, also for files from other watched
  // folders. front needs a list that isn't empty, hence the test.
  const ReadingOrder order{OcrLabel::kSortPrep, device_id,
                           paths.empty() ? CustomKinds() : custom_kinds_for(paths.front(), watched)};
  PrePass pass(ingestion.database(), run);
  ingestion.read_files(pass.select_unread_files(paths), kMaxInFlight, order,
                       {[&](size_t) { return pass.start(); },
                        [&](size_t file, const auto& outcome) { pass.end(file, outcome); }},
                       run);
  ContentReadSummary summary = pass.finish();
  // Needs the full tally, so it must follow read_files; the rejects that it returns go into the
  // event below.
  const auto rejects = ingestion.track_reading(order.label, pass.tally(), run);
  analytics_track(run, "sort_prep_run", sort_prep_summary(summary, rejects, millis_since(begin)));
  return summary;
}

}  // namespace quorva
