#include "sort/prepare/prompt_checks.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <future>

#include "base/clock.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

using PromptChecksTest = WithModel;

struct Reply {
  std::string said;
  const char* understood;
};

constexpr const char* kValid = R"({"valid":true,"reason":null,"suggestedPrompt":null,"category":null})";

TEST_F(PromptChecksTest, AWishIsRefusedOnlyInWordsThatCanBeRead) {
  const std::string refusal = R"({"valid": false, "reason": "No.", "category": "duplicates", "mood": 1})";
  const char* const refused =
      R"({"valid":false,"reason":"No.","suggestedPrompt":null,"category":"duplicates"})";
  const Reply replies[] = {
      {refusal, refused},
      {"```json\n" + refusal + "\n```\n", refused},
      {" ```\n" + refusal + "```", refused},
      {R"({"reason": "Fine."})", kValid},
      {"My verdict: " + refusal, refused},
      {R"({"valid": "false"})", R"({"valid":false,"reason":null,"suggestedPrompt":null,"category":null})"},
      {"", kValid},
  };
  for (const auto& [said, understood] : replies) {
    answer(said);
    EXPECT_EQ(
        json::to_json_string(validate_sort_prompt(models, "By \"client\"", 12, {.language = "Deutsch"}, {})),
        understood)
        << said;
  }
  EXPECT_EQ(question(),
            "User prompt: \"By \"client\"\"\nFile count: 12\nContents: may not be read\nRespond in: Deutsch");
}

TEST_F(PromptChecksTest, ASlowModelIsWaitedForUntilThePersonGoesOn) {
  FixedClock clock{WallTime()};
  server.play(R"([{"wait": "for ever"}])");
  const quorva::Run run;
  auto verdict =
      std::async(std::launch::async, [&] { return validate_sort_prompt(models, "By client", 1, {}, run); });
  server.wait_for_requests(1);
  clock.advance(std::chrono::seconds(20));
  EXPECT_EQ(verdict.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  run.stop("skip");
  EXPECT_THROW(verdict.get(), Stopped);
  server.wait_until_left();
}

TEST_F(PromptChecksTest, WithoutAnAnswerAllChecksSayWhy) {
  server.play(R"([{"status": 500, "always": true}])");
  EXPECT_THROW(validate_sort_prompt(models, "By client", 1, {}, {}), LLMError);
  EXPECT_THROW(analyze_sort_settings(models, {}, "By client", {}, {}), LLMError);
  EXPECT_THROW(analyze_prompt(models, {}, "By client", {}, {}), LLMError);
}

FileMetadata file(const std::string& name, const std::string& extension) {
  FileMetadata file;
  file.name = name;
  file.extension = extension;
  return file;
}

TEST_F(PromptChecksTest, SettingsAreJudgedByWhatTheFilesHave) {
  std::vector<FileMetadata> files{file("a", ".PDF"), file("b", "pdf"), file("c", ""), file("d", ".pdf")};
  for (const char* type : {".h", ".g", ".f", ".e", ".d", ".c", ".b"}) files.push_back(file("e", type));
  for (int i = 0; i < 6; ++i) files.push_back(file(std::to_string(i), ".a"));
  files[0].camera_make = "Leica";
  files[1].exif_gps_latitude = 48.2;
  files[2].exif_location_city = "Wien";
  files[3].content_preview = "Dear Ms Kestrel";
  analyze_sort_settings(models, files, " By place\n", {}, {});
  EXPECT_THAT(
      question(),
      AllOf(HasSubstr("PROMPT: By place\n\nFILE PROFILE:\n17 files. Types: 6 a, 3 pdf, 1 (none), 1 b, 1 "
                      "c, 1 d, 1 e, 1 f.\nexif_dates_present: false. location_present: true. "
                      "finder_tags_present: false. camera_present: true. image_dimensions_present: "
                      "false. color_labels_present: false.\nSample names:\n  - a\n  - b\n"),
            HasSubstr("\n  - 5\nContents: "), Not(HasSubstr("Kestrel"))));
}

TEST_F(PromptChecksTest, DatesThatTellNothingAreSaidToBeSo) {
  std::vector<FileMetadata> files(3, file("scan.pdf", "pdf"));
  for (FileMetadata& scan : files) scan.modified_at = "1700000000";
  analyze_sort_settings(models, files, "By year", {}, {});
  EXPECT_THAT(question(), HasSubstr("saved together"));
  for (FileMetadata& scan : files)
    scan.modified_at = std::to_string(1'700'000'000 + 100'000 * (&scan - &files[0]));
  analyze_sort_settings(models, files, "By client", {}, {});
  EXPECT_THAT(question(), Not(HasSubstr("saved together")));
}

TEST_F(PromptChecksTest, OfManyFilesTheOddNamesAreAmongThoseTold) {
  std::vector<FileMetadata> files;
  for (int i = 0; i < 200; ++i) files.push_back(file(fmt::format("Hall hire {:03} Choir.pdf", i), ".pdf"));
  files.push_back(file("scan 88.pdf", ".pdf"));
  files.back().path = "/in/Old/scan 88.pdf";
  analyze_sort_settings(models, files, "By group", {.sorted_folder = "/in"}, {});
  EXPECT_THAT(question(),
              AllOf(HasSubstr("  - Old/scan 88.pdf\n"), HasSubstr("hire 00"), HasSubstr("hire 18")));
}

TEST_F(PromptChecksTest, FoldersThatAreThereAreTold) {
  sandbox.write("in/Scans/Old/a.pdf", "x");
  answer("{}");
  validate_sort_prompt(models, "What is in Scans, by sender", 3, {.sorted_folder = sandbox / "in"}, {});
  EXPECT_THAT(question(), HasSubstr("\nFolders in it: [\"Scans\",\"Scans/Old\"]\n"));
}

TEST_F(PromptChecksTest, AllChecksKnowWhatWasChosenBesideTheWords) {
  const SortChoices choices{.language = "German",
                            .sorted_folder = "/home/ann/Inbox",
                            .beside = {"Taxes"},
                            .folders = {"Haus", "Auto"},
                            .folder_notes = {{"Haus", "Miete, Strom"}},
                            .may_read = true,
                            .unread = 37};
  const std::function<void()> checks[] = {
      [&] { validate_sort_prompt(models, "Aufräumen", 40, choices, {}); },
      [&] { analyze_sort_settings(models, {}, "Aufräumen", choices, {}); },
      [&] { analyze_prompt(models, {}, "Aufräumen", choices, {}); },
  };
  for (const auto& check : checks) {
    answer("{}");
    check();
    EXPECT_THAT(question(),
                EndsWith("\nSorted folder: /home/ann/Inbox\nBeside it: [\"Taxes\"]\nAllowed folders: "
                         "[\"Haus\",\"Auto\"]\n  \"Haus\": Miete, Strom\n"
                         "Contents: may be read, 37 documents are still unread\n"
                         "Respond in: German"));
  }
}

TEST_F(PromptChecksTest, NobodyIsToldToReadFilesWithoutText) {
  answer("{}");
  validate_sort_prompt(models, "By song", 3, {.may_read = true, .has_no_text = true}, {});
  EXPECT_THAT(question(), HasSubstr("\nContents: these files have no text\n"));
}

TEST_F(PromptChecksTest, OfAnArchiveOnlyTheUpperFoldersAreTold) {
  SortChoices choices;
  for (int n = 0; n < 100; ++n) choices.folders.push_back("Clients/" + std::to_string(n));
  choices.folders.emplace_back("Taxes");
  answer("{}");
  analyze_prompt(models, {}, "Tidy", choices, {});
  EXPECT_THAT(question(), AllOf(HasSubstr("[\"Taxes\",\"Clients/0\""), Not(HasSubstr("Clients/99"))));
}

TEST_F(PromptChecksTest, SettingsThatCannotBeReadAreThoseOfMostWishes) {
  const char* const nothing =
      R"({"content_depth":{"level":"none","confidence":"low","reason":""},"metadata_signals":[],"summary":null,"scope":null,"in_subfolders":false,"new_names":null,"remove_emptied":false,"only_existing":false,"by_facts":false})";
  const std::string depth = R"({"content_depth": {"level": "deep", "confidence": "high", "reason": "why"})";
  const std::string read_depth = R"({"content_depth":{"level":"deep","confidence":"high","reason":"why"},)";
  const std::string signals =
      read_depth +
      R"("metadata_signals":[{"signal":"size","reason":"big"}],"summary":null,"scope":null,"in_subfolders":false,"new_names":null,"remove_emptied":false,"only_existing":false,"by_facts":false})";
  const std::string read_alone =
      read_depth +
      R"("metadata_signals":[],"summary":null,"scope":null,"in_subfolders":false,"new_names":null,"remove_emptied":false,"only_existing":false,"by_facts":false})";
  const Reply replies[] = {
      {"```json\n" + depth + R"(, "metadata_signals": [["size", "big"]]}```)", signals.c_str()},
      {depth + "}", read_alone.c_str()},
      {depth + R"(, "metadata_signals": null, "scope": null})", read_alone.c_str()},
      {R"({"content_depth": {"level": "full", "confidence": {}, "reason": ""}, "metadata_signals": []})",
       nothing},
      {"Read everything.", nothing},
  };
  for (const auto& [said, understood] : replies) {
    answer(said);
    EXPECT_EQ(json::to_json_string(analyze_sort_settings(models, {}, "", {}, {})), understood) << said;
  }
}

TEST_F(PromptChecksTest, NoNewFoldersAreWantedWhereTheWishSaysSo) {
  const struct {
    const char* wish;
    bool says_so;
  } cases[] = {
      {"File each paper. No new folders.", true},
      {"File them without new folders", true},
      {"Don’t create any new folders, please", true},
      {"Keine neuen Ordner anlegen, bitte", true},
      {"Jedes Blatt in seinen Ordner, ohne neue Ordner", true},
      {"Classe tout, sans nouveaux dossiers", true},
      {"Ordena todo sin carpetas nuevas.", true},
      {"새 폴더를 만들지 말고 정리해 줘", true},
      {"整理这些文件，不要新建文件夹。", true},
      {"整理這些檔案，不要建立新的資料夾", true},
      {"No new folders for photos, the rest by year", false},
      {"Keine neuen Ordner außer Steuer", false},
      {"No new folders (except Taxes)", false},
      {"Keine neuen Ordner, außer für Steuer.", false},
      {"New folders by year", false},
      {"Une carpetas nuevas", false},
      {"File the loose papers into the folders that are already here", true},
      {"Put each into the folders I have", true},
      {"Räum alles in die vorhandenen Ordner", true},
      {"Guárdalos en las carpetas que ya tengo", true},
      {"Put the folders here in order", false},
  };
  for (const auto& [wish, says_so] : cases) {
    answer(R"({"content_depth": {"level": "none"}})");
    EXPECT_EQ(analyze_sort_settings(models, {}, wish, {}, {}).only_existing, says_so) << wish;
  }
}

// Nothing outside of these is read or planned, so a careless answer must not name one.
TEST_F(PromptChecksTest, AWishIsAboutSubfoldersOnlyWhereItSaysSo) {
  Sandbox home;
  for (const char* folder : {"Inbox", "Club/Scans", "Members/Scans", "Letters"})
    std::filesystem::create_directories(home / folder);
  using Folders = std::vector<std::string>;
  const struct {
    const char *wish, *scope;
    Folders from;
    const char* copies_to = "";
  } cases[] = {
      {"File what lies in the inbox", R"("from": ["Inbox"])", {"Inbox"}},
      {"File what lies in the inbox", R"("from": "inbox/", "to": null)", {"Inbox"}},
      {"Name the scans", R"("from": ["Scans"])", {"Club/Scans", "Members/Scans"}},
      {"Name the scans", R"("from": ["members/scans"])", {"Members/Scans"}},
      {"File what lies in Inbox and Desk", R"("from": ["Inbox", "Desk"])", {}},
      {"All letters into Letters", R"("from": ["Letters"], "to": ["Letters"])", {}},
      {"By sender", R"("from": ["Letters"])", {}},
      {"By sender", R"("from": ["."])", {}},
      {"By sender", R"("from": [""])", {}},

      {"Doubles into letters", R"("copies_to": "letters")", {}, "Letters"},
      {"By year, doubles into Old stuff", R"("copies_to": "/Old stuff/")", {}, "Old stuff"},
      {"Doubles into a folder of their own", R"("copies_to": "Duplicates")", {}},
      {"Doubles into [FOLDER]", R"("copies_to": "[FOLDER]")", {}},
      {"Doubles away", R"("copies_to": "None")", {}},
  };
  for (const auto& [wish, scope, from, copies_to] : cases) {
    SCOPED_TRACE(std::string(wish) + ": " + scope);
    answer(fmt::format(R"({{"in_subfolders": true, "scope": {{"kind": "scoped_subset", {}}}}})", scope));
    const SortPreflightResult settings =
        analyze_sort_settings(models, {}, wish, {.sorted_folder = home.path().native()}, {});
    ASSERT_TRUE(settings.scope);
    EXPECT_THAT(settings.scope->from, testing::UnorderedElementsAreArray(from));
    EXPECT_EQ(settings.scope->copies_to.value_or(""), copies_to);
  }
}

TEST_F(PromptChecksTest, OfAWishForTypesOrDatesNothingIsAsked) {
  server.play(R"([{"status": 500, "always": true}])");
  EXPECT_TRUE(
      validate_sort_prompt(models, "Sort Inbox by date", 9, {.sorted_folder = "/in/Inbox"}, {}).valid);
  EXPECT_TRUE(analyze_sort_settings(models, {}, "By type, including subfolders", {}, {}).in_subfolders);
  EXPECT_FALSE(analyze_prompt(models, {}, "By year", {}, {}).should_suggest);
  // What was scanned on two days tells no year, but what is in it may.
  std::vector<FileMetadata> copies(6, file("a.pdf", "pdf"));
  for (size_t i = 0; i < copies.size(); ++i) copies[i].modified_at = i % 2 ? "1700000000" : "1702000000";
  EXPECT_THROW(analyze_sort_settings(models, copies, "By year", {}, {}), LLMError);
  EXPECT_TRUE(analyze_sort_settings(models, copies, "By type", {}, {}).by_facts);
  // A list of folders tells more than the wish.
  EXPECT_THROW(analyze_sort_settings(models, {}, "By year", {.folders = {"Taxes"}}, {}), LLMError);
}

TEST_F(PromptChecksTest, BetterWordsAreOfferedWhenAModelHasSome) {
  const char* const nothing =
      R"({"shouldSuggest":false,"originalPrompt":" By type ","suggestedPrompt":null,"reason":null,"capabilities":[]})";
  const char* const advice =
      R"({"shouldSuggest":true,"originalPrompt":" By type ","suggestedPrompt":"By client","reason":"Richer.","capabilities":["by client"]})";
  const std::string asked_for =
      R"({"should_suggest": true, "suggested_prompt": "By client", "reason": "Richer.", "capabilities": ["by client"]})";
  const Reply replies[] = {
      {asked_for, advice},
      {advice, advice},
      {"```json\n" + asked_for + "\n```", advice},
      {"I'd keep it.", nothing},
      {R"({"should_suggest": true, "suggested_prompt": "N/A", "reason": "none"})", nothing},
  };
  std::vector<FileMetadata> files(80, file("Bill.pdf", ".pdf"));
  files[50].name = "the 51st";
  for (const auto& [said, understood] : replies) {
    answer(said);
    EXPECT_EQ(json::to_json_string(analyze_prompt(models, files, " By type ", {}, {})), understood) << said;
  }
  EXPECT_THAT(question(),
              AllOf(HasSubstr("Files (80 total):\nBill.pdf (.pdf)\nBill.pdf (.pdf)\n"),
                    HasSubstr("(.pdf)\n\nUser's sorting prompt: \" By type \"\n"), Not(HasSubstr("51st"))));
}

}  // namespace
}  // namespace quorva
