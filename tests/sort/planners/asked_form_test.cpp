/*
 * Checks AskedForm, which reads a model's answer and asks once more when its form is wrong. The
 * model is replaced by a callback that records each question and returns what the test has put
 * into again. Rows from the second answer complete those already understood, and a model that
 * fails to correct itself is not asked a second time by the same form.
 */
#include "sort/planners/asked_form.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "llm/protocol/errors.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::HasSubstr;

class AskedFormTest : public testing::Test {
 protected:
  AskedForm new_form() {
    // The value of again is looked up when the question is asked, so a test may set it before or
    // after making the form. The word "fails" stands for a call that throws.
    return AskedForm(sort, [this](const LLMRequest& question) {
      questions.push_back(question.user_prompt);
      if (again == "fails") throw LLMError::rate_limited(60);
      return again;
    });
  }

  SortToPlan sort{.files = {input_file("rent.pdf"), input_file("a.txt")}, .prompt = "By topic"};
  std::string again;  // What the model answers when it is asked once more.
  std::vector<std::string> questions;
};

const std::string kAsAsked =
    R"([{"file":"rent.pdf","targetFolder":"Home"},{"file":"a.txt","targetFolder":"Notes"}])";
// The first row is usable, but the second names its folder under a key that is not accepted, which
// leaves a.txt unclear.
const std::string kHalf = R"([{"file":"rent.pdf","targetFolder":"Home"},{"file":"a.txt","folder":"Notes"}])";

TEST_F(AskedFormTest, IsAskedForWhereAnAnswerHasAnother) {
  again = kAsAsked;
  AskedForm form = new_form();
  // Also how often the model was asked once more.
  const auto read = [&](const std::string& answer) {
    // The number at the end is a running total over all reads. It goes from 1 to 2 for kHalf
    // because the earlier question was answered well, so asking again is still allowed.
    std::string says;
    for (const SortingPlan& row : form.read(answer, sort.files).rows)
      says += row.file + ": " + row.target_folder + ", ";
    return says + std::to_string(questions.size());
  };
  EXPECT_EQ(read(kAsAsked), "rent.pdf: Home, a.txt: Notes, 0");
  EXPECT_EQ(read("I can't do that."), "0") << "A refusal is told as it is.";
  EXPECT_EQ(read(R"({"a.txt":"Notes"})"), "rent.pdf: Home, a.txt: Notes, 1");
  EXPECT_EQ(read(kHalf), "rent.pdf: Home, a.txt: Notes, 2");
  EXPECT_THAT(questions.back(),
              AllOf(HasSubstr(kHalf), HasSubstr(R"(: {"file":"a.txt","folder":"Notes"}. Write)")))
      << "It sees its answer, and what is wrong with it.";
}

TEST_F(AskedFormTest, IsAskedForNoMoreOnceTheModelCannotWriteIt) {
  // None of these replies gives a folder for a.txt. The first read asks and gets nowhere, the
  // second must not ask, which makes one question for two answers. The row for rent.pdf has to
  // survive both times.
  for (const char* reply : {"", "fails", "No.", R"({"Home":["rent.pdf"]})", R"({"sortingPlan":[]})"}) {
    again = reply;
    questions.clear();
    AskedForm form = new_form();
    for (int answers = 0; answers < 2; ++answers) {
      const PlanReply plan = form.read(kHalf, sort.files);
      EXPECT_EQ(plan.rows.size(), 1u) << reply;
      EXPECT_TRUE(plan.unclear.contains("/in/a.txt")) << reply;
    }
    EXPECT_EQ(questions.size(), 1u) << reply;
  }
}

}  // namespace
}  // namespace quorva
