// What a model says about the wish for a sort before the sort begins. Of one that types and dates decide, all
// is known already, so none is asked. An answer that can't be read never holds a sort up: it counts as one
// that has nothing to say. The functions throw LLMError when no answer comes.
#pragma once

#include <cstdint>
#include <map>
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

// What the person has chosen beside their words.
struct SortChoices {
  std::string language = "English";  // Of the pages: the checks answer the person.
  std::string sorted_folder = {};    // A plan stays within it.
  std::vector<std::string> beside;   // Folders outside of it that the wish seems to name.
  std::vector<std::string> folders;  // The only ones that the sort may use; none when any.
  std::map<std::string, std::string> folder_notes;
  bool may_read = false;     // Content analysis is on.
  uint64_t unread = 0;       // Documents that could be read, and have not been.
  bool has_no_text = false;  // Nothing could be read in any of the files.
  static const json::Record record;
};

// --- Can the program do at all what is wished? ---

struct PromptValidation {
  bool valid = true;
  std::optional<std::string> reason;
  std::optional<std::string> suggested_prompt;
  std::optional<std::string> category;  // Why it was refused: "destructive", "network", "complex"...
  static const json::Record record;
};

PromptValidation validate_sort_prompt(LLMService& models, std::string_view prompt, uint32_t file_count,
                                      const SortChoices& choices, const Run& run);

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
  std::string kind;               // "scoped_subset" when only some of the files are meant, else "open_ended".
  std::vector<std::string> from;  // The subfolders whose files alone it is about; none when any.
  std::vector<std::string> to;    // Folders into which files shall go.
  std::optional<std::string> copies_to;  // The folder that the wish names for extra copies.
  std::string reason;
  static const json::Record record;
};

struct SortPreflightResult {
  ContentDepth content_depth;
  std::vector<MetadataSignal> metadata_signals;
  std::optional<std::string> summary;
  std::optional<SortScope> scope;
  bool in_subfolders = false;         // It is about files that lie in some.
  std::optional<bool> new_names;      // The wish asks for them. Some models don't say: then pages read it.
  bool remove_emptied = false;        // Folders that the sort leaves empty shall go.
  std::optional<bool> only_existing;  // No new folders are wanted.
  bool by_facts = false;              // Types and dates decide: no model is needed for the plan.
  static const json::Record record;
};

SortPreflightResult analyze_sort_settings(LLMService& models, std::span<const FileMetadata> files,
                                          std::string_view prompt, const SortChoices& choices,
                                          const Run& run);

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
                                    const std::string& prompt, const SortChoices& choices, const Run& run);

}  // namespace quorva
