#include "knowledge/tags/tag_refinement.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(TagRefinement, ATagThatTheModelRefusesIsOfferedNoMoreHoweverItSaysSo) {
  const std::pair<const char*, bool> cases[] = {
      {R"x({"file_name": "download (7).txt", "chosen_tags": ["School"]})x", true},
      {R"x({"file_name": "download (7).txt", "chosen_tags": []})x", false},
      {R"x({"file_name": "download (7).txt", "chosen_tags": null, "reason": "A manual."})x", false},
      {R"x({"file_name": "download (7).txt", "reason": "A manual."})x", false},
      {R"x({"file_name": "download (7).txt", "chosen_tags": "None"})x", false},
      {R"x({"file_name": "download (7)", "chosen_tags": [""]})x", false},
      {R"x({"file_name": "Download（7）.txt", "chosen_tags": []})x", false},
      {R"x({"file_name": "download (7).txt", "chosen_tags": ["Invented"]})x", true},  // That is no answer,
      {R"x({"file_name": "download (1).txt", "chosen_tags": []})x", true},            // nor is this.
  };
  for (const auto& [decision, is_offered] : cases) {
    std::vector<TagSuggestion> files{
        {.file_name = "download (7).txt", .suggestions = {{.name = "school", .confidence = 0.9F}}}};
    const auto ask = [&](const LLMRequest&, const quorva::Run&) {
      return std::string(R"({"files": [)") + decision + "]}";
    };
    refine_tag_suggestions(files, {}, ask, quorva::Run());
    EXPECT_EQ(!files.empty(), is_offered) << decision;
  }
}

}  // namespace
}  // namespace quorva
