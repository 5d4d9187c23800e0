#include "sort/preview/plan_iteration.h"

#include <gmock/gmock.h>

#include "db/settings.h"
#include "tests/sort/input_file.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

class PlanIterationTest : public WithModel {
 protected:
  std::string iterate(const char* language = "English") {
    try {
      return json::to_json_string(iterate_sort(*db, models, files, plan, "Bills to {Finance}", language, {}));
    } catch (const Error& error) {
      return error.what();
    }
  }

  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", std::nullopt);
  std::vector<InputFile> files{input_file("bill.pdf", {{"contentPreview", "Dear Ms Kestrel"}}),
                               input_file("Old/bill.pdf"), input_file("me.jpg"), input_file("to do.txt")};
  ExistingPlan plan{{"Letters"}, {{"bill.pdf", "Letters", {}, Sentence("A bill."), {}, {}}}};
};

TEST_F(PlanIterationTest, TheWholePlanIsWrittenAnew) {
  answer(
      R"( {"newFolders": ["Finance", "../Others"], "leftInPlace": [{"file": "to do.txt"}, {"file": "diary.txt"}],
             "sortingPlan": [{"file": "bill.pdf", "sourcePath": "/in/bill.pdf", "targetFolder": "/Finance/"},
                             {"file": "Old/bill.pdf", "targetFolder": "../../etc"},
                             {"file": "passwords.txt", "targetFolder": "Finance"},
                             {"file": "to do.txt", "targetFolder": "Finance"},
                             {"file": "me.jpg", "targetFolder": "Faces", "reason": "Grouped by face similarity"}]})");
  EXPECT_EQ(
      iterate(),
      R"({"newFolders":["Finance"],"sortingPlan":[{"file":"bill.pdf","targetFolder":"Finance","rename":null,"reason":null,"sourcePath":"/in/bill.pdf"}],)"
      R"("leftInPlace":[{"file":"to do.txt","sourcePath":"/in/to do.txt","targetFolder":"Finance"},)"
      R"({"file":"Old/bill.pdf","reason":"The plan names no folder for it inside the sorted one.","reasonPhrase":{"code":"sort.no_folder_named","facts":{}},"sourcePath":"/in/Old/bill.pdf"},)"
      R"({"file":"me.jpg","reason":"Quorva can't see who or what is in a photo or video, so this was left where it is.","reasonPhrase":{"code":"sort.unseen","facts":{}},"sourcePath":"/in/me.jpg","targetFolder":"Faces"}],)"
      R"("error":null,"message":null})");
  EXPECT_THAT(question(),
              AllOf(HasSubstr(R"("targetFolder": "Letters")"), HasSubstr(R"("fileId":"Old/bill.pdf")"),
                    HasSubstr("instruction:\nBills to {Finance}\n")));
}

TEST_F(PlanIterationTest, WordsFromInsideFilesAreToldOnlyWhenThePersonAllowsIt) {
  for (const auto& [setting, told] : {std::pair("", false), {"TRUE", false}, {"true", true}, {"1", true}}) {
    if (*setting) write_setting(*db, "content_analysis_enabled", setting);
    iterate("Deutsch");
    EXPECT_EQ(question().find("Kestrel") != std::string::npos, told) << setting;
  }
  EXPECT_THAT(instruction(), HasSubstr("in Deutsch"));
}

TEST_F(PlanIterationTest, TheAnswerHasRoomForAllFiles) {
  const auto room = [&] {
    return json::parse(server.requests().back().body).count_at("/max_completion_tokens");
  };
  iterate();
  EXPECT_EQ(room(), 4096);
  for (int n = 0; n < 60; ++n) files.push_back(input_file(std::to_string(n)));
  iterate();
  EXPECT_GT(room(), 64 * 150);
}

TEST_F(PlanIterationTest, AReplyThatIsNoPlanIsAFailure) {
  answer("I can't change this plan.");
  EXPECT_THAT(iterate(), StartsWith("Failed to parse iteration response: "));
  server.play(R"([{"status": 500}])");
  EXPECT_THAT(iterate(), StartsWith("LLM request failed: Request failed: "));
}

}  // namespace
}  // namespace quorva
