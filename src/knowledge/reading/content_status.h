// Whether the content of files can help to sort them.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "json/type.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {

enum class ContentReadiness {
  kReady,
  kPending,     // It can be read, and hasn't been.
  kUnreadable,  // It can't be read as things are.
  kMetadata,    // Only name, dates and the like can help.
};
template <>
inline constexpr auto json::names_of<ContentReadiness> =
    json::names<ContentReadiness>({{ContentReadiness::kReady, "ready"},
                                   {ContentReadiness::kPending, "pending"},
                                   {ContentReadiness::kUnreadable, "unreadable"},
                                   {ContentReadiness::kMetadata, "metadata"}});

enum class ContentReadinessReason {
  kExtractedContent,
  kNotRead,
  kReadFailed,
  kAnalysisDisabled,
  kUnavailable,
  kCloudOnly,
  kEmptyOrTooLarge,
  kUnsupportedType,
};
template <>
inline constexpr auto json::names_of<ContentReadinessReason> =
    json::names<ContentReadinessReason>({{ContentReadinessReason::kExtractedContent, "extracted_content"},
                                         {ContentReadinessReason::kNotRead, "not_read"},
                                         {ContentReadinessReason::kReadFailed, "read_failed"},
                                         {ContentReadinessReason::kAnalysisDisabled, "analysis_disabled"},
                                         {ContentReadinessReason::kUnavailable, "unavailable"},
                                         {ContentReadinessReason::kCloudOnly, "cloud_only"},
                                         {ContentReadinessReason::kEmptyOrTooLarge, "empty_or_too_large"},
                                         {ContentReadinessReason::kUnsupportedType, "unsupported_type"}});

struct ContentStatus {
  ContentReadiness readiness;
  ContentReadinessReason reason;
};

// What the status depends on beside the file: asked once for a list.
struct ReadingConditions {
  explicit ReadingConditions(const Connection& db);
  bool is_analysis_enabled;
  OcrConditions ocr;
};

// `is_known` tells that the index holds something of the file's content.
ContentStatus file_content_status(Database& database, const std::string& path, bool is_known,
                                  const ReadingConditions& conditions);

// The readiness of each file, in the order of the paths.
std::vector<std::pair<std::string, ContentReadiness>> content_analysis_context(
    Database& database, const std::vector<std::string>& paths);

}  // namespace quorva
