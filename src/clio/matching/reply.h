// What the model answers, as proposals for the person. Nothing gets through that was not offered: a matter or
// a category that the model has made up is dropped, and of two matters that are nearly as likely none is
// chosen.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clio/matching/question.h"
#include "json/record.h"

namespace quorva::clio {

inline constexpr float kProbable = 0.65f;  // What is less is weak.

enum class DefaultAction { kUpload, kNeedsReview, kSkip };

struct ClioMatterMatch {
  std::string matter_id;
  float confidence = 0;  // From 0 to 1.
  std::string rationale;
  std::optional<ClioMatterBrief> matter;
  static const json::Record record;
};

// As it is made, it says that nothing fits.
struct ClioFileMatch {
  std::string file_id;
  std::string file_path;
  bool no_match = true;
  std::vector<ClioMatterMatch> matches = {};  // The likeliest first.
  std::optional<float> top_confidence = {};
  bool is_tie = false;  // The next one is nearly as likely.
  DefaultAction default_action = DefaultAction::kSkip;
  std::optional<std::string> category_id = {};
  std::optional<std::string> category_name = {};
  std::optional<std::string> suggested_name = {};
  static const json::Record record;
};

// One for each file of the question, in its order. Throws json::ReadError for an answer in another form.
std::vector<ClioFileMatch> parse_matter_match_reply(const Question& question, std::string_view reply);

}  // namespace quorva::clio

namespace quorva {

template <>
inline constexpr auto json::names_of<clio::DefaultAction> =
    json::names<clio::DefaultAction>({{clio::DefaultAction::kUpload, "upload"},
                                      {clio::DefaultAction::kNeedsReview, "needs_review"},
                                      {clio::DefaultAction::kSkip, "skip"}});

}  // namespace quorva
