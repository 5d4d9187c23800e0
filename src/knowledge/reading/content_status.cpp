#include "knowledge/reading/content_status.h"

#include "db/index/file_mentions.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/text/readable_types.h"
#include "knowledge/reading/permission.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

ContentStatus status_of(ContentReadinessReason reason) {
  switch (reason) {
    case ContentReadinessReason::kExtractedContent:
      return {ContentReadiness::kReady, reason};
    case ContentReadinessReason::kNotRead:
      return {ContentReadiness::kPending, reason};
    case ContentReadinessReason::kReadFailed:
      return {ContentReadiness::kUnreadable, reason};
    default:
      return {ContentReadiness::kMetadata, reason};
  }
}

bool cannot_be_read(Database& database, const FileState& file, const OcrConditions& ocr) {
  if (was_tried(database, file, ocr)) return true;
  if (!is_ocr_candidate(file.path)) return false;
  if (!ocr.is_enabled && !is_text_extractable(file.path)) return true;
  return ocr_cache_lookup_for_file(database, file.path) == OcrCacheState::kBlank;
}

}  // namespace

ReadingConditions::ReadingConditions(const Connection& db)
    : is_analysis_enabled(is_content_analysis_enabled(db)), ocr(db) {}

ContentStatus file_content_status(Database& database, const std::string& path, bool is_known,
                                  const ReadingConditions& conditions) {
  using Reason = ContentReadinessReason;
  if (is_known) return status_of(Reason::kExtractedContent);
  if (!is_text_extractable(path) && !is_ocr_candidate(path)) return status_of(Reason::kUnsupportedType);
  if (!conditions.is_analysis_enabled) return status_of(Reason::kAnalysisDisabled);
  const auto details = file_details(path);
  if (!details || details->kind != FileKind::kFile) return status_of(Reason::kUnavailable);
  if (details->is_cloud_placeholder) return status_of(Reason::kCloudOnly);
  if (details->size == 0 || details->size > kLargestReadFile) return status_of(Reason::kEmptyOrTooLarge);
  const FileState file(path, details->modified, details->size);
  return status_of(cannot_be_read(database, file, conditions.ocr) ? Reason::kReadFailed : Reason::kNotRead);
}

std::vector<std::pair<std::string, ContentReadiness>> content_analysis_context(
    Database& database, const std::vector<std::string>& paths) {
  const ReadingConditions conditions(database);
  std::vector<std::pair<std::string, ContentReadiness>> context;
  for (const std::string& path : paths) {
    const bool has_mentions = file_has_live_mentions(database, path);
    const bool is_known = has_mentions && indexed_content(database, path) != IndexedContent::kOutdated;
    context.emplace_back(path, file_content_status(database, path, is_known, conditions).readiness);
  }
  return context;
}

}  // namespace quorva
