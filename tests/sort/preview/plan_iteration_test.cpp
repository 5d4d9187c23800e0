#include "sort/preview/plan_iteration.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include <fstream>
#include <map>
#include <random>

#include "db/settings.h"
#include "files/paths/file_names.h"
#include "sort/plan/reasons.h"
#include "tests/cases/bent_replies.h"
#include "tests/cases/cases.h"
#include "tests/seeds.h"
#include "tests/sort/input_file.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using json::Value;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using testing::UnorderedElementsAre;

class PlanIterationTest : public WithModel {
 protected:
  PlanIterationTest() {
    shown.sorting_plan = {row("payslip.pdf", "Finance"), row("bill.pdf", "Finance"),
                          row("beach.jpg", "Photos/2024", "Beach.jpg"), row("Old/bill.pdf", "Finance/Old")};
    shown.left_in_place = {{"Finance/tax.pdf", Sentence(kAlreadyFiled), "/in/Finance/tax.pdf"},
                           {"setup.exe", Sentence("An installer"), "/in/setup.exe"}};
    for (const char* place :
         {"payslip.pdf", "bill.pdf", "beach.jpg", "Old/bill.pdf", "Finance/tax.pdf", "setup.exe"})
      files.push_back(input_file(place));
  }

  static SortingPlan row(const std::string& file, const std::string& folder,
                         std::optional<std::string> rename = {}) {
    return {.file = file, .target_folder = folder, .rename = std::move(rename), .source_path = "/in/" + file};
  }

  PlanChange change(const std::string& wish, const std::string& reply) {
    server.play(json::to_json_string(
        json::Value::Array{json::Value::Object{{"contains", "That isn't the format"}, {"text", once_more}},
                           json::Value::Object{{"text", reply}}}));
    PlanChangeRequest request{.files = files, .plan = shown, .wish = wish, .base_path = "/in"};
    request.allowed_folders = allowed;
    request.last_change = last_change;
    request.plan_wish = plan_wish;
    return iterate_sort(*db, models, std::move(request), {});
  }

  // "payslip.pdf > Work", with the new name behind it; "setup.exe stays".
  std::vector<std::string> changes(const std::string& wish, const std::string& reply) {
    return texts_of(change(wish, reply));
  }

  static std::vector<std::string> texts_of(const PlanChange& changed) {
    std::vector<std::string> texts;
    for (const SortingPlan& row : changed.sorting_plan) {
      texts.push_back(fmt::format("{} > {}{}", row.source_path->substr(4), row.target_folder,
                                  row.rename ? " as " + *row.rename : ""));
    }
    for (const LeftInPlaceItem& item : changed.left_in_place)
      texts.push_back(item.source_path->substr(4) + " stays");
    return texts;
  }

  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", std::nullopt);
  std::vector<Value> files;
  ExistingPlan shown;
  std::vector<std::string> allowed;
  std::string last_change;
  std::string plan_wish = "By topic";
  std::string once_more = "I can't.";  // Where a reply isn't as it was asked for.
};

TEST_F(PlanIterationTest, AnAnswerInAFormOfItsOwnIsWrittenOnceMore) {
  once_more = R"({"sortingPlan":[{"file":"payslip.pdf","targetFolder":"Work"}]})";
  EXPECT_THAT(changes("Payslips apart", R"({"Work":["payslip"],"stays":"bill","others":"as planned"})"),
              UnorderedElementsAre("payslip.pdf > Work"));
  EXPECT_THAT(changes("Photos into Work", R"({"folderChanges":[],"Photos/2024":"Work","setup.exe":"stays"})"),
              UnorderedElementsAre("payslip.pdf > Work"));
}

std::string as_written(const Value& reply) {
  const auto* text = reply.get<std::string>();
  return text ? *text : json::to_json_string(reply);
}

// Plans, each with wishes for another one, and what somebody wrote who was asked as a model is; some as a
// small one would. "again": the answer to the second question, where the first can't be done as it says.
TEST_F(PlanIterationTest, WhatAModelWritesIsDoneAsItSays) {
  std::ifstream lines(TEST_CASES "/plan_changes.jsonl");
  size_t count = 0;
  for (std::string line; std::getline(lines, line); ++count) {
    const Value said = json::parse(line);
    if (said.find("files")) {
      plan_wish = text(said, "plan for");
      files.clear();
      shown = {};
      for (const auto& [file, folder] : read<std::map<std::string, std::string>>(said, "files")) {
        files.push_back(input_file(file));
        if (folder.empty())
          shown.left_in_place.push_back({file, Sentence("Nothing says where it belongs"), "/in/" + file});
        else
          shown.sorting_plan.push_back(row(file, folder));
      }
      continue;
    }
    last_change = said.find("last") ? text(said, "last") : "";
    once_more = said.find("again") ? as_written(*said.find("again")) : "";
    const PlanChange changed = change(text(said, "wish"), as_written(*said.find("reply")));
    const bool was_asked_again = question().find("You have answered so") != std::string::npos;
    EXPECT_EQ(was_asked_again, !once_more.empty()) << line;
    std::vector<std::string> ends = texts_of(changed);
    if (changed.undo) ends.push_back("takes back");
    if (changed.new_plan) ends.push_back("new plan: " + *changed.new_plan);
    if (changed.message) ends.push_back("says: " + *changed.message);
    EXPECT_THAT(ends, testing::UnorderedElementsAreArray(read<std::vector<std::string>>(said, "ends")))
        << line;
    EXPECT_THAT(changed.unmet, IsEmpty()) << line;
    EXPECT_THAT(changed.refused, IsEmpty()) << line;
  }
  EXPECT_GT(count, 30u);
}

TEST_F(PlanIterationTest, WhatIsOfNoUseAloneGoesAlong) {
  for (const char* file : {"trip.jpg", "trip.xmp"}) {
    files.push_back(input_file(file));
    shown.sorting_plan.push_back(row(file, "Photos/2024"));
  }
  const std::string photo = R"({"file":"trip.jpg","targetFolder":"Trip","rename":"Porto.jpg"})";
  EXPECT_THAT(changes("Trips apart", R"({"sortingPlan":[)" + photo + "]}"),
              UnorderedElementsAre("trip.jpg > Trip as Porto.jpg", "trip.xmp > Trip as Porto.xmp"));
  EXPECT_THAT(changes("All edits into Edits",
                      R"({"sortingPlan":[)" + photo + R"(,{"file":"trip.xmp","targetFolder":"Edits"}]})"),
              UnorderedElementsAre("trip.jpg > Trip as Porto.jpg", "trip.xmp > Edits"));
}

TEST_F(PlanIterationTest, OnlyWhatTheModelNamesChanges) {
  const struct {
    const char* kind;
    const char* reply;
    std::vector<std::string> changes;
  } cases[] = {
      {"one row",
       R"({"sortingPlan":[{"file":"payslip.pdf","targetFolder":"Work"}]})",
       {"payslip.pdf > Work"}},
      {"the whole plan once more",
       R"({"newFolders":["Work"],"sortingPlan":[{"file":"payslip.pdf","targetFolder":"Work"},
           {"file":"bill.pdf","targetFolder":"finance/"},{"file":"beach.jpg","targetFolder":"Photos/2024"},
           {"file":"Old/bill.pdf","targetFolder":"Finance/Old","rename":"bill.pdf"}],
           "leftInPlace":["setup.exe",{"file":"Finance/tax.pdf","reason":"already filed"}]})",
       {"payslip.pdf > Work"}},
      {"files that are in no plan",
       R"({"sortingPlan":[{"file":"diary.txt","targetFolder":"Work"},{"file":"payslip.pdf","targetFolder":"Work"}]})",
       {"payslip.pdf > Work"}},
      {"a file that keeps its new name",
       R"([{"file":"beach.jpg","targetFolder":"Holidays"}])",
       {"beach.jpg > Holidays as Beach.jpg"}},
      {"a new name alone",
       R"([{"file":"payslip.pdf","rename":"Payslip May"}])",
       {"payslip.pdf > Finance as Payslip May.pdf"}},
      {"a new name alone, and an empty folder",
       R"([{"file":"Old/bill.pdf","targetFolder":"","rename":"Rent"}])",
       {"Old/bill.pdf > Finance/Old as Rent.pdf"}},
      {"a file that stays", R"({"leftInPlace":[{"file":"./bill.pdf"}]})", {"bill.pdf stays"}},
      {"a file that stays at the top", R"([{"file":"./bill.pdf","targetFolder":"."}])", {"bill.pdf stays"}},
      {"a file that was to stay",
       R"([{"file":"setup.exe","targetFolder":"Programs"}])",
       {"setup.exe > Programs"}},
      {"nothing", R"({"sortingPlan":[],"message":"No file is a payslip."})", {}},
      {"nothing at all", "{}", {}},
  };
  for (const auto& [kind, reply, expected] : cases)
    EXPECT_THAT(changes("...", reply), testing::UnorderedElementsAreArray(expected)) << kind;
}

TEST_F(PlanIterationTest, APlannedNameThatTheModelRetypesStays) {
  shown.sorting_plan[2].rename = "Ann’s beach.jpg";
  const char* const reply = R"([{"file":"beach.jpg","targetFolder":"Holidays","rename":"Ann's beach.jpg"}])";
  EXPECT_THAT(changes("Photos into Holidays", reply), ElementsAre("beach.jpg > Holidays as Ann’s beach.jpg"));
  EXPECT_THAT(changes("No typographic quotes", reply),
              ElementsAre("beach.jpg > Holidays as Ann's beach.jpg"));
}

TEST_F(PlanIterationTest, AFolderIsRenamedOrMergedWithAllThatLiesInIt) {
  const std::vector<std::string> renamed{"payslip.pdf > Money", "bill.pdf > Money",
                                         "Old/bill.pdf > Money/Old", "Finance/tax.pdf > Money"};
  for (const char* reply :
       {R"({"folderChanges":[{"from":"Finance","to":"Money"}]})",
        R"({"Folder Changes":[{"from":"finance/","to":"Money"}]})",
        R"({"folderChanges":{"from":"Finance","to":"Money"}})",
        R"({"plan":{"folderChanges":[{"from":"Finance","to":"Money"}],"sortingPlan":[]}})"})
    EXPECT_THAT(changes("Call Finance Money", reply), testing::UnorderedElementsAreArray(renamed)) << reply;

  EXPECT_THAT(changes("", R"({"folderChanges":[{"from":"Photos/2024","to":"This year"}]})"),
              ElementsAre("beach.jpg > This year as Beach.jpg"));
  EXPECT_THAT(changes("", R"({"folderChanges":[{"from":"Photos","to":"."}]})"),
              ElementsAre("beach.jpg > 2024 as Beach.jpg"));
  EXPECT_THAT(changes("", R"({"folderChanges":[{"from":"Photos/2024","to":"photos/2024"}]})"),
              ElementsAre("beach.jpg > photos/2024 as Beach.jpg"));
  EXPECT_THAT(
      changes("", R"({"folderChanges":[{"from":"Finance","to":"Photos"},{"from":"Photos","to":"Finance"}],
                              "sortingPlan":[{"file":"./bill.pdf","targetFolder":"Bills"}]})"),
      UnorderedElementsAre("payslip.pdf > Photos", "bill.pdf > Bills", "Old/bill.pdf > Photos/Old",
                           "Finance/tax.pdf > Photos", "beach.jpg > Finance/2024 as Beach.jpg"));
  EXPECT_THAT(changes("", R"({"folderChanges":[{"from":"Music","to":"Songs"}]})"), IsEmpty());
}

// Folders are renamed, swapped, merged and left where they lie, while the same reply names some of their
// files.
TEST_F(PlanIterationTest, WhatIsSaidOfAFileWinsOverWhatIsSaidOfItsFolder) {
  // The file, and where it goes.
  const std::map<std::string, std::string> plan{
      {"rent.pdf", "Home/Rent.pdf"},    {"Old/rent.pdf", "Home/Old/rent.pdf"},
      {"Home/pan.txt", "Home/pan.txt"}, {"trip.jpg", "Work/trip.jpg"},
      {"trip.xmp", "Work/trip.xmp"},    {"In/cv.txt", "Work/2024/cv.txt"},
      {"Work/tax.pdf", "Home/tax.pdf"}, {"In/cat.txt", "cat.txt"},
      {"setup.exe", "setup.exe"},
  };
  const auto folder_in = [](const std::string& path) { return path.substr(0, path.rfind('/') + 1); };
  const auto name_in = [](const std::string& path) { return path.substr(path.rfind('/') + 1); };
  shown = {};
  files.clear();
  for (const auto& [file, place] : plan) {
    files.push_back(input_file(file));
    const std::string folder = folder_in(place);
    if (file == place)
      shown.left_in_place.push_back(
          {file, folder.empty() ? Sentence("An installer") : Sentence(kAlreadyFiled), "/in/" + file});
    else
      shown.sorting_plan.push_back(row(file, folder.substr(0, folder.rfind('/')), name_in(place)));
  }

  for (const int seed : seeds(200)) {
    std::mt19937 chance(seed);
    const auto pick = [&](size_t count) { return chance() % count; };
    const std::vector<std::string> folders{"Home", "Work", "Work/2024", "Taxes", "Taxes/New"};
    Value::Array rows, left, changes;
    std::map<std::string, std::string> changed, expected;
    for (const char* from : {"Home", "Work", "Work/2024"}) {
      const std::string to = folders[pick(folders.size())];
      const size_t kind = pick(4);
      if (kind > 1 || to == from) continue;
      changed[std::string(from) + "/"] = kind == 0 ? "" : to + "/";
      if (kind == 0)
        left.emplace_back(from);
      else
        changes.push_back(Value::Object{{"from", from}, {"to", to}});
    }
    for (const auto& [file, place] : plan) {
      std::string& end = expected[file] = place;
      const auto change = std::ranges::find_if(changed.rbegin(), changed.rend(), [&](const auto& each) {
        const auto& [from, to] = each;
        return place.starts_with(from) && !(to.starts_with(from) && place.starts_with(to));
      });
      if (change != changed.rend())
        end = change->second.empty() ? file : change->second + place.substr(change->first.size());
      const std::string to = pick(6) ? folders[pick(folders.size())] : ".", name = "New " + name_in(file);
      switch (pick(7)) {
        case 0:
          rows.push_back(Value::Object{{"file", "./" + file}, {"targetFolder", to}});
          end = name_in(place);
          if (to != ".") end.insert(0, to + "/");
          break;
        case 1:
          rows.push_back(Value::Object{{"file", "./" + file}, {"rename", name}});
          end = folder_in(end) + name;
          break;
        case 2:
          if (pick(2))
            left.push_back(Value::Object{{"file", "./" + file}, {"reason", "wished"}});
          else
            rows.push_back(Value::Object{{"file", "./" + file}, {"targetFolder", nullptr}, {"stays", true}});
          end = file;
          break;
        default:
          if (file == "trip.xmp") end = std::string(name_stem(expected["trip.jpg"])) + ".xmp";
      }
    }
    const std::string reply = json::to_json_string(
        Value::Object{{"sortingPlan", rows}, {"leftInPlace", left}, {"folderChanges", changes}});
    std::map<std::string, std::string> ends = plan;
    const PlanChange change = this->change("...", reply);
    for (const SortingPlan& row : change.sorting_plan) {
      const std::string file = row.source_path->substr(4);
      ends[file] =
          row.target_folder + (row.target_folder.empty() ? "" : "/") + row.rename.value_or(name_in(file));
    }
    for (const LeftInPlaceItem& item : change.left_in_place)
      ends[item.source_path->substr(4)] = item.source_path->substr(4);
    EXPECT_EQ(ends, expected) << "SEED=" << seed << ": " << reply;
    EXPECT_THAT(change.refused, IsEmpty()) << "SEED=" << seed << ": " << reply;
  }
}

TEST_F(PlanIterationTest, AFileThatStaysDoesntFollowItsFolder) {
  for (const char* stays :
       {R"("leftInPlace":[{"file":"payslip.pdf","reason":"the person wants it left"}])",
        R"("sortingPlan":[{"file":"payslip.pdf","targetFolder":null,"stays":true,"reason":"as wished"}])"})
    EXPECT_THAT(changes("The payslip stays where it is, and call Finance Money",
                        fmt::format(R"({{{},"folderChanges":[{{"from":"Finance","to":"Money"}}]}})", stays)),
                UnorderedElementsAre("payslip.pdf stays", "bill.pdf > Money", "Old/bill.pdf > Money/Old",
                                     "Finance/tax.pdf > Money"))
        << stays;
}

// Also when the model has written it twice.
TEST_F(PlanIterationTest, WhatNamesNothingOfThePlanIsTold) {
  const struct {
    const char* reply;
    std::vector<std::string> changes, unmet;
  } cases[] = {
      {R"({"folderChanges":[{"from":"Finance/Old","to":"Trips"},{"from":"2024","to":"Photos"}],"message":"Done."})",
       {"Old/bill.pdf > Trips"},
       {"2024"}},
      {R"({"sortingPlan":[{"file":"payslip.pdf","targetFolder":"Work"},{"file":"diary.txt","targetFolder":"Work"}],
           "leftInPlace":["the photos"]})",
       {"payslip.pdf > Work"},
       {"diary.txt", "the photos"}},
      {R"({"folderChanges":["Finance -> Money"]})", {}, {R"("Finance -> Money")"}},
  };
  for (const auto& [reply, expected, unmet] : cases) {
    once_more = reply;
    EXPECT_THAT(changes("...", reply), testing::UnorderedElementsAreArray(expected)) << reply;
    const PlanChange changed = change("...", reply);
    EXPECT_EQ(changed.unmet, unmet) << reply;
    EXPECT_EQ(changed.message, std::nullopt) << "It isn't done: " << reply;
  }
  EXPECT_THAT(question(), HasSubstr(R"(and these are none: ["\"Finance -> Money\""])"));
}

TEST_F(PlanIterationTest, AListOfFoldersHoldsUnlessThePersonNamesAnother) {
  allowed = {"Finance", "Photos"};
  const char* const reply = R"([{"file":"payslip.pdf","targetFolder":"Work"}])";
  const PlanChange refused = change("Put the payslip somewhere else", reply);
  EXPECT_THAT(refused.sorting_plan, IsEmpty());
  EXPECT_THAT(refused.left_in_place, IsEmpty());  // It goes to Finance, as before.
  ASSERT_EQ(refused.refused.size(), 1);
  EXPECT_EQ(refused.refused[0].reason, Sentence(kNoFolderFits));
  EXPECT_THAT(changes("Put the payslip into work", reply), ElementsAre("payslip.pdf > Work"));
}

// Also for one that no check would have let the planner put there.
TEST_F(PlanIterationTest, ThePersonsWordDecidesWhoseAFileIs) {
  files.push_back(input_file("Kestrel invoice.pdf"));
  shown.sorting_plan.push_back(row("Kestrel invoice.pdf", "Clients/Kestrel"));
  shown.sorting_plan.push_back(row("bill.pdf", "Clients/Weber"));
  shown.new_folders = {"Clients/Kestrel", "Clients/Weber"};
  const char* const reply = R"([{"file":"Kestrel invoice.pdf","targetFolder":"Clients/Weber"}])";
  EXPECT_EQ(change("Tidy up", reply).refused.size(), 1);
  EXPECT_THAT(changes("The Kestrel invoice belongs to Weber", reply),
              ElementsAre("Kestrel invoice.pdf > Clients/Weber"));
}

TEST_F(PlanIterationTest, TheModelIsToldWhatIsShown) {
  last_change = "Photos by year";
  const PlanChange changed = change("Undo that", R"({"undo":"true"})");
  EXPECT_TRUE(changed.undo);
  EXPECT_THAT(question(),
              AllOf(HasSubstr("this changed:\nUndo that\n"), HasSubstr("this wish: By topic\n"),
                    HasSubstr("already: Photos by year\n"), HasSubstr(R"("plannedFolder":"Finance")"),
                    HasSubstr(R"("plannedName":"Beach.jpg")"), HasSubstr(R"("stays":true)"),
                    HasSubstr("\"Finance\": 2\n")));
  last_change = "";
  EXPECT_FALSE(change("Undo that", R"({"undo":true})").undo);
  EXPECT_THAT(question(), Not(HasSubstr("undo\"")));
}

TEST_F(PlanIterationTest, TheModelIsToldOfUnfinishedDownloads) {
  sandbox.write("in/film.mp4.part", "half");
  answer(R"({"message":"They stay until they are whole."})");
  iterate_sort(
      *db, models,
      {.files = files, .plan = shown, .wish = "The half downloads into Later", .base_path = sandbox / "in"},
      {});
  EXPECT_THAT(question(), HasSubstr("until they are whole: film.mp4.part."));
}

TEST_F(PlanIterationTest, AnotherWayToSortIsAWishForANewPlan) {
  const auto new_plan = [&](const char* reply) {
    return change("By year instead", reply).new_plan.value_or("none");
  };
  EXPECT_EQ(new_plan(R"({"newPlan":"Everything by year"})"), "Everything by year");
  for (const char* reply : {R"({"newPlan":true})", R"({"newPlan":"true"})"})
    EXPECT_EQ(new_plan(reply), "By topic\nBy year instead");
  for (const char* reply : {R"({"newPlan":false,"message":"No"})", R"({"newPlan":"","message":"No"})",
                            R"({"newPlan":"N/A","message":"No"})"})
    EXPECT_EQ(new_plan(reply), "none");
  plan_wish = "By file type";  // Then both are known without a model.
  EXPECT_EQ(new_plan("I don't know."), "By file type\nBy year instead");
}

TEST_F(PlanIterationTest, WordsFromInsideFilesAreToldOnlyWhenThePersonAllowsIt) {
  files.front() = input_file("payslip.pdf", {{"contentPreview", "Dear Ms Kestrel"}});
  for (const auto& [setting, told] : {std::pair("", false), {"TRUE", false}, {"true", true}, {"1", true}}) {
    if (*setting) write_setting(*db, "content_analysis_enabled", setting);
    change("...", R"([{"file":"payslip.pdf","targetFolder":"A"}])");
    EXPECT_EQ(question().find("Kestrel") != std::string::npos, told) << setting;
  }
}

// Of thousands of files, those that the wish is about are told in full, and it is said how many aren't at
// all.
TEST_F(PlanIterationTest, AQuestionAboutThousandsOfFilesHasTheOnesThatAreMeant) {
  for (int n = 0; n < 5000; ++n) {
    const std::string name = fmt::format("scan of a long letter {:04}.pdf", n);
    files.push_back(input_file(name));
    shown.sorting_plan.push_back(row(name, fmt::format("Letters/{}", n % 900)));
  }
  std::ranges::rotate(files, files.begin() + 1);  // The payslip comes last.
  const PlanChange changed =
      change("Put the payslips into Work", R"([{"file":"payslip.pdf","targetFolder":"Work"}])");
  EXPECT_EQ(changed.sorting_plan.size(), 1);
  EXPECT_THAT(question(), HasSubstr(R"("fileId":"payslip.pdf")"));
  EXPECT_LT(question().size(), 150'000);
  EXPECT_GT(changed.untold, 3000);
  EXPECT_THAT(question(), HasSubstr(fmt::format("\n{} more files are not listed.", changed.untold)));
}

TEST_F(PlanIterationTest, AModelThatCantTakeSoMuchIsToldLess) {
  for (int n = 0; n < 500; ++n) files.push_back(input_file(std::to_string(n) + ".txt"));
  for (const char* refusals : {R"({"status": 413})", R"({"status": 400}, {"status": 400})"}) {
    server.play(fmt::format(R"([{}, {{"text": "{{\"message\": \"No.\"}}"}}])", refusals));
    PlanChangeRequest request{.files = files, .plan = shown, .wish = "Bills to Home"};
    EXPECT_EQ(iterate_sort(*db, models, std::move(request), {}).message, "No.") << refusals;
    EXPECT_LT(server.requests().back().body.size(), server.requests().front().body.size());
  }
}

TEST_F(PlanIterationTest, AReplyThatIsNoPlanIsAFailure) {
  const auto failure = [&](const char* reply) -> std::string {
    try {
      change("Bills to Home", reply);
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  };
  for (const char* reply : {"I can't change this plan.", "Work", R"({"targetFolder":"Work"})"})
    EXPECT_THAT(failure(reply), StartsWith("Failed to parse iteration response: ")) << reply;
  server.play(R"([{"status": 500}])");
  PlanChangeRequest request{.files = files, .plan = shown, .wish = "Bills to Home"};
  EXPECT_THROW(iterate_sort(*db, models, std::move(request), {}), Error);
}

TEST_F(PlanIterationTest, HoweverAReplyIsBentTheRestOfThePlanStays) {
  for (const BentReply& reply : bent_replies({{"payslip.pdf", "Work"}, {"setup.exe", "Work"}})) {
    if (reply.bends_folders) continue;
    EXPECT_THAT(changes("Payslip and setup into Work", reply.text),
                UnorderedElementsAre("payslip.pdf > Work", "setup.exe > Work"))
        << reply.kind << reply.text;
  }
}

}  // namespace
}  // namespace quorva
