/*
 * Turns the model's reply into one proposal for each file of the question. The rows are read into
 * a map by file id, and their confidences are brought to one scale from 0 to 1 before any file is
 * judged, since the limits for a tie, a review and an upload are shares. Then each file's matches
 * are ranked and held against the candidates and categories that were offered. A last pass over
 * the finished proposals takes away suggested names that too many files have in common.
 */
#include "clio/matching/reply.h"

#include <algorithm>
#include <functional>
#include <map>

#include "clio/matching/names.h"
#include "llm/protocol/reply.h"

namespace quorva::clio {

// The matches inside an Assignment are read through this record too, so a match without a
// rationale has to be readable.
const json::Record ClioMatterMatch::record{
    "ClioMatterMatch",
    json::field("matter_id", &ClioMatterMatch::matter_id),
    json::field("confidence", &ClioMatterMatch::confidence),
    json::field("rationale", &ClioMatterMatch::rationale).defaulted(),
    json::field("matter", &ClioMatterMatch::matter),
};

const json::Record ClioFileMatch::record{
    "ClioFileMatch",
    json::field("file_id", &ClioFileMatch::file_id),
    json::field("file_path", &ClioFileMatch::file_path),
    json::field("no_match", &ClioFileMatch::no_match),
    json::field("matches", &ClioFileMatch::matches),
    json::field("top_confidence", &ClioFileMatch::top_confidence),
    json::field("is_tie", &ClioFileMatch::is_tie),
    json::field("default_action", &ClioFileMatch::default_action),
    json::field("category_id", &ClioFileMatch::category_id),
    json::field("category_name", &ClioFileMatch::category_name),
    json::field("suggested_name", &ClioFileMatch::suggested_name),
};

namespace {

constexpr float kCertain = 0.85f;
constexpr float kClearLead = 0.16f;  // Two that are both certain never have it.

// One row of the reply, before it is held against the question. Its defaults also serve a file
// that the reply passes over, so they must lead proposal() to no match.
struct Assignment {
  std::string file_id;
  bool no_match = false;
  std::vector<ClioMatterMatch> matches;
  std::string category_id;
  std::string suggested_name;
  static const json::Record record;
};
// Only file_id has no default: without it a row belongs to no file.
const json::Record Assignment::record{
    "Assignment",
    json::field("file_id", &Assignment::file_id),
    json::field("no_match", &Assignment::no_match).defaulted(),
    json::field("matches", &Assignment::matches).defaulted(),
    json::field("category_id", &Assignment::category_id).defaulted(),
    json::field("suggested_name", &Assignment::suggested_name).defaulted(),
};

using Assignments = std::map<std::string, Assignment>;  // By file.

Assignments read_assignments(std::string_view reply) {
  const auto rows = find_list_in_reply(reply, "assignments", "file_id");
  if (!rows) throw json::ReadError("it has no \"assignments\"");
  Assignments assignments;
  for (const json::Value& row : *rows) {
    auto read = json::from_json<Assignment>(fitted(without_nulls(row), json::type_of<Assignment>));
    // emplace() refuses an id that is already there, and that turns down the whole reply, not just
    // the second row.
    if (!assignments.emplace(read.file_id, read).second) throw json::ReadError("a file stands in it twice");
  }
  return assignments;
}

// 72 is 72 %, and beside that 1 isn't certain.
void in_shares(Assignments& assignments) {
  // Gathered over all files first, because a single value above 1 sets the scale for every one. 72
  // and 1 become 0.72 and 0.01, while 0.72 and 1 stay as they are. What is still out of range,
  // such as 150 %, is clamped to 1.
  std::vector<float*> shares;
  for (auto& [file, assignment] : assignments)
    for (ClioMatterMatch& match : assignment.matches) shares.push_back(&match.confidence);
  const bool are_percent = std::ranges::any_of(shares, [](const float* share) { return *share > 1; });
  for (float* share : shares) *share = std::clamp(*share / (are_percent ? 100 : 1), 0.0f, 1.0f);
}

// Of two that are nearly as likely, nobody knows which one is meant.
bool is_tie(const std::vector<ClioMatterMatch>& ranked) {
  // Needs the likeliest first. 0.9 beside 0.8 leads by only 0.1 and is a tie, 0.9 beside 0.7 is
  // none.
  return ranked.size() > 1 && ranked[0].confidence - ranked[1].confidence < kClearLead;
}

// Nor does anybody know one that was made up.
DefaultAction action_for(const std::vector<ClioMatterMatch>& ranked) {
  // The list must be sorted and not empty. With an offered matter, 0.9 alone is uploaded, 0.7
  // alone needs review and 0.6 is skipped.
  const float best = ranked[0].confidence;
  if (!ranked[0].matter || best < kProbable || is_tie(ranked)) return DefaultAction::kSkip;
  return best >= kCertain ? DefaultAction::kUpload : DefaultAction::kNeedsReview;
}

ClioFileMatch proposal(const FileForMatching& file, const Assignment& assignment, const Question& question) {
  ClioFileMatch result{file.file_id, file.path};
  // Matches, a category or a name in the same row are then left unused.
  if (assignment.no_match) return result;
  result.matches = assignment.matches;
  // Stable, so equally likely matters keep the order of the reply.
  std::ranges::stable_sort(result.matches, std::greater(), &ClioMatterMatch::confidence);
  for (ClioMatterMatch& match : result.matches) {
    const auto matter = std::ranges::find(question.candidates, match.matter_id, &ClioMatterBrief::id);
    // Whatever the reply itself gave as the matter is replaced here, by the candidate or by
    // nothing.
    match.matter = matter == question.candidates.end() ? std::nullopt : std::optional(*matter);
  }
  // Tie and action are judged while made-up matters are still in the list. If one leads with 0.9
  // before an offered one with 0.7, the action stays kSkip, though the offered one is then the
  // first match and gives top_confidence.
  result.is_tie = is_tie(result.matches);
  if (!result.matches.empty()) result.default_action = action_for(result.matches);
  std::erase_if(result.matches, [](const ClioMatterMatch& match) { return !match.matter; });
  if (!result.matches.empty()) {
    result.no_match = false;
    result.top_confidence = result.matches[0].confidence;
  }
  const auto category = std::ranges::find(question.categories, assignment.category_id, &ClioCategory::id);
  if (category != question.categories.end()) {
    result.category_id = category->id;
    result.category_name = category->name;
  }
  result.suggested_name = clean_suggested_name(assignment.suggested_name, file.name);
  return result;
}

}  // namespace

std::vector<ClioFileMatch> parse_matter_match_reply(const Question& question, std::string_view reply) {
  Assignments assignments = read_assignments(reply);
  in_shares(assignments);
  const auto is_told = [&](const FileForMatching& file) { return assignments.contains(file.file_id); };
  // An empty list of assignments is a valid answer and leaves all files without a match. Rows that
  // name only other files are not.
  if (!assignments.empty() && std::ranges::none_of(question.files, is_told))
    throw json::ReadError("no \"file_id\" in it is that of a file");
  std::vector<ClioFileMatch> results;
  // For a file without a row, operator[] adds an empty Assignment.
  for (const FileForMatching& file : question.files)
    results.push_back(proposal(file, assignments[file.file_id], question));
  // Counted in a copy: once the first of three equal names was reset, results would hold only two,
  // and those would stay. Two files may share a name.
  for (const auto all = results; ClioFileMatch & result : results) {  // "Legal Document" tells none apart.
    if (std::ranges::count(all, result.suggested_name, &ClioFileMatch::suggested_name) > 2)
      result.suggested_name.reset();
  }
  return results;
}

}  // namespace quorva::clio
