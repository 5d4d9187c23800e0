/*
 * Turns the outcome of one reading into a result or an exception. An error is thrown with its
 * reason, except for an absent file, whose result stays empty; an ending that is neither error nor
 * summary, such as TimedOut, becomes Stopped.
 */
#include "knowledge/reading/ingest_single_file.h"

#include "knowledge/reading/permission.h"

namespace quorva {

IngestFileResult ingest_single_file(Ingestion& ingestion, const std::string& path,
                                    const std::string& device_id, const std::optional<std::string>& hints,
                                    const Run& run) {
  // The early returns hand this out as it is, with the path set and no entities.
  IngestFileResult result{path, {}, 0};
  if (!is_content_analysis_enabled(ingestion.database())) return result;

  const IngestFileOutcome outcome = ingestion.read_single_file(
      path, {OcrLabel::kOnboarding, device_id, parse_extraction_hints(hints)}, run);
  if (const auto* error = std::get_if<IngestError>(&outcome)) {
    if (error->is_absent()) return result;
    throw Error(error->reason);
  }
  const auto* summary = std::get_if<IngestSummary>(&outcome);
  if (!summary) throw Stopped();
  for (const ExtractedEntity& entity : summary->entities)
    result.entities.push_back({entity.name, entity.kind});
  result.relationships_count = summary->relationships.size();
  return result;
}

const json::Record IngestFileResult::record{
    "IngestFileResult",
    json::field("filePath", &IngestFileResult::file_path),
    json::field("entities", &IngestFileResult::entities),
    json::field("relationshipsCount", &IngestFileResult::relationships_count),
};

}  // namespace quorva
