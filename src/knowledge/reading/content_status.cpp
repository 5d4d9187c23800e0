#include "knowledge/reading/content_status.h"

#include "db/index/file_mentions.h"
#include "db/settings.h"
#include "documents/text/readable_types.h"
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

}  // namespace

bool is_content_analysis_enabled(const Connection& db) {
  const auto setting = read_setting_if_readable(db, "content_analysis_enabled");
  return setting == "true" || setting == "1";
}

ContentStatus file_content_status(std::string_view path, bool is_known, bool is_analysis_enabled) {
  using Reason = ContentReadinessReason;
  if (is_known) return status_of(Reason::kExtractedContent);
  if (!is_analysis_enabled) return status_of(Reason::kAnalysisDisabled);
  const auto details = file_details(path);
  if (!details || details->kind != FileKind::kFile) return status_of(Reason::kUnavailable);
  if (details->is_cloud_placeholder) return status_of(Reason::kCloudOnly);
  if (details->size == 0 || details->size > kLargestReadFile) return status_of(Reason::kEmptyOrTooLarge);
  if (is_text_extractable(path)) return status_of(Reason::kNotRead);
  // There is no text recognition that could read a picture.
  return status_of(is_ocr_candidate(path) ? Reason::kReadFailed : Reason::kUnsupportedType);
}

std::vector<std::pair<std::string, ContentReadiness>> content_analysis_context(
    Database& database, const std::vector<std::string>& paths) {
  const bool is_enabled = is_content_analysis_enabled(database);
  std::vector<std::pair<std::string, ContentReadiness>> context;
  for (const std::string& path : paths) {
    const bool is_known = file_has_live_mentions(database, path);
    context.emplace_back(path, file_content_status(path, is_known, is_enabled).readiness);
  }
  return context;
}

}  // namespace quorva
