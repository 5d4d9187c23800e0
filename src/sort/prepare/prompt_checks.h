// What a model says about the wish for a sort before the sort begins. An answer that can't be read never
// holds a sort up: it counts as one that has nothing to say. The functions throw LLMError when no answer
// comes.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "documents/facts/file_metadata.h"
#include "json/record.h"
#include "llm/service.h"

namespace quorva {

// --- Can the program do at all what is wished? ---

struct PromptValidation {
  bool valid = true;
  std::optional<std::string> reason;
  std::optional<std::string> suggested_prompt;
  std::optional<std::string> category;  // Why it was refused: "destructive", "network", "complex"...
  static const json::Record record;
};

// The reason is written in that language. Who needs longer than three seconds for it is not waited for.
PromptValidation validate_sort_prompt(LLMService& models, std::string_view prompt, uint32_t file_count,
                                      std::string_view language, const Run& run);

// --- Which settings does the wish need? ---

struct ContentDepth {
  std::string level = "none";  // How much of the files must be read: also "preview" or "full".
  std::string confidence = "low";
  std::string reason;
  static const json::Record record;
};

struct MetadataSignal {
  std::string signal;  // What else models should be told of the files: "exif_date", "location"...
  std::string reason;
  static const json::Record record;
};

struct SortScope {
  std::string kind;  // "scoped_subset" when only some of the files are meant, else "open_ended".
  std::optional<std::string> target_folder;
  std::string reason;
  static const json::Record record;
};

struct SortPreflightResult {
  ContentDepth content_depth;
  std::vector<MetadataSignal> metadata_signals;
  std::optional<std::string> summary;
  std::optional<SortScope> scope;
  static const json::Record record;
};

SortPreflightResult analyze_sort_settings(LLMService& models, std::span<const FileMetadata> files,
                                          std::string_view prompt, const Run& run);

// --- Would other words make more of what is known about the files? ---

struct PromptRecommendation {
  bool should_suggest = false;
  std::string original_prompt;
  std::optional<std::string> suggested_prompt;
  std::optional<std::string> reason;
  std::vector<std::string> capabilities;
  static const json::Record record;
};

PromptRecommendation analyze_prompt(LLMService& models, std::span<const FileMetadata> files,
                                    const std::string& prompt, const Run& run);

}  // namespace quorva
