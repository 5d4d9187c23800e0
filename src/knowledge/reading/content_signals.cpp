#include "knowledge/reading/content_signals.h"

#include <set>
#include <utility>

#include "base/scrubber.h"
#include "base/text.h"
#include "knowledge/graph/file_summary.h"

namespace quorva {
namespace {

constexpr size_t kMostNames = 12;

// "Kestrel Mining, Invoice": each name once, as it is first spelled.
std::string join_names(const std::vector<PromptEntityRef>& entities) {
  std::set<std::string> seen;
  std::string names;
  for (const PromptEntityRef& entity : entities) {
    if (seen.size() == kMostNames) break;
    if (!seen.insert(to_lower(entity.name)).second) continue;
    if (seen.size() > 1) names += ", ";
    names += entity.name;
  }
  return names;
}

std::optional<std::string> summary_of(Database& database, const std::string& path, bool may_read) {
  const IndexedContent indexed = indexed_content(database, path);
  if (indexed == IndexedContent::kOutdated) return std::nullopt;  // It would be sorted as the file before it.
  if (indexed == IndexedContent::kCurrent) {
    const std::vector<PromptEntityRef> entities = file_entity_names(database, path);
    if (!entities.empty()) return scrub_pii(join_names(entities)).text;
  }
  if (!may_read) return std::nullopt;
  const auto summary = read_file_summary_raw(database, path).summary;
  return summary ? std::optional(scrub_pii(*summary).text) : std::nullopt;
}

}  // namespace

std::vector<FileContentSignal> get_file_content_signals(Database& database,
                                                        const std::vector<std::string>& paths) {
  const ReadingConditions conditions(database);
  std::vector<FileContentSignal> signals;
  for (const std::string& path : paths) {
    std::optional<std::string> summary = summary_of(database, path, conditions.is_analysis_enabled);
    const bool has_content = !trim(summary.value_or("")).empty();
    const ContentStatus status = file_content_status(database, path, has_content, conditions);
    signals.push_back({path, std::move(summary), has_content, status.readiness, status.reason});
  }
  return signals;
}

const json::Record FileContentSignal::record{
    "FileContentSignal",
    json::field("path", &FileContentSignal::path),
    json::field("summary", &FileContentSignal::summary),
    json::field("hasContent", &FileContentSignal::has_content),
    json::field("readiness", &FileContentSignal::readiness),
    json::field("readinessReason", &FileContentSignal::readiness_reason),
};

}  // namespace quorva
