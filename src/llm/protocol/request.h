// What a feature asks a model.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

enum class TaskType {
  kSort,               // Which file goes to which folder.
  kSortIterate,        // A plan changed as the person asks.
  kSortPreflight,      // What lies in the folder, and what the person wants.
  kSortTaxonomy,       // New structures of folders.
  kEntityExtract,      // Who and what a text is about.
  kEntityExtractCard,  // The same, with relations, for several files at once.
  kRuleGenerate,       // Rules written, suggested and explained.
  kRuleRefine,         // A rule changed as the person asks.
  kSearchParse,
  kPromptRecommend,  // Also every turn of the assistant.
  kPromptValidate,
  kMatterMatching,
  kHandoffFacets,  // What a wanted file is like; also a search in plain language.
  kNameReconcile,  // One folder name out of several spellings.
};
template <>
inline constexpr auto json::names_of<TaskType> =
    json::names<TaskType>({{TaskType::kSort, "sort"},
                           {TaskType::kSortIterate, "sort_iterate"},
                           {TaskType::kSortPreflight, "sort_preflight"},
                           {TaskType::kSortTaxonomy, "sort_taxonomy"},
                           {TaskType::kEntityExtract, "entity_extract"},
                           {TaskType::kEntityExtractCard, "entity_extract_card"},
                           {TaskType::kRuleGenerate, "rule_generate"},
                           {TaskType::kRuleRefine, "rule_refine"},
                           {TaskType::kSearchParse, "search_parse"},
                           {TaskType::kPromptRecommend, "prompt_recommend"},
                           {TaskType::kPromptValidate, "prompt_validate"},
                           {TaskType::kMatterMatching, "matter_matching"},
                           {TaskType::kHandoffFacets, "handoff_facets"},
                           {TaskType::kNameReconcile, "name_reconcile"}});

enum class ResponseFormat { kJson, kText };
template <>
inline constexpr auto json::names_of<ResponseFormat> =
    json::names<ResponseFormat>({{ResponseFormat::kJson, "json"}, {ResponseFormat::kText, "text"}});

// What only some tasks tell, and only Quorva's service reads.
struct TaskMetadata {
  std::optional<std::vector<std::string>> candidate_matter_ids;
  std::optional<std::vector<std::string>> category_ids;
  std::optional<std::vector<std::string>> custom_kinds;
  std::optional<uint32_t> variants;  // How many structures of folders are asked for.
  static const json::Record record;
};

struct LLMRequest {
  TaskType task_type = TaskType::kSort;
  std::string system_prompt;
  std::string user_prompt;
  uint32_t max_tokens = 0;  // Of the answer.
  std::optional<float> temperature;
  std::optional<ResponseFormat> response_format;
  std::optional<TaskMetadata> task_metadata;
  bool is_for_people = false;  // They read the answer, or a part of it: it is in their language.
  static const json::Record record;

  bool wants_json() const { return response_format == ResponseFormat::kJson; }
};

}  // namespace quorva
