/*
 * Checks how folder trees offered for a sort come out of a model's reply: which trees survive,
 * which folders are added or dropped, and when no model is asked. A test sets the files and
 * prompt, plays a reply and calls options(), which runs the planner and flattens each tree to
 * text. Progress payloads gather in events on the way.
 */
#include "sort/preview/taxonomy_options.h"

#include <gmock/gmock.h>

#include "base/clock.h"
#include "db/settings.h"
#include "tests/sort/input_file.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class TaxonomyOptionsTest : public WithModel {
 protected:
  // "0 By client: Clients, Other"
  std::vector<std::string> options(uint32_t count = 3) {
    std::vector<std::string> texts;
    for (const TaxonomyOption& option :
         plan_sort_taxonomies(*db, models, sort, count,
                              tasks.start("", [this](auto, auto payload) { events.push_back(payload); }))) {
      // Checked for each tree returned, so top_level has to match the folders as they stand after
      // additions and removals.
      EXPECT_EQ(option.top_level, distinct_top_level_roots(option.folders));
      texts.push_back(std::to_string(option.id) + " " + option.label.text + ":");
      for (const std::string& folder : option.folders) texts.back() += " " + folder;
    }
    return texts;
  }

  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", std::nullopt);
  TaskList tasks;
  std::vector<std::string> events;
  SortToPlan sort{.files = {input_file("a.txt"), input_file("b.pdf")},
                  .contexts = {},
                  .prompt = "Tidy up",
                  .language = "Deutsch",
                  .folders = {}};
};

TEST_F(TaxonomyOptionsTest, ThePersonMayChooseAmongTrees) {
  FixedClock clock{WallTime()};  // No time passes, so only the last file is reported.
  write_setting(*db, "content_analysis_enabled", "true");
  // Growing an empty file gives it a length without writing data. It is the one expected under
  // notLocal below.
  const auto far_away = sandbox.write("far away.txt", "");
  std::filesystem::resize_file(far_away, 100'000);
  sort.files.push_back(json::Value::Object{{"path", far_away.string()}, {"name", "far away.txt"}});
  Connection(db).run(
      "INSERT INTO entities (id, kind, name, source_file_path, created_at, updated_at)"
      " VALUES ('1', 'organization', 'Kestrel Mining', '', '', '')");
  // The path is the one input_file gives b.pdf, which is how the organization gets its count of
  // one file.
  Connection(db).run(
      "INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES ('1', '/in/b.pdf', '')");

  // The first tree gains Uncategorized, the second has no folders and is dropped, and the third
  // has a blank label, so it is called Option. Ids are given after the drop, hence 1 and not 2.
  answer(R"({"options": [{"label": "By client", "folders": ["Clients/{Client}", "Other"]},
                         {"label": "Bad", "folders": []},
                         {"label": " ", "folders": ["Letters", "Uncategorized"]}]})");
  // Seven trees are requested, but the question below asks for 3.
  EXPECT_THAT(options(7), ElementsAre("0 By client: Clients/{Client} Other Uncategorized",
                                      "1 Option: Letters Uncategorized"));
  EXPECT_THAT(events, ElementsAre(R"({"phase":"context","processed":3,"total":3,"notLocal":1})",
                                  R"({"phase":"model","processed":3,"total":3,"notLocal":1})"));
  EXPECT_THAT(question(), AllOf(HasSubstr("Organizations: Kestrel Mining (1 files)"),
                                HasSubstr("folder names in Deutsch."), HasSubstr("Design 3 DIFFERENT")));
}

// The prompt fixes Work and Home as the roots, so both lead each tree, while Travel and Sports go.
// That makes the second tree equal to the first, and the third gets id 2.
TEST_F(TaxonomyOptionsTest, WhatTheWishFixesStandsInEachTreeAndNoTreeComesTwice) {
  sort.prompt = "Top-level folders:\n- Work\n- Home";
  answer(R"({"options": [{"label": "1", "folders": ["Work/Bills", "Travel"]},
                         {"label": "2", "folders": ["Sports", "Work/Bills"]},
                         {"label": "3", "folders": ["Home/Garden", "Work"]}]})");
  EXPECT_THAT(options(), ElementsAre("0 1: Work Home Work/Bills", "2 3: Work Home Home/Garden"));
}

TEST_F(TaxonomyOptionsTest, WithoutAUsableAnswerThereIsNothingToChoose) {
  for (const char* reply : {"I can't.", R"({"options": []})", R"({"options": [{"folders": ["One"]}]})"}) {
    answer(reply);
    EXPECT_THAT(options(), IsEmpty()) << reply;
  }
  // A server error is thrown on, unlike an unusable reply. Three replies and this one make four
  // requests, so it isn't tried again.
  server.play(R"([{"status": 500}])");
  EXPECT_THROW(options(), LLMError) << "The size of the folder isn't to blame.";
  EXPECT_EQ(server.requests().size(), 4u);

  // The name alone is 960,000 characters long. The result is empty without a request, so the size
  // is judged before the model is called.
  sort.files.push_back(input_file(std::string(960'000, 'a')));
  EXPECT_THAT(options(), IsEmpty());
  EXPECT_EQ(server.requests().size(), 4u) << "No model reads so much.";
}

}  // namespace
}  // namespace quorva
