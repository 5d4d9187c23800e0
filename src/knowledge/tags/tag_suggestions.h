// Tags that fit a folder's files, judged by name, type and size against a corpus, and writing those that the
// person kept.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "json/sentence.h"
#include "knowledge/tags/tag_corpus.h"

namespace quorva {

enum class SuggestionSource { kHeuristic, kLlm };
template <>
inline constexpr auto json::names_of<SuggestionSource> = json::names<SuggestionSource>(
    {{SuggestionSource::kHeuristic, "heuristic"}, {SuggestionSource::kLlm, "llm"}});

struct SuggestedTag {
  std::string name;
  std::optional<uint8_t> color;
  float confidence = 0;  // From 0 to 1.
  SuggestionSource source{};
  static const json::Record record;
};

struct TagSuggestion {
  std::string file_path;
  std::string file_name;
  std::vector<std::string> current_tags;
  std::vector<SuggestedTag> suggestions;  // The surest first, and none that it has.
  std::optional<std::string> reason;      // The model's.
  static const json::Record record;
};

// For files that lie directly in the folder, and for which something fits.
std::vector<TagSuggestion> suggest_tags(const std::string& folder, const TagCorpus& corpus,
                                        uint64_t max_files, bool only_untagged);

struct TagApplyResult {
  uint64_t files_processed = 0;
  uint64_t files_tagged = 0;
  uint64_t files_failed = 0;
  uint64_t tags_applied = 0;
  std::vector<Sentence> errors;
  static const json::Record record;
};

inline constexpr Phrase kTaggedFileGone{"tag_library.file_gone", "File not found: {file}",
                                        Fixed("File no longer exists: {file}")};
inline constexpr Phrase kFileNotTagged{"tag_library.not_tagged", "{file}: {cause}"};

// Adds to the tags that the files have. A file that fails keeps those, and stops no other.
TagApplyResult apply_tag_suggestions(const std::vector<TagSuggestion>& files);

}  // namespace quorva
