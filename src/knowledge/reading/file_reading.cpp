#include "knowledge/reading/file_reading.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/meaning.h"
#include "base/panic.h"
#include "base/paths.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"
#include "db/index/reading_records.h"
#include "db/index/search_index.h"
#include "documents/facts/index_metadata.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/ocr/ocr_file.h"
#include "documents/text/file_text.h"
#include "documents/text/readable_types.h"
#include "files/paths/file_names.h"
#include "knowledge/cards/card_preparation.h"
#include "knowledge/graph/stored_card.h"
#include "knowledge/graph/write_card.h"
#include "knowledge/reading/failures.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

IngestError vanished() {
  return {IngestError::kFileVanished,
          Sentence("FILE_VANISHED: the file is no longer at this path, so it was not read")};
}

int64_t redaction_mask(const ScrubReport& found) {
  return (found.ssn ? 1 : 0) | (found.card ? 2 : 0) | (found.api_key ? 4 : 0) | (found.jwt ? 8 : 0) |
         (found.bank ? 16 : 0);
}

std::optional<std::string> unless_empty(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

// What is kept of a file's text.
struct Words {
  std::string text;  // Scrubbed, all of it.
  std::string excerpt;
  int64_t redactions = 0;
  bool from_ocr = false;
  IndexMetadata metadata = {};
  bool are_stored = false;  // By an earlier reading, and with all that belongs to them.
};

// Time, size and hash are taken before the text: a file that is edited meanwhile must not count as read.
class FileReading {
 public:
  FileReading(const ReadingTools& tools, const ReadingOrder& order, const FileToRead& file,
              const FileFacts& facts, const Run& run)
      : tools_(tools),
        order_(order),
        file_(file),
        run_(run),
        facts_(facts),
        state_(file.path, facts.modified, facts.size),
        ocr_(tools.database),
        row_(row_of_file(tools.database)) {}

  IngestFileOutcome read() {
    std::optional<Words> words;
    try {
      words = find_words();
    } catch (const Stopped&) {
      // Neither a quit nor waiting for its turn at text recognition is the file's fault.
      const bool is_queued = is_at_ocr_ && tools_.ocr.is_ocr_queued(file_.path);
      if (run_.stop_reason() == Run::kTimeLimit && !is_queued) strike(FailureKind::kTimeout);
      return TimedOut{is_at_ocr_, std::nullopt};
    } catch (const Error& error) {
      if (is_gone()) return vanished();
      strike(FailureKind::kExtractError);
      return IngestError{IngestError::kExtractionFailed, error.sentence()};
    }
    if (!words) return end_without_text();
    // A few words are found, but a model has nothing to say of them.
    if (words->text.size() < kLeastText) return store(*words, kExtractionVersion, nullptr, IngestSummary());
    if (const auto card = known_card()) return store(*words, kExtractionVersion, &*card, summary_of(*words));
    if (!file_.wants_card) return store(*words, kWordsOnlyVersion, nullptr, summary_of(*words));
    return std::visit(
        [&](auto outcome) { return end_with(*words, std::move(outcome)); },
        tools_.cards.await_card({shown(*words), order_.custom_kinds, file_.crew, file_.deadline}, run_));
  }

 private:
  std::optional<Words> find_words() {
    if (auto known = words_without_card()) return known;
    hash_ = file_content_hash(file_.path);
    std::optional<std::string> text = extract_text(file_.path, run_);
    if (text && trim(*text).empty()) text = std::nullopt;
    if (!ocr_.is_enabled || !needs_recognition(file_.path, text))
      return text ? std::optional(words_of(*text, false)) : std::nullopt;

    is_at_ocr_ = true;
    std::optional<std::string> recognised = tools_.ocr.text_of(file_.path, order_.label, run_);
    if (!recognised && !has_recognition_ended()) {
      text_layer_ = std::move(text);
      return std::nullopt;
    }
    if (!text && !recognised) return std::nullopt;
    std::string all = text.value_or("");
    if (recognised) all.append(text ? "\n" : "").append(*recognised);
    return words_of(all, recognised.has_value());
  }

  // When only the card is missing, the file itself has nothing new to tell.
  std::optional<Words> words_without_card() {
    if (!file_.trusts_index || classify_for_ingest(tools_.database, state_, ocr_) != IngestClass::kWordsOnly)
      return std::nullopt;
    return Connection(tools_.database)
        .first(
            "SELECT excerpt, COALESCE(ocr_used, 0), content_hash FROM file_search"
            " JOIN file_index ON file_path = path WHERE path = ? AND excerpt != ''",
            [this](const Row& row) {
              hash_ = row.maybe_text(2);
              return Words{
                  .text = row.text(0), .excerpt = row.text(0), .from_ocr = row.flag(1), .are_stored = true};
            },
            file_.path);
  }

  std::optional<ExtractionCard> known_card() const {
    if (!hash_) return std::nullopt;
    if (auto card = tools_.left_cards.take(state_.size, *hash_)) return card;
    return file_.wants_card ? card_under_other_name() : std::nullopt;
  }

  // A folder can also be reached through a link.
  std::optional<ExtractionCard> card_under_other_name() const {
    const std::vector<std::string> alike =
        Connection(tools_.database)
            .all(
                "SELECT file_path FROM file_index"
                " WHERE file_size = ? AND content_hash = ? AND extraction_version = ? AND file_path != ?",
                [](const Row& row) { return row.text(0); }, state_.size, hash_, kExtractionVersion,
                file_.path);
    const auto other = std::ranges::find_if(alike, [&](const std::string& path) {
      const auto facts = file_facts_behind_links(path);
      return facts && facts->is_same_file(facts_);
    });
    return other == alike.end() ? std::nullopt : std::optional(stored_card(tools_.database, *other));
  }

  bool has_recognition_ended() const {
    return ocr_cache_lookup_for_file(tools_.database, file_.path) != OcrCacheState::kMissing;
  }

  Words words_of(std::string_view text, bool from_ocr) const {
    ScrubReport scrubbed = scrub_pii(text);  // Before the cut, which could halve a number.
    std::string excerpt = head_tail_excerpt(scrubbed.text);
    return Words{std::move(scrubbed.text), std::move(excerpt), redaction_mask(scrubbed), from_ocr,
                 read_index_metadata(file_.path, text)};
  }

  IngestFileOutcome end_without_text() {
    if (is_gone()) return vanished();
    ReadingRecord record{.needs_ocr = is_ocr_candidate(file_.path)};
    if (record.needs_ocr)
      record.outcome = ocr_.is_enabled ? ReadingOutcome::kBlank : ReadingOutcome::kUnavailable;

    if (!is_at_ocr_ || has_recognition_ended()) {
      forget_earlier_content(tools_.database, state_, hash_);  // A blank page may replace a scanned letter.
      const Connection db(tools_.database);
      if (is_forgotten(db)) return vanished();
      db.transaction([&] {
        record_ingest_attempt(db, state_, ocr_);
        clear_ingest_failures(db, file_.path);
      });
    } else if (tools_.ocr.ocr_in_flight_contains(file_.path)) {
      record.outcome = ReadingOutcome::kTimeout;
      if (!tools_.ocr.is_ocr_queued(file_.path)) strike(FailureKind::kTimeout);
    } else {
      record.outcome = ReadingOutcome::kError;
      strike(FailureKind::kOcrError);
    }
    if (text_layer_) store_until_recognised(words_of(*text_layer_, false));
    return IngestSummary{{}, {}, record};
  }

  void store_until_recognised(const Words& words) {
    const Connection db(tools_.database);
    if (is_gone() || is_forgotten(db)) return;
    db.transaction([&] {
      forget_earlier_card(db);
      store_words(db, words, kUnrecognisedVersion, state_);
      forget_ingest_attempt(db, file_.path);
    });
  }

  // Whom an earlier content names, when no card will tell whom this one does.
  void forget_earlier_card(const Connection& db) const {
    if (!db.exists("SELECT 1 FROM file_index"
                   " WHERE file_path = ? AND content_hash = ? AND extraction_version = ?",
                   file_.path, hash_, kExtractionVersion))
      forget_file_in_graph(db, file_.path, time_text(wall_now()));
  }

  IngestFileOutcome end_with(const Words& words, ExtractionCard card) {
    prepare_card(card, shown(words), order_.custom_kinds);
    IngestSummary summary = summary_of(words);
    summary.entities = card.entities;
    summary.relationships = card.relationships;
    return store(words, kExtractionVersion, &card, std::move(summary));
  }
  IngestFileOutcome end_with(const Words& words, NoCard) {
    return store(words, kExtractionVersion, nullptr, summary_of(words));
  }
  IngestFileOutcome end_with(const Words& words, CardFailure failure) {
    const auto kind =
        failure.kind == CardFailure::kRateLimited ? IngestError::kRateLimited : IngestError::kCardFailed;
    // A model that has twice answered nonsense to these words would do so again.
    return store(words, failure.kind == CardFailure::kUnparseable ? kExtractionVersion : kWordsOnlyVersion,
                 nullptr,
                 IngestError{kind, std::move(failure.message), failure.batch, failure.failure_class});
  }
  IngestFileOutcome end_with(const Words& words, LeaderInterrupted) {
    return store(
        words, kWordsOnlyVersion, nullptr,
        IngestError{IngestError::kBatchLeaderInterrupted,
                    meaning(kReadLater, "batch leader interrupted; file will retry on the next pass")});
  }
  IngestFileOutcome end_with(const Words& words, CardStopped stopped) {
    return store(words, kWordsOnlyVersion, nullptr, TimedOut{false, stopped.stalled_batch});
  }

  // Answers `outcome` when all is stored. The file is looked for under the lock: a sort that moves it later
  // then finds these rows and takes them along.
  IngestFileOutcome store(const Words& words, int64_t version, const ExtractionCard* card,
                          IngestFileOutcome outcome) {
    if (!words.are_stored) index_rest_of_text(tools_.database, file_.path, words.text);
    bool has_vanished = false;
    tools_.writes.run([&](const Connection& db) {
      has_vanished = is_gone() || is_forgotten(db);
      if (has_vanished) return;
      if (!has_unseen_edit()) return store(db, words, version, card, state_);
      FileState state = state_;
      --state.mtime;  // Another time makes the next reading compare the contents.
      store(db, words, kWordsOnlyVersion, card, state);
    });
    return has_vanished ? vanished() : std::move(outcome);
  }

  void store(const Connection& db, const Words& words, int64_t version, const ExtractionCard* card,
             const FileState& state) const {
    if (!card && version == kExtractionVersion) forget_earlier_card(db);
    if (!words.are_stored) {
      store_words(db, words, version, state);
    } else if (version != kWordsOnlyVersion) {
      upsert_indexed_file(db, file_.path, "", state.mtime, state.size, version);
    }
    if (card) store_card(db, *card);
    index_summary(db, file_.path);
    clear_ingest_failures(db, file_.path);
    version == kExtractionVersion ? record_ingest_attempt(db, state, ocr_)
                                  : forget_ingest_attempt(db, file_.path);
  }

  void store_words(const Connection& db, const Words& words, int64_t version, const FileState& state) const {
    upsert_file_text(db, file_.path, words.excerpt, words.text);
    // The new content may have no author or camera that would replace the earlier one's.
    if (!db.exists("SELECT 1 FROM file_index WHERE file_path = ? AND content_hash = ?", file_.path, hash_))
      forget_what_was_read(db, file_.path, state.mtime, state.size);
    upsert_indexed_file(db, file_.path, "", state.mtime, state.size, version);
    set_file_metadata(db, file_.path, words.metadata);
    set_file_sensitivity(db, file_.path, words.redactions, !words.from_ocr, words.from_ocr);
    db.run(
        "UPDATE file_index SET content_hash = ?2, btime_epoch = COALESCE(?3, btime_epoch) WHERE file_path = "
        "?1",
        file_.path, hash_, birth_epoch(file_.path));
  }

  void store_card(const Connection& db, const ExtractionCard& card) const {
    write_card_to_graph(db, file_.path, card, make_edit_stamp(db, order_.device_id));
    if (card.doc_type.empty() && card.summary.empty()) return;
    db.run("UPDATE file_index SET doc_type = ?2, summary = ?3 WHERE file_path = ?1", file_.path,
           unless_empty(card.doc_type), unless_empty(card.summary));
  }

  // Also when another file has taken its place. Memory sticks number their files anew at times.
  bool is_gone() const {
    const auto now = file_facts_behind_links(file_.path);
    return !now ||
           (!now->is_same_file(facts_) && (now->modified != facts_.modified || now->size != facts_.size));
  }

  std::optional<int64_t> row_of_file(const Connection& db) const {
    return db.first(
        "SELECT id FROM file_search WHERE path = ?", [](const Row& row) { return row.integer(0); },
        file_.path);
  }

  // With its folder, which the person has taken out of Quorva meanwhile. What was stored since goes, too.
  bool is_forgotten(const Connection& db) const {
    if (!row_ || row_ == row_of_file(db)) return false;
    forget_file_in_index(db, file_.path, time_text(wall_now()));
    return true;
  }

  // One that whole seconds and the size don't show.
  bool has_unseen_edit() const {
    const FileFacts now = file_facts_behind_links(file_.path).value_or(facts_);
    return now.modified != facts_.modified && now.size == state_.size &&
           FileState(file_.path, now.modified, now.size).mtime == state_.mtime;
  }

  CardFile shown(const Words& words) const {
    const std::string_view name = search_name(file_.path);
    const std::string_view type = name_extension(name);
    return {std::string(name), std::string(type.empty() && !name.ends_with('.') ? "unknown" : type),
            words.excerpt, state_.size};
  }

  static IngestSummary summary_of(const Words& words) {
    return {{},
            {},
            {.text_read = true,
             .outcome = words.from_ocr ? ReadingOutcome::kOcrCompleted : ReadingOutcome::kNone}};
  }

  void strike(FailureKind kind) {
    if (is_forgotten(tools_.database)) return;
    record_failure(tools_.database, state_, kind);
    forget_earlier_content(tools_.database, state_, hash_);
  }

  const ReadingTools& tools_;
  const ReadingOrder& order_;
  const FileToRead& file_;
  const Run& run_;
  const FileFacts facts_;
  const FileState state_;
  const OcrConditions ocr_;
  const std::optional<int64_t> row_;  // That the index had when the reading began.
  std::optional<std::string> hash_;
  bool is_at_ocr_ = false;
  std::optional<std::string> text_layer_;  // The few words of a scan whose recognition has not ended.
};

std::optional<Sentence> refusal_to_read(const Connection& db) {
  if (const auto refusal = missing_consent(db)) return refusal;
  if (is_content_analysis_enabled(db)) return std::nullopt;
  return meaning(kReadingOff,
                 "CONTENT_ANALYSIS_DISABLED: content analysis is off, so file contents were not read");
}

}  // namespace

IngestFileOutcome ingest_file_into_graph(const ReadingTools& tools, const ReadingOrder& order,
                                         const FileToRead& file, const Run& run) {
  if (auto refusal = refusal_to_read(tools.database)) return IngestError{IngestError::kNotAllowed, *refusal};
  const auto facts = file_facts_behind_links(file.path);
  if (!facts) return vanished();
  if (facts->kind != FileKind::kFile) return IngestSummary();
  if (facts->size > kLargestReadFile) {
    forget_earlier_content(tools.database, {file.path, facts->modified, facts->size});
    return IngestSummary();
  }
  if (is_cloud_placeholder(file.path)) {
    return IngestError{
        IngestError::kFileNotLocal,
        Sentence("FILE_NOT_LOCAL: the file is stored in the cloud and not downloaded, so it was not read")};
  }
  try {
    return FileReading(tools, order, file, *facts, run).read();
  } catch (const DatabaseError& error) {
    return IngestError{IngestError::kGraphWriteFailed, error.sentence()};
  } catch (const std::exception&) {
    write_panic_log();
    return IngestError{IngestError::kPanicked, ProgramError("indexing panicked").sentence()};
  }
}

}  // namespace quorva
