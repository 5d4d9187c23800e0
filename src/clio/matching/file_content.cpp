/*
 * Reads from the local index what it holds on a file and hands it on in two ways: as entities with
 * a readiness for each path, or as a subject and a summary written into a file that is about to be
 * matched. Both ways first ask whether the index entry still fits the file, and neither takes
 * entities or text from an outdated one. Text for the model is shortened and scrubbed before it
 * becomes a clue.
 */
#include "clio/matching/file_content.h"

#include "base/scrubber.h"
#include "base/text.h"
#include "knowledge/graph/file_views.h"
#include "knowledge/reading/permission.h"

namespace quorva::clio {

const json::Record KnownContent::record{
    "KnownContent",
    json::field("entities", &KnownContent::entities),
    json::field("readiness", &KnownContent::readiness),
    json::field("readinessReason", &KnownContent::readiness_reason),
};

namespace {

constexpr size_t kMostEntities = 40;
constexpr size_t kLongestSummary = 300;  // In characters.

struct StoredWords {
  std::string excerpt;
  std::string summary;
};

// A missing row and a NULL column both come out as an empty string.
StoredWords stored_words(const Connection& db, const std::string& path) {
  const auto read = [](const Row& row) { return row.maybe_text(0).value_or(""); };
  return {db.first("SELECT excerpt FROM file_search WHERE path = ?", read, path).value_or(""),
          db.first("SELECT summary FROM file_index WHERE file_path = ?", read, path).value_or("")};
}

std::optional<std::string> for_model(std::string_view text) {
  text = trim(first_characters(text, kLongestSummary));
  return text.empty() ? std::nullopt : std::optional(scrub_pii(text).text);
}

}  // namespace

std::vector<KnownContent> known_contents(Database& db, const std::vector<std::string>& paths) {
  const ReadingConditions conditions(db);
  std::vector<KnownContent> contents;
  for (const std::string& path : paths) {
    KnownContent& content = contents.emplace_back();
    if (indexed_content(db, path) == IndexedContent::kCurrent) {
      for (EntityRecord& entity : file_entities(db, path)) {
        // Entities without a kind or a name are skipped below and use up none of the 40 places.
        if (content.entities.size() == kMostEntities) break;
        if (!entity.kind.empty() && !entity.name.empty())
          content.entities.push_back({std::move(entity.kind), std::move(entity.name)});
      }
    }
    const bool is_known = !content.entities.empty() || has_card(db, path);
    const ContentStatus status = file_content_status(db, path, is_known, conditions);
    content.readiness = status.readiness;
    content.readiness_reason = status.reason;
  }
  return contents;
}

void add_content_clues(Database& db, FileForMatching& file) {
  if (!is_content_analysis_enabled(db)) return;
  const IndexedContent indexed = indexed_content(db, file.path);
  if (indexed == IndexedContent::kOutdated) return;
  const StoredWords words = stored_words(db, file.path);
  // A subject that the caller has set stays. One found here needs only an entry that is not
  // outdated, while the summary needs a current one.
  if (!file.subject) {
    const std::optional<std::string> subject = subject_in(words.excerpt);
    if (subject) file.subject = for_model(*subject);
  }
  if (indexed == IndexedContent::kCurrent) file.summary = for_model(words.summary);
}

}  // namespace quorva::clio
