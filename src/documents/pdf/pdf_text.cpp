/*
 * Reads PDF text under a crash count that the database keeps for a version of the file.
 * read_under_quarantine() asks for the count before the reading, and raises or clears it
 * afterwards; pdf_text_guarded() then adds the outcome to the usage counts, which one mutex
 * guards. Until pdf_crash_quarantine_init() has run, or once the database is gone, files are read
 * without quarantine.
 */
#include "documents/pdf/pdf_text.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "db/index/pdf_crashes.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr int64_t kCrashesForQuarantine = 2;

// The counts are asked of the database for each file and kept nowhere else, so they follow every move.
std::atomic<std::weak_ptr<Database>> crash_records;

std::mutex counts_mutex;
PdfOutcomeCounts counts;

void count(uint64_t PdfOutcomeCounts::*counter) {
  const std::lock_guard lock(counts_mutex);
  ++(counts.*counter);
}

void count(PdfTextOutcome outcome) {
  using Counts = PdfOutcomeCounts;
  // The outcome's value is the index, so the order must be that of PdfTextOutcome: kPanic is 5 and
  // finds panic. A new outcome needs its place here too.
  constexpr uint64_t Counts::*kByOutcome[] = {
      &Counts::ok_text,   &Counts::empty, &Counts::err_encrypted, &Counts::err_not_pdf,
      &Counts::err_other, &Counts::panic, &Counts::quarantined};
  count(kByOutcome[static_cast<size_t>(outcome)]);
}

std::optional<PdfVersion> version_of(const fs::path& file) {
  const auto facts = file_facts_behind_links(file);
  if (!facts || facts->modified < WallTime()) return std::nullopt;
  return PdfVersion{kg_path::key(file.native()), unix_millis(facts->modified) / 1000,
                    static_cast<int64_t>(facts->size)};
}

void record_crash(const Connection& db, const PdfVersion& pdf) {
  const int64_t crashes = query_pdf_crash_count(db, pdf) + 1;
  if (!write_pdf_crash_count(db, pdf, crashes)) return;
  count(&PdfOutcomeCounts::crash_suspects);
  // Tests for equality, so the file is counted when it goes from one crash to two, and not again
  // at a third.
  if (crashes == kCrashesForQuarantine) count(&PdfOutcomeCounts::crash_quarantined);
}

PdfText read_under_quarantine(const fs::path& file, const Run& run, const PdfReader& reader) {
  // Holding the pointer keeps the database alive until the result is recorded.
  const std::shared_ptr<Database> database = crash_records.load().lock();
  // Taken before the reading: if the file is replaced meanwhile, a crash is still laid on the
  // version that was there at the start.
  const auto pdf = database ? version_of(file) : std::nullopt;
  if (!pdf) return parse_pdf_text_layer(file, run, reader);

  if (query_pdf_crash_count(database, *pdf) >= kCrashesForQuarantine) {
    log_info("[pdf] reading {} has crashed {} times; not parsing its text layer", file.native(),
             kCrashesForQuarantine);
    return {std::nullopt, PdfTextOutcome::kQuarantined};
  }

  // When this throws, as at a stop, the record stays as it was.
  const PdfText result = parse_pdf_text_layer(file, run, reader);
  const Connection db(database);
  if (result.outcome == PdfTextOutcome::kPanic) {
    record_crash(db, *pdf);
  } else {
    // Any other outcome clears the record, even a refusal. So crashes must follow one another:
    // crash, text, crash leaves a count of 1.
    clear_pdf_crash_record(db, pdf->key);
  }
  return result;
}

}  // namespace

PdfText pdf_text_guarded(const fs::path& file, const Run& run, const PdfReader& reader) {
  PdfText result = read_under_quarantine(file, run, reader);
  count(result.outcome);
  return result;
}

void pdf_crash_quarantine_init(const std::shared_ptr<Database>& database) {
  // Runs before the database is published, so no reading that finds it there meets these old
  // records.
  drop_crashes_of_other_parsers(database);
  crash_records = database;
}

PdfOutcomeCounts take_pdf_outcome_counts() {
  const std::lock_guard lock(counts_mutex);
  // Copied and set to zero under one lock, so no outcome is lost between two takings or reported
  // twice.
  return std::exchange(counts, {});
}

const json::Record PdfOutcomeCounts::record{
    "PdfOutcomeCounts",
    json::field("crash_quarantined", &PdfOutcomeCounts::crash_quarantined),
    json::field("crash_suspects", &PdfOutcomeCounts::crash_suspects),
    json::field("empty", &PdfOutcomeCounts::empty),
    json::field("err_encrypted", &PdfOutcomeCounts::err_encrypted),
    json::field("err_not_pdf", &PdfOutcomeCounts::err_not_pdf),
    json::field("err_other", &PdfOutcomeCounts::err_other),
    json::field("ok_text", &PdfOutcomeCounts::ok_text),
    json::field("panic", &PdfOutcomeCounts::panic),
    json::field("quarantined", &PdfOutcomeCounts::quarantined),
};

}  // namespace quorva
