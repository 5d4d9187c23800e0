/*
 * Decides which files a run reads, and in what order. ingest_walk goes through the folder, notes
 * the names of the files it meets, and passes them to Candidates until that is full. There
 * consider() sorts a file by what the index already has of it, and select() picks the shallowest
 * within the limit. choose_unread puts a given list through the same test, without a walk and
 * without sorting.
 */
#include "knowledge/reading/ingest_walk.h"

#include <algorithm>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "documents/text/readable_types.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/known_names.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kMostSelected = 500;
constexpr size_t kMostCandidates = 5000;

struct Candidate {
  uint32_t depth = 0;
  std::string path;
};

class Candidates {
 public:
  Candidates(Database& database, const std::optional<std::string>& refresh_cutoff)
      : database_(database), refresh_cutoff_(refresh_cutoff), ocr_(database) {}

  void consider(const std::string& path, uint32_t depth) {
    if (!has_readable_name(path)) return;
    const auto details = file_details(path);
    if (!details || details->is_cloud_placeholder) return;
    const FileState file(path, details->modified, details->size);
    // An empty or oversized file is not read, and what the index kept of an earlier state has to
    // go.
    if (file.size == 0 || file.size > kLargestReadFile) return forget_earlier_content(database_, file);

    const IngestClass known = classify_for_ingest(database_, file, ocr_);
    if (known == IngestClass::kWordsOnly) {
      without_cards_.push_back({depth, path});
    } else if (known == IngestClass::kIngest ||
               (refresh_cutoff_ && gave_nothing_before(database_, path, known, *refresh_cutoff_))) {
      without_words_.push_back({depth, path});
    } else {
      ++(known == IngestClass::kUnchanged ? unchanged_ : unreadable_);
    }
  }

  // Files that lack only their cards do not count here, so their list may grow beyond this limit.
  bool is_full() const { return without_words_.size() >= kMostCandidates; }

  std::vector<std::string> without_words() {
    std::vector<std::string> paths;
    for (Candidate& candidate : without_words_) paths.push_back(std::move(candidate.path));
    return paths;
  }

  WalkSelection select() {
    WalkSelection selection;
    // Files without words choose first, and those without cards get the places that remain. With
    // 320 and 400 of them, 320 and then 500 - 320 = 180 are taken, and 220 are left without cards.
    selection.left_without_words = take_shallowest(without_words_, selection.paths);
    selection.without_words = selection.paths.size();
    // take_shallowest has sorted the list and moved out as many paths as were selected, so the
    // untouched ones begin at this index.
    for (size_t i = selection.without_words; i < without_words_.size(); ++i)
      selection.left.push_back(std::move(without_words_[i].path));
    selection.left_without_cards = take_shallowest(without_cards_, selection.paths);
    log_info(
        "[ingest_directory] Indexing {} of {} indexable files ({} unchanged, {} unreadable files skipped)",
        selection.paths.size(), without_words_.size() + without_cards_.size(), unchanged_, unreadable_);
    return selection;
  }

 private:
  bool has_readable_name(const std::string& path) const {
    const std::string_view name = search_name(path);
    return !name.starts_with('.') && !is_system_junk_file(name) &&
           (is_text_extractable(path) || (ocr_.is_enabled && is_ocr_candidate(path))) &&
           to_valid_utf8(path) == path;
  }

  // Answers how many are left.
  static size_t take_shallowest(std::vector<Candidate>& candidates, std::vector<std::string>& selected) {
    // Stable, so that files of equal depth keep the order in which they were met.
    std::ranges::stable_sort(candidates, {}, &Candidate::depth);
    const size_t taken = std::min(candidates.size(), kMostSelected - selected.size());
    for (size_t i = 0; i < taken; ++i) selected.push_back(std::move(candidates[i].path));
    return candidates.size() - taken;
  }

  Database& database_;
  // A reference, so the optional must outlive this object. That is why choose_unread gives its
  // empty one a name.
  const std::optional<std::string>& refresh_cutoff_;
  const OcrConditions ocr_;
  std::vector<Candidate> without_words_;
  std::vector<Candidate> without_cards_;
  size_t unchanged_ = 0;
  size_t unreadable_ = 0;
};

}  // namespace

WalkSelection ingest_walk(Database& database, const std::string& root, uint32_t max_depth,
                          const std::optional<std::string>& refresh_cutoff, const Run& run) {
  KnownNames names(database, [&](const Connection& db) { return has_wanted_mark(db, root); });
  Candidates candidates(database, refresh_cutoff);
  // A root that is itself a file is considered at depth 0.
  if (const auto facts = file_facts(root); facts && facts->kind == FileKind::kFile)
    candidates.consider(root, 0);
  walk(root, {.max_depth = max_depth}, [&](const WalkEntry& entry) {
    // A stop ends the walk but not the function: the names met so far are stored, and a selection
    // is still made from them.
    if (run.stopped()) return WalkStep::kStop;
    if (entry.error) return WalkStep::kOn;
    if (entry.kind == FileKind::kFolder) {
      return entry.name().starts_with('.') || is_duplicates_folder_name(entry.name()) ? WalkStep::kSkip
                                                                                      : WalkStep::kOn;
    }
    if (entry.kind == FileKind::kFile) {
      names.add(entry.path.native());
      if (!candidates.is_full()) candidates.consider(entry.path.native(), entry.depth);
    }
    return WalkStep::kOn;
  });
  names.store();
  return candidates.select();
}

std::vector<std::string> choose_unread(Database& database, const std::vector<std::string>& paths) {
  const std::optional<std::string> no_cutoff;
  Candidates candidates(database, no_cutoff);
  for (const std::string& path : paths) {
    if (!candidates.is_full()) candidates.consider(path, 0);
  }
  return candidates.without_words();
}

}  // namespace quorva
