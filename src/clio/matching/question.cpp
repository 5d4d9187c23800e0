/*
 * Builds the request that asks the model to match one batch of files. The system prompt is put
 * together from fixed rules, some of which are sent only when the batch calls for them, and the
 * user prompt lists files, candidates and any categories as indented JSON. The rules speak of the
 * keys in that JSON, so both have to change together. The ids of the offered matters and
 * categories also travel as task metadata.
 */
#include "clio/matching/question.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"
#include "clio/matching/prompt_texts.h"

namespace quorva::clio {
namespace {

using Object = json::Value::Object;

// One reply covers the whole batch, so ten files leave about 200 tokens for each assignment.
constexpr uint32_t kMostTokens = 2000;

// The full path and the picked root stay out of the question; of the folders, only the names
// chosen by folder_context_names are shown.
Object shown(const FileForMatching& file) {
  return {{"file_id", file.file_id},
          {"name", file.name},
          {"folder", json::to_json_value(folder_context_names(file))},
          {"subject", json::to_json_value(file.subject)},
          {"summary", json::to_json_value(file.summary)},
          {"doc_type", json::to_json_value(file.doc_type)},
          {"entities", json::to_json_value(file.entities)}};
}

Object shown(const ClioMatterBrief& matter) {
  return {{"matter_id", matter.id},
          {"display_number", matter.display_number},
          {"description", matter.description},
          {"client_name", matter.client_name},
          {"party_names", matter.party_names}};
}

Object shown(const ClioCategory& category) {
  return {{"category_id", category.id}, {"name", category.name}};
}

std::string shown_list(const auto& all) {
  json::Value::Array list;
  for (const auto& each : all) list.emplace_back(shown(each));
  return json::to_json_string_indented(json::Value(std::move(list)));
}

std::vector<std::string> ids_of(const auto& all) {
  std::vector<std::string> ids;
  for (const auto& each : all) ids.push_back(each.id);
  return ids;
}

std::string clio_matter_matching_prompt(const Question& question) {
  const auto has_folders = [](const FileForMatching& file) { return !folder_context_names(file).empty(); };
  const auto has_entities = [](const FileForMatching& file) { return !file.entities.empty(); };
  std::vector<std::string_view> rules{kMatchingRules};
  if (!question.categories.empty()) rules.push_back(kCategoryRule);
  if (std::ranges::none_of(question.files, has_folders)) rules.push_back(kFlatFolderRule);
  if (std::ranges::none_of(question.files, has_entities)) rules.push_back(kNoEntitiesRule);
  rules.push_back(kReplyRules);
  return fmt::to_string(fmt::join(rules, "\n"));
}

std::string matter_match_user_prompt(const Question& question) {
  std::string prompt = fmt::format("Files:\n{}\n\nCandidate matters:\n{}", shown_list(question.files),
                                   shown_list(question.candidates));
  // Two further clients give "2 more clients called Hartley." The rule that caps the confidence at
  // 0.5 for a shared surname counts clients "listed or not", and this sentence is how the model
  // learns of the latter.
  for (const auto& [name, count] : question.unlisted)
    prompt += fmt::format("\n\nNot listed, for lack of room: {} more {} called {}.", count,
                          plural(count, "client", "clients"), name);
  if (!question.categories.empty()) prompt += "\n\nDocument categories:\n" + shown_list(question.categories);
  return prompt;
}

}  // namespace

LLMRequest matter_matching_request(const Question& question) {
  TaskMetadata metadata;
  metadata.candidate_matter_ids = ids_of(question.candidates);
  // Without categories the field keeps its default, in step with the rule and the list that are
  // then left out of the prompts.
  if (!question.categories.empty()) metadata.category_ids = ids_of(question.categories);
  return {.task_type = TaskType::kMatterMatching,
          .system_prompt = clio_matter_matching_prompt(question),
          .user_prompt = matter_match_user_prompt(question),
          .max_tokens = kMostTokens,
          .temperature = 0.0f,
          .response_format = ResponseFormat::kJson,
          .task_metadata = metadata,
          .is_for_people = true};
}

}  // namespace quorva::clio
