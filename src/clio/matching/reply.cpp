#include "clio/matching/reply.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>

#include "base/log.h"
#include "clio/api/failures.h"
#include "clio/matching/names.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/reply.h"

namespace quorva::clio {

const json::Record ClioMatterMatch::record{
    "ClioMatterMatch",
    json::field("matter_id", &ClioMatterMatch::matter_id),
    json::field("confidence", &ClioMatterMatch::confidence),
    json::field("rationale", &ClioMatterMatch::rationale),
    json::field("matter", &ClioMatterMatch::matter),
};

const json::Record ClioFileMatch::record{
    "ClioFileMatch",
    json::field("file_id", &ClioFileMatch::file_id),
    json::field("file_path", &ClioFileMatch::file_path),
    json::field("no_match", &ClioFileMatch::no_match),
    json::field("matches", &ClioFileMatch::matches),
    json::field("top_confidence", &ClioFileMatch::top_confidence),
    json::field("default_action", &ClioFileMatch::default_action),
    json::field("category_id", &ClioFileMatch::category_id),
    json::field("category_name", &ClioFileMatch::category_name),
    json::field("suggested_name", &ClioFileMatch::suggested_name),
};

namespace {

constexpr float kCertain = 0.85f;
constexpr float kProbable = 0.65f;

struct LLMMatch {
  std::string matter_id;
  float confidence = 0;
  std::string rationale;
  static const json::Record record;
};

struct LLMAssignment {
  std::string file_id;
  bool no_match = false;
  std::vector<LLMMatch> matches;
  std::optional<std::string> category_id;
  std::optional<std::string> suggested_name;
  static const json::Record record;
};

const json::Record LLMMatch::record{
    "LLMMatch",
    json::field("matter_id", &LLMMatch::matter_id),
    json::field("confidence", &LLMMatch::confidence),
    json::field("rationale", &LLMMatch::rationale).defaulted(),
};

const json::Record LLMAssignment::record{
    "LLMAssignment",
    json::field("file_id", &LLMAssignment::file_id),
    json::field("no_match", &LLMAssignment::no_match).defaulted(),
    json::field("matches", &LLMAssignment::matches).defaulted(),
    json::field("category_id", &LLMAssignment::category_id).defaulted(),
    json::field("suggested_name", &LLMAssignment::suggested_name).defaulted(),
};

// Some models write the ids of matters as numbers.
json::Value with_text_ids(json::Value assignment) {
  auto* members = assignment.get<json::Value::Object>();
  if (!members) return assignment;
  for (auto& [key, value] : *members) {
    if (const auto* number = value.get<int64_t>(); number && key.ends_with("_id"))
      value = std::to_string(*number);
    if (auto* list = value.get<json::Value::Array>()) {
      for (json::Value& element : *list) element = with_text_ids(std::move(element));
    }
  }
  return assignment;
}

// By file. Of several for one file the last counts; what can't be read is left out.
std::map<std::string, LLMAssignment> read_assignments(std::string_view reply) {
  const auto list = find_list_in_reply(reply, "assignments", "file_id");
  if (!list)
    throw Error(meaning({kModelUnreadable, {{"words", "it has no list of assignments"}}},
                        "matter_matching response not valid JSON: it has no list of assignments"));
  std::map<std::string, LLMAssignment> by_file;
  for (const json::Value& element : *list) {
    try {
      const auto assignment = json::from_json<LLMAssignment>(with_text_ids(without_nulls(element)));
      by_file[assignment.file_id] = assignment;
    } catch (const json::ReadError& error) {
      log_warn("[clio] one assignment can't be read: {}", error.what());
    }
  }
  return by_file;
}

std::vector<ClioMatterMatch> offered_matches(const LLMAssignment& assignment, const Question& question) {
  std::vector<ClioMatterMatch> matches;
  for (const auto& [matter_id, confidence, rationale] : assignment.matches) {
    const auto matter = std::ranges::find(question.candidates, matter_id, &ClioMatterBrief::id);
    if (matter == question.candidates.end()) continue;
    matches.push_back({matter_id, std::clamp(confidence, 0.0f, 1.0f), rationale, *matter});
  }
  std::ranges::stable_sort(matches, std::greater(), &ClioMatterMatch::confidence);
  return matches;
}

DefaultAction action_for(float confidence) {
  if (confidence >= kCertain) return DefaultAction::kUpload;
  return confidence >= kProbable ? DefaultAction::kNeedsReview : DefaultAction::kSkip;
}

ClioFileMatch file_match_from_assignment(const FileForMatching& file, const LLMAssignment& assignment,
                                         const Question& question) {
  ClioFileMatch result{file.file_id, file.path};
  if (assignment.no_match || assignment.matches.empty()) return result;
  result.matches = offered_matches(assignment, question);
  if (!result.matches.empty()) {
    result.no_match = false;
    result.top_confidence = result.matches.front().confidence;
    result.default_action = action_for(*result.top_confidence);
  }
  for (const ClioCategory& category : question.categories) {
    if (category.id != assignment.category_id) continue;
    result.category_id = category.id;
    result.category_name = category.name;
  }
  result.suggested_name = clean_suggested_name(assignment.suggested_name.value_or(""), file.name);
  return result;
}

}  // namespace

std::vector<ClioFileMatch> parse_matter_match_reply(const Question& question, std::string_view reply) {
  std::map<std::string, LLMAssignment> assignments = read_assignments(reply);
  std::vector<ClioFileMatch> results;
  for (const FileForMatching& file : question.files) {
    results.push_back(file_match_from_assignment(file, assignments[file.file_id], question));
  }
  return results;
}

}  // namespace quorva::clio
