/*
 * Checks the planner that sorts files by rules alone: by type, by dates found in photos, names or
 * timestamps, and by the words of folder names. Question gathers files, wish, language and
 * folders, and plans anew whenever it is asked, so a case can change one thing and ask again. Its
 * apply writes a plan back into the files and the list of existing folders, which lets a case look
 * at a second sort. A wish that the rules cannot read must end in an error, not in a guess.
 */
#include "sort/planners/without_model/plan_without_model.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "llm/protocol/no_model.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "tests/sort/input_file.h"

namespace quorva::without_model {
namespace {

using json::Value;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::SizeIs;

struct Question {
  SortToPlan sort{.files = {}, .contexts = {}, .prompt = "", .language = "English", .folders = {}};

  // emplace does not replace a key, so facts given in more win over the two times set here. The
  // creation lies after the change dates in use, which makes the change the earlier time and so
  // the one that counts.
  void add(const std::string& place, const std::string& date = "2024-05-01", Value::Object more = {}) {
    more.emplace("createdAt", seconds_of_date("2026-07-01"));  // It was copied.
    more.emplace("modifiedAt", seconds_of_date(date));
    sort.files.push_back(input_file(place, std::move(more)));
  }
  void add_photo(const std::string& place, const std::string& taken) {
    add(place, "2024-05-01", {{"exifDatetimeOriginal", taken}});
  }
  // Takes the dates in turn: 41 files with two dates make 21 of the first and 20 of the second.
  // The list must not be empty, as its size is the divisor.
  void add_many(int count, const std::string& ending, const std::vector<std::string>& dates) {
    for (int n = 0; n < count; ++n) add(fmt::format("{}{}", n, ending), dates[n % dates.size()]);
  }
  void give_folders(std::vector<std::string> folders, const std::string& fallback) {
    sort.folders = {.folders = std::move(folders), .fallback = fallback, .notes = {}};
  }

  PreviewRunState ask() const { return plan_without_model(sort); }

  // "a.pdf > Documents"
  std::vector<std::string> places() const {
    // Rows come first and files left in place after them, so the lines need not follow the order
    // in which files were added.
    const PreviewRunState plan = ask();
    std::vector<std::string> lines;
    for (const SortingPlan& row : plan.rows) lines.push_back(row.file + " > " + row.target_folder);
    for (const LeftInPlaceItem& item : plan.left_in_place)
      lines.push_back(item.file + " stays: " + item.reason->text);
    return lines;
  }
  std::set<std::string> folders() const {
    std::set<std::string> folders;
    for (const SortingPlan& row : ask().rows) folders.insert(row.target_folder);
    return folders;
  }

  // As the disk looks when the plan is applied.
  void apply() {
    std::map<std::string, std::string> folders;
    for (const SortingPlan& row : ask().rows) folders[*row.source_path] = row.target_folder;
    // The plan was made above from the old paths and is looked up by them; asking again within
    // this loop would mix old and new places. Files without a row stay as they are.
    for (InputFile& file : sort.files) {
      const auto folder = folders.find(std::string(file.path()));
      if (folder == folders.end()) continue;
      auto& facts = *file.facts().get<Value::Object>();
      facts["relativeDir"] = folder->second;
      facts["path"] = fmt::format("/in/{}/{}", folder->second, file.name());
      sort.existing_folders.push_back(folder->second);
    }
  }
};

TEST(PlanWithoutModelTest, FilesGoByTheirKind) {
  Question question;
  for (const char* file : {"Bill.PDF", "sums.xlsx", "talk.pptx", "cat.heic", "cat.mkv", "song.mp3",
                           "old.tar.gz", "setup.deb", "README"})
    question.add(file);
  // Bill.PDF shows that the case of an ending does not matter, and README that a name without one
  // falls to Other. Folder names follow the language, but for Thai they stay English.
  EXPECT_THAT(question.places(),
              ElementsAre("Bill.PDF > Documents", "sums.xlsx > Spreadsheets", "talk.pptx > Presentations",
                          "cat.heic > Images", "cat.mkv > Videos", "song.mp3 > Music",
                          "old.tar.gz > Archives", "setup.deb > Programs", "README > Other"));
  question.sort.language = "German";
  EXPECT_THAT(question.folders(), IsSupersetOf({"Dokumente", "Bilder", "Sonstiges"}));
  question.sort.language = "Thai";
  EXPECT_THAT(question.folders(), IsSupersetOf({"Documents", "Images", "Other"}));
}

// Pages say them in the person's language, which need not be that of the folders.
TEST(PlanWithoutModelTest, ReasonsArePhrases) {
  // An empty folder means that none is given. The type is told in capitals however the ending is
  // written. With the unknown ending qqq the name decides: "acme bill" fits Acme.
  const struct {
    const char *file, *prompt, *folder, *reason;
  } rows[] = {
      {"Bill.Pdf", "", "", R"({"code":"sort.type_says_so","facts":{"type":"PDF"}})"},
      {"Bill.pdf", "By year", "",
       R"({"code":"sort.type_and_year_say_so","facts":{"type":"PDF","year":"2024"}})"},
      {"README", "", "", R"({"code":"sort.type_is_unknown","facts":{}})"},
      {"acme bill.qqq", "", "Acme", R"({"code":"sort.name_says_so","facts":{}})"},
  };
  for (const auto& [file, prompt, folder, reason] : rows) {
    Question question;
    question.add(file);
    question.sort.prompt = prompt;
    question.sort.language = "German";
    if (*folder) question.give_folders({folder}, "Other");
    const PreviewRunState plan = question.ask();
    ASSERT_THAT(plan.rows, SizeIs(1)) << file;
    EXPECT_EQ(json::to_json_string(json::phrase_value(*plan.rows[0].reason)), reason);
  }
}

TEST(PlanWithoutModelTest, AWishInOtherWordsNeedsAModel) {
  Question question;
  question.add("Bill.pdf");
  question.sort.prompt = "Put the invoices into Rechnungen and leave the rest alone";
  // Caught by hand because the kind of the error is checked, not just that one is thrown.
  try {
    question.ask();
    FAIL() << "It has planned by type.";
  } catch (const Error& error) {
    EXPECT_TRUE(error.is(kNoModelAnswers));
  }
}

// What the person asks for, and where a.pdf and b.jpg go, of June 2019 and of 2021.
TEST(PlanWithoutModelTest, TypesYearsAndMonthsAreUnderstood) {
  // Letter case, a full stop and some extra words do not matter, and German and Chinese wishes are
  // read too. Months lie inside their year, as in 2019/2019-06, while "Sort by date." stays with
  // years for so few files.
  const struct {
    const char* prompt;
    std::set<std::string> folders;
  } wishes[] = {
      {"Sort by file type", {"Documents", "Images"}},
      {"sort in by type, including subfolders", {"Documents", "Images"}},
      {"by year", {"2019", "2021"}},
      {"Sort by date.", {"2019", "2021"}},
      {"Organize by month", {"2019/2019-06", "2021/2021-01"}},
      {"Sort all files by type and year", {"Documents/2019", "Images/2021"}},
      {"Sortiere alle Dateien nach Typ", {"Documents", "Images"}},
      {"按年份整理文件", {"2019", "2021"}},
  };
  Question question;
  question.add("a.pdf", "2019-06-21");
  question.add("b.jpg", "2021-01-01");
  for (const auto& [prompt, folders] : wishes) {
    question.sort.prompt = prompt;
    EXPECT_EQ(question.folders(), folders) << prompt;
  }
}

TEST(PlanWithoutModelTest, OnlyFilesOfTheNamedKindMove) {
  Question question;
  for (const char* file : {"a.jpg", "b.mp4", "c.pdf", "logo.svg", "Screenshot 1.png"})
    question.add(file, "2019-06-21");
  question.sort.prompt = "Sort my photos by month";
  const std::string stays = " stays: Your instructions are about other files.";
  // A video, a drawing and a screenshot do not count as photos. They stay with a reason and are
  // not put into a folder for the rest.
  EXPECT_THAT(question.places(), ElementsAre("a.jpg > 2019/2019-06", "b.mp4" + stays, "c.pdf" + stays,
                                             "logo.svg" + stays, "Screenshot 1.png" + stays));
}

// All of them were saved in May 2024.
TEST(PlanWithoutModelTest, TheDateInANameCounts) {
  // A date in the name goes before the time of saving. "Tax return 2019" names no month, so by
  // month it stops at 2019; "Budget 2024" agrees with the saved year and takes its month, 05. No
  // year is read from a number after IMG or scan, from a range, from 2093, which is too far ahead,
  // or from the five digits of 20193.
  const struct {
    const char *file, *by_year, *by_month;
  } files[] = {
      {"2019-06-21 Invoice.pdf", "2019", "2019/2019-06"}, {"Rent June 2019.pdf", "2019", "2019/2019-06"},
      {"Rechnung 2019-06.pdf", "2019", "2019/2019-06"},   {"Tax return 2019.pdf", "2019", "2019"},
      {"Budget 2024.xlsx", "2024", "2024/2024-05"},       {"IMG_2019.jpg", "2024", "2024/2024-05"},
      {"Lease 2019-2023.pdf", "2024", "2024/2024-05"},    {"Plan 2093.pdf", "2024", "2024/2024-05"},
      {"Order 20193.pdf", "2024", "2024/2024-05"},        {"scan 1998.pdf", "2024", "2024/2024-05"},
  };
  for (const auto& [file, by_year, by_month] : files) {
    Question question;
    question.add(file);
    question.sort.prompt = "By year";
    EXPECT_THAT(question.folders(), ElementsAre(by_year)) << file;
    question.sort.prompt = "By month";
    EXPECT_THAT(question.folders(), ElementsAre(by_month)) << file;
  }
}

TEST(PlanWithoutModelTest, ANumberInASeriesIsNoYear) {
  Question question;
  question.sort.prompt = "By year";
  // Next to file 0134, file 2019 is one more number of the same series, so both go by their saved
  // year, 2024. Tax 2019 and Tax 2020 both look like years and are read so.
  for (const char* file : {"file 0134.pdf", "file 2019.pdf", "Tax 2019.pdf", "Tax 2020.pdf"})
    question.add(file);
  EXPECT_THAT(question.places(), ElementsAre("file 0134.pdf > 2024", "file 2019.pdf > 2024",
                                             "Tax 2019.pdf > 2019", "Tax 2020.pdf > 2020"));
}

TEST(PlanWithoutModelTest, MonthsDivideOnlyAYearOfManyFiles) {
  Question question;
  // 41 files of 2019 are divided by month and 40 of 2021 are not, so the limit lies between. A
  // dash and time 0 leave the last file without a date.
  question.add_many(41, ".pdf", {"2019-06-21", "2019-07-01"});
  question.add_many(40, ".jpg", {"2021-01-01", "2021-02-01"});
  question.add("undated.pdf", "-", {{"createdAt", "0"}});
  question.sort.prompt = "Sort by date";
  EXPECT_THAT(question.folders(), ElementsAre("2019/2019-06", "2019/2019-07", "2021", "Undated"));
}

// 30 letters, 41 photos and 34 songs, in order of their names and in any other.
TEST(PlanWithoutModelTest, TheOrderOfTheFilesChangesNothing) {
  Question question;
  question.add_many(30, ".docx", {"2019-06-21", "2021-01-01"});
  question.add_many(41, ".jpg", {"2019-06-21", "2021-01-01"});
  question.add_many(34, ".mp3", {"2019-06-21", "2021-01-01"});
  // Two folders could take the photos, Fotos and Pictures. The choice must not hang on which file
  // comes first.
  question.add("Fotos/a.txt");
  question.add("Pictures/b.txt");
  auto places = question.places();
  // Rows follow the order of the files, so both lists are sorted before they are compared. The
  // fixed seed makes a failure repeatable.
  std::ranges::sort(places);
  EXPECT_THAT(question.folders(), ElementsAre("Documents", "Fotos", "Music"));
  std::ranges::shuffle(question.sort.files, std::mt19937(7));
  auto shuffled = question.places();
  std::ranges::sort(shuffled);
  EXPECT_EQ(shuffled, places);
}

TEST(PlanWithoutModelTest, ASecondSortMovesNothingAndNewFilesJoinTheirLike) {
  for (const char* prompt : {"", "Sort by file type", "Sort by date", "By month", "By type and year"}) {
    Question question;
    question.sort.prompt = prompt;
    question.add_many(50, ".jpg", {"2019-06-21", "2021-01-01"});
    question.add_many(35, ".pdf", {"2019-06-21", "2021-01-01"});
    question.add("undated.pdf", "-", {{"createdAt", "0"}});
    // Kept from before the plan is applied: later plans may use these folders but add none.
    const std::set<std::string> folders = question.folders();
    question.apply();
    EXPECT_THAT(question.ask().rows, SizeIs(0)) << prompt;

    // Ten more letters would have divided the folder of the first ones, had they come with them.
    for (int n = 0; n < 10; ++n)
      question.add(fmt::format("new {}.pdf", n), n % 2 ? "2019-06-21" : "2021-01-01");
    question.add("new.jpg", "2021-01-05");
    EXPECT_THAT(question.ask().rows, SizeIs(11)) << prompt;
    EXPECT_THAT(folders, IsSupersetOf(question.folders())) << prompt;

    // A sort without subfolders sees only what is new.
    question.sort.files.erase(question.sort.files.begin(), question.sort.files.end() - 11);
    // The old files are gone from the list, but existing_folders still names where they lie, and
    // that must be enough to choose the same folders.
    EXPECT_THAT(folders, IsSupersetOf(question.folders())) << prompt;
  }
}

TEST(PlanWithoutModelTest, WhatLiesInADownloadsFolderIsNotOther) {
  // A screenshot needs both the word in its name, here in English or German, and a picture's
  // ending; Screenshot rules.pdf is a document.
  const std::pair<const char*, const char*> cases[] = {
      {"Inter.woff2", "Fonts"},
      {"main.py", "Code"},
      {"export.json", "Data"},
      {"office.ovpn", "Data"},
      {"server.pem", "Data"},
      {"Flight.pkpass", "Documents"},
      {"Emma.epub", "E-books"},
      {"invite.ics", "Calendars"},
      {"Ann.vcf", "Contacts"},
      {"hook.stl", "3D models"},
      {"Screenshot from 2024-05-01.png", "Screenshots"},
      {"Bildschirmfoto vom 2024-05-01.png", "Screenshots"},
      {"Screenshot rules.pdf", "Documents"},
  };
  for (const auto& [file, folder] : cases) {
    Question question;
    question.add(file);
    EXPECT_THAT(question.folders(), ElementsAre(folder)) << file;
  }
}

TEST(PlanWithoutModelTest, ManyFilesOfAKindAreSplitByYear) {
  Question question;
  question.add_many(45, ".pdf", {"2019-06-21", "2021-01-01"});
  question.add_many(10, ".xls", {"2019-06-21", "2021-01-01"});
  question.add_many(45, ".mp3", {"2020-01-01"});
  question.add("undated.pdf", "-", {{"createdAt", "0"}});
  // The PDFs of two years are divided, with a place for the undated one. Ten sheets are too few
  // for that, and the 45 songs, all of one year, stay together.
  EXPECT_THAT(question.folders(),
              ElementsAre("Documents/2019", "Documents/2021", "Documents/Undated", "Music", "Spreadsheets"));
  // What is there is gone on with.
  question.sort.existing_folders = {"Documents", "Spreadsheets/2018"};
  // Documents is there without years, so its 46 files now go into it undivided. Spreadsheets has a
  // year folder, so even 10 sheets are divided.
  EXPECT_THAT(question.folders(),
              ElementsAre("Documents", "Music", "Spreadsheets/2019", "Spreadsheets/2021"));
}

TEST(PlanWithoutModelTest, TheYearIsThatOfThePhotoOrOfItsNameOrElseTheEarlierOne) {
  Question question;
  // One year folder under Images is enough for these few photos to be filed by year.
  question.sort.existing_folders = {"Images/2000"};
  question.add_photo("taken.jpg", "2018:12:31 23:59:59");
  question.add_photo("unset clock.jpg", "0000:00:00 00:00:00");
  question.add("IMG-20220714-WA0003.jpg", "2017-01-01");
  question.add("a 4.5.2021 b.jpg", "2017-01-01");
  question.add("order 20229914.jpg", "2017-01-01");
  question.add("copied.jpg", "2017-01-01");
  question.add("restored.jpg", "2025-01-01", {{"createdAt", seconds_of_date("2016-01-01")}});
  // The photo's own date gives 2018; one of zeros is ignored and leaves 2024. Names give 2022 and
  // 2021, but 20229914 would have month 99 and is no date. Otherwise the earlier time counts: the
  // change in 2017 for copied.jpg, the creation in 2016 for restored.jpg.
  EXPECT_THAT(question.places(),
              ElementsAre("taken.jpg > Images/2018", "unset clock.jpg > Images/2024",
                          "IMG-20220714-WA0003.jpg > Images/2022", "a 4.5.2021 b.jpg > Images/2021",
                          "order 20229914.jpg > Images/2017", "copied.jpg > Images/2017",
                          "restored.jpg > Images/2016"));
}

// Its name in front of a planned folder would be taken for the sorted folder itself.
TEST(PlanWithoutModelTest, NoFolderIsCalledLikeTheSortedOne) {
  for (const std::string sorted : {"/home/t/Documents", "/home/t/images", "/home/t/Downloads"}) {
    Question question;
    question.sort.files = {Value::Object{{"path", sorted + "/a.pdf"}},
                           Value::Object{{"path", sorted + "/Old/b.png"}, {"relativeDir", "Old"}}};
    // The document and the picture must still get separate folders, even where the sorted folder
    // has the plain name of one of them.
    EXPECT_THAT(question.folders(), SizeIs(2));
    for (const std::string& folder : question.folders())
      EXPECT_EQ(sanitize_target_folder(sorted, folder), folder) << sorted;
  }
}

TEST(PlanWithoutModelTest, FilesThatAreAtHomeStay) {
  Question question;
  question.add("loose.jpg");
  question.add("Fotos/Rome/a.jpg");
  question.add("Fotos/list.pdf");
  question.add("Letters/b.doc");
  question.add("project/main.cpp");
  // Fotos is taken for the folder of pictures: the loose one joins it, the list leaves it, and the
  // one in Fotos/Rome keeps its subfolder. The code inside project stays where it is, while b.doc
  // moves from Letters to Documents.
  EXPECT_THAT(question.places(),
              ElementsAre("loose.jpg > Fotos", "Fotos/list.pdf > Documents", "Letters/b.doc > Documents",
                          "Fotos/Rome/a.jpg stays: already filed", "project/main.cpp stays: already filed"));
}

TEST(PlanWithoutModelTest, AFolderForOneTypeTakesNoOthers) {
  Question question;
  question.add("letter.docx");
  question.add("bill.pdf");
  question.add("PDFs/old.pdf");
  // PDFs is named for one type and takes that type: the bill goes there, the letter does not.
  EXPECT_THAT(question.places(),
              ElementsAre("letter.docx > Documents", "bill.pdf > PDFs", "PDFs/old.pdf stays: already filed"));
}

TEST(PlanWithoutModelTest, GivenFoldersAreKeptTo) {
  // Year and month are filled in from the file's date: {YYYY}/{MM} gives 2024/05. {Client} cannot
  // be filled, which rules its folder out; if that is the fallback, the file stays. Work/Documents
  // and Home/Documents fit equally well, so neither is chosen and the file goes to the rest.
  // Singular and plural match, as Rechnung and Rechnungen do. A picture already in Family stays,
  // but one in Papers or Junk moves to Pictures.
  const struct {
    std::vector<std::string> folders;  // The last one is for the rest.
    const char* file;
    const char* place;
  } cases[] = {
      {{"Pictures", "Papers", "Junk"}, "a.jpg", "a.jpg > Pictures"},
      {{"Photos/YEAR", "Junk"}, "a.jpg", "a.jpg > Photos/2024"},
      {{"Photos/{YYYY-MM}", "Junk"}, "a.jpg", "a.jpg > Photos/2024-05"},
      {{"{YYYY}/{MM}", "Junk"}, "a.jpg", "a.jpg > 2024/05"},
      {{"Tax {YYYY}", "Junk"}, "a.jpg", "a.jpg > Junk"},
      {{"Tax {YYYY}", "Junk"}, "tax.pdf", "tax.pdf > Tax 2024"},
      {{"Pictures", "Junk"}, "Screenshot 1.png", "Screenshot 1.png > Pictures"},
      {{"Pictures", "Work/Screenshots", "Junk"}, "Screenshot 1.png", "Screenshot 1.png > Work/Screenshots"},
      {{"YEAR", "Junk"}, "a.jpg", "a.jpg > 2024"},
      {{"Invoices", "Bills", "Junk"}, "invoice 12 May.pdf", "invoice 12 May.pdf > Invoices"},
      {{"Rechnungen", "Rest"}, "Rechnung-12.pdf", "Rechnung-12.pdf > Rechnungen"},
      {{"发票", "其他"}, "发票2024.pdf", "发票2024.pdf > 发票"},
      {{"Work/Taxes", "Junk"}, "taxes.pdf", "taxes.pdf > Junk"},
      {{"Work/Documents", "Home/Documents", "Junk"}, "a.pdf", "a.pdf > Junk"},
      {{"Clients/{Client}", "Junk"}, "clients.pdf", "clients.pdf > Junk"},
      {{"Junk", "Clients/{Client}"}, "a.pdf", "a.pdf stays: Did not clearly fit your folder list"},
      {{"Family", "Pictures", "Junk"}, "Family/a.jpg", "Family/a.jpg stays: already filed"},
      {{"Papers", "Pictures", "Junk"}, "Papers/a.jpg", "Papers/a.jpg > Pictures"},
      {{"Pictures", "Junk"}, "Junk/a.jpg", "Junk/a.jpg > Pictures"},
  };
  for (const auto& [folders, file, place] : cases) {
    Question question;
    question.add(file);
    question.give_folders(folders, folders.back());
    EXPECT_THAT(question.places(), ElementsAre(place));
  }
  Question question;
  question.add("a.jpg");
  question.give_folders({"YYYY", "Junk"}, "Junk");
  // Folders marked as there are taken by their literal names, so YYYY is not filled with 2024 and
  // the photo goes to the fallback.
  question.sort.folders->there = FoldersThere(question.sort.folders->folders);
  EXPECT_THAT(question.places(), ElementsAre("a.jpg > Junk")) << "It is a folder's name.";
}

TEST(PlanWithoutModelTest, OnlyNamesThatSayNothingGetADate) {
  Question question;
  question.sort.rename = true;
  // The date is put in front of names made of a camera's or scanner's word and a number. A name
  // that already holds the date, with or without hyphens, or that says something, as Anna 7 does,
  // is left alone.
  const struct {
    const char* name;
    std::optional<std::string> better;
  } photos[] = {
      {"IMG_1234.JPG", "2019-06-21 IMG_1234.JPG"},
      {"DSC01234 (1).jpg", "2019-06-21 DSC01234 (1).jpg"},
      {"Scan 7.tif", "2019-06-21 Scan 7.tif"},
      {"IMG_20190621_081500.jpg", {}},
      {"2019-06-21 IMG_1234.JPG", {}},
      {"Anna 7.jpg", {}},
  };
  for (const auto& photo : photos) question.add_photo(photo.name, "2019:06:21 08:15:00");
  question.add("IMG_9.jpg");  // Nobody knows when it was taken.
  const PreviewRunState plan = question.ask();
  // Every file here gets a row, in the order of adding, so row n belongs to photos[n] and the last
  // one to IMG_9.jpg. That file has a time of change, but this is not used for a name.
  for (size_t n = 0; n < std::size(photos); ++n) EXPECT_EQ(plan.rows[n].rename, photos[n].better);
  EXPECT_EQ(plan.rows.back().rename, std::nullopt);
}

}  // namespace
}  // namespace quorva::without_model
