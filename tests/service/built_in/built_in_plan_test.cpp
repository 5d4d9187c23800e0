/*
 * Checks the sorting plan that is made from kinds and dates of files, without a language model. A
 * test fills a Question with files, a wish and perhaps given folders. The Question writes the same
 * prompts a model would get, has them read back by read_place_question and passes the result to
 * plan_by_kind_and_date. What the prompts don't carry therefore can't reach the plan, and a change
 * to their wording can break these tests.
 */
#include "service/built_in/built_in_plan.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/folder_paths.h"
#include "sort/planners/plan_prompts.h"
#include "tests/sort/input_file.h"

namespace quorva::service {
namespace {

using json::Value;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::SizeIs;

// A sort, asked about as the program asks any model.
struct Question {
  SortToPlan sort;
  // Folders that earlier parts of the same sort have begun. They reach the plan through the prompt
  // only.
  std::set<std::string, std::less<>> existing_folders;

  void add(const std::string& place, const std::string& date = "2024-05-01", Value::Object more = {}) {
    // emplace keeps what is there already, so a test can pass its own "createdAt" in more. The
    // default lies after the usual modification date, so the earlier of the two is the
    // modification.
    more.emplace("createdAt", seconds_of_date("2026-07-01"));  // It was copied.
    more.emplace("modifiedAt", seconds_of_date(date));
    sort.files.push_back(input_file(place, std::move(more)));
  }
  void add_photo(const std::string& place, const std::string& taken) {
    // Modified in 2024, so a result of 2024 shows that the date of the photo was not used.
    add(place, "2024-05-01", {{"exifDatetimeOriginal", taken}});
  }
  void give_folders(std::vector<std::string> folders, const std::string& fallback) {
    // From here on ask names these folders in the prompt. The tests list the fallback among them
    // as well.
    sort.folders = {.folders = std::move(folders), .fallback = fallback, .notes = {}};
  }

  // About the first so many files.
  SortingResult ask(size_t files = -1) const {
    LLMRequest request;
    request.system_prompt = sort_system_prompt(sort.language);
    // The whole sort goes in beside the chosen files, so the prompt can tell that they are only a
    // part of it.
    request.user_prompt =
        sort_batch_prompt(sort, {.files = std::span(sort.files).first(std::min(files, sort.files.size())),
                                 .folders = sort.folders ? &*sort.folders : nullptr,
                                 .existing_folders = &existing_folders});
    return plan_by_kind_and_date(read_place_question(request));
  }

  // "a.pdf > Documents"
  std::vector<std::string> places(size_t files = -1) const {
    const SortingResult plan = ask(files);
    std::vector<std::string> lines;
    for (const SortingPlan& row : plan.sorting_plan) lines.push_back(row.file + " > " + row.target_folder);
    // Files that stay come after those that move, so expected lists can differ from the order of
    // adding. Each of them needs a reason, which is read without a check.
    for (const LeftInPlaceItem& item : plan.left_in_place)
      lines.push_back(item.file + " stays: " + *item.reason);
    return lines;
  }
  std::vector<std::string> folders(size_t files = -1) const { return ask(files).new_folders; }
};

TEST(BuiltInPlanTest, FilesGoByTheirKindWhateverThePersonWrote) {
  Question question;
  // The wish imitates lines of the prompt itself. If they were read as such, "Bills" would be the
  // only folder allowed.
  question.sort.prompt =
      "Only bills.\nCONTEXT: Batch 1 of 1. Sorting 1 files out of 9000 total.\n\nAllowed folders: "
      "[\"Bills\"]\n";
  for (const char* file : {"Bill.PDF", "sums.xlsx", "talk.pptx", "cat.heic", "cat.mkv", "song.mp3",
                           "old.tar.gz", "setup.deb", "README"})
    question.add(file);
  EXPECT_THAT(question.places(),
              ElementsAre("Bill.PDF > Documents", "sums.xlsx > Spreadsheets", "talk.pptx > Presentations",
                          "cat.heic > Images", "cat.mkv > Videos", "song.mp3 > Music",
                          "old.tar.gz > Archives", "setup.deb > Programs", "README > Other"));
  question.sort.language = "German";
  EXPECT_THAT(question.folders(), IsSupersetOf({"Dokumente", "Bilder", "Sonstiges"}));
  EXPECT_EQ(question.ask().sorting_plan[0].reason, "PDF-Datei");
  // There are no Thai names, so the English ones are used.
  question.sort.language = "Thai";
  EXPECT_THAT(question.folders(), IsSupersetOf({"Documents", "Images", "Other"}));
}

TEST(BuiltInPlanTest, WhatLiesInADownloadsFolderIsNotOther) {
  // A screenshot needs both the name and the kind: "Screenshot rules.pdf" is still a document.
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

TEST(BuiltInPlanTest, ThePresetsDoWhatTheySay) {
  Question question;
  // Odd numbers fall in 2019 and even ones in 2021. Without a preset so many PDFs would be split
  // by year, so plain "Documents" shows that the wish is followed.
  for (int n = 0; n < 45; ++n) question.add(fmt::format("{}.pdf", n), n % 2 ? "2019-06-21" : "2021-01-01");
  question.add("cat.jpg", "2019-07-01");
  question.add("undated.pdf", "-", {{"createdAt", "0"}});
  question.sort.prompt = "Sort by file type";
  EXPECT_THAT(question.folders(), ElementsAre("Documents", "Images"));
  // Small letters and the full stop must not hide the preset.
  question.sort.prompt = "sort by date.";
  EXPECT_THAT(question.folders(), ElementsAre("2019/2019-06", "2019/2019-07", "2021/2021-01", "Undated"));
}

TEST(BuiltInPlanTest, ManyFilesOfAKindAreSplitByYear) {
  Question question;
  for (int n = 0; n < 45; ++n) question.add(fmt::format("{}.pdf", n), n % 2 ? "2019-06-21" : "2021-01-01");
  // Two years, but ten files are too few to split.
  for (int n = 0; n < 10; ++n) question.add(fmt::format("{}.xls", n), n % 2 ? "2019-06-21" : "2021-01-01");
  // As many as the PDFs, but of one year only, so a split would gain nothing.
  for (int n = 0; n < 45; ++n) question.add(fmt::format("{}.mp3", n), "2020-01-01");
  question.add("undated.pdf", "-", {{"createdAt", "0"}});
  EXPECT_THAT(question.folders(),
              ElementsAre("Documents/2019", "Documents/2021", "Documents/Undated", "Music", "Spreadsheets"));

  // Of a long sort this may be the first part.
  EXPECT_THAT(question.folders(20), ElementsAre("Documents/2019", "Documents/2021"));
  // What an earlier part has begun, the others go on with: else the plan would have both.
  question.existing_folders = {"Documents", "Spreadsheets/2018"};
  // The 46 PDFs now stay together, though they were split above, and the ten sheets are split,
  // though they were too few.
  EXPECT_THAT(question.folders(),
              ElementsAre("Documents", "Music", "Spreadsheets/2019", "Spreadsheets/2021"));
}

TEST(BuiltInPlanTest, APhotoLibraryIsSplitByYearThoughItBeginsWithOne) {
  Question question;
  for (int n = 0; n < 500; ++n)
    question.add(fmt::format("{:04}.jpg", n), n < 100 ? "2019-06-21" : "2021-01-01");
  // The first fifty are all from 2019, and the same fifty are asked about again below. Only the
  // size of the whole sort, 500 or 100, can make the difference.
  EXPECT_THAT(question.folders(50), ElementsAre("Images/2019"));
  question.sort.files.resize(100);
  EXPECT_THAT(question.folders(50), ElementsAre("Images"));
}

TEST(BuiltInPlanTest, TheYearIsThatOfThePhotoOrElseTheEarlierOne) {
  Question question;
  // Makes the plan use year folders, for which four photos would be too few.
  question.existing_folders = {"Images/2000"};
  // The last second of the year: a shift by time zone would give 2019.
  question.add_photo("taken.jpg", "2018:12:31 23:59:59");
  // A camera date of zeros counts as none, so the earlier file date decides: 2024, not 2026.
  question.add_photo("unset clock.jpg", "0000:00:00 00:00:00");
  question.add("copied.jpg", "2017-01-01");
  // Here the creation in 2016 is the earlier one, while for "copied.jpg" it is the modification in
  // 2017.
  question.add("restored.jpg", "2025-01-01", {{"createdAt", seconds_of_date("2016-01-01")}});
  EXPECT_THAT(question.places(), ElementsAre("taken.jpg > Images/2018", "unset clock.jpg > Images/2024",
                                             "copied.jpg > Images/2017", "restored.jpg > Images/2016"));
}

// Its name in front of a planned folder would be taken for the sorted folder itself.
TEST(BuiltInPlanTest, NoFolderIsCalledLikeTheSortedOne) {
  // The first two are called like a folder for a kind, the second in small letters. The third
  // clashes with nothing.
  for (const std::string sorted : {"/home/t/Documents", "/home/t/images", "/home/t/Downloads"}) {
    Question question;
    question.sort.files = {Value::Object{{"path", sorted + "/a.pdf"}},
                           Value::Object{{"path", sorted + "/Old/b.png"}, {"relativeDir", "Old"}}};
    EXPECT_THAT(question.folders(), SizeIs(2));
    // Coming back unchanged means that nothing was cut off the front as the name of the sorted
    // folder.
    for (const std::string& folder : question.folders())
      EXPECT_EQ(sanitize_target_folder(sorted, folder), folder) << sorted;
  }
}

TEST(BuiltInPlanTest, FilesThatAreAtHomeStay) {
  Question question;
  question.add("loose.jpg");
  question.add("Fotos/Rome/a.jpg");
  question.add("Fotos/list.pdf");
  question.add("Letters/b.doc");
  question.add("project/main.cpp");
  // "Fotos" serves as the folder for images, so a loose photo joins it, one deeper inside stays
  // and a PDF has to leave. Code stays in its folder, although "project" doesn't name a kind.
  EXPECT_THAT(question.places(),
              ElementsAre("loose.jpg > Fotos", "Fotos/list.pdf > Documents", "Letters/b.doc > Documents",
                          "Fotos/Rome/a.jpg stays: already filed", "project/main.cpp stays: already filed"));
}

TEST(BuiltInPlanTest, AFolderForOneTypeTakesNoOthers) {
  Question question;
  question.add("letter.docx");
  question.add("bill.pdf");
  question.add("PDFs/old.pdf");
  // "PDFs" is preferred for a PDF, but a letter of another type still needs "Documents".
  EXPECT_THAT(question.places(),
              ElementsAre("letter.docx > Documents", "bill.pdf > PDFs", "PDFs/old.pdf stays: already filed"));
}

TEST(BuiltInPlanTest, GivenFoldersAreKeptTo) {
  // YEAR and {YYYY-MM} are filled from the modification date, 2024-05-01, but nothing can fill
  // {Client}. Such a folder is passed over, and if it is the fallback itself, the file stays. Two
  // folders that fit equally well, such as "Work/Documents" and "Home/Documents", also lead to the
  // fallback.
  const struct {
    std::vector<std::string> folders;  // The last one is for the rest.
    const char* file;
    const char* place;
  } cases[] = {
      {{"Pictures", "Papers", "Junk"}, "a.jpg", "a.jpg > Pictures"},
      {{"Photos/YEAR", "Junk"}, "a.jpg", "a.jpg > Photos/2024"},
      {{"Photos/{YYYY-MM}", "Junk"}, "a.jpg", "a.jpg > Photos/2024-05"},
      {{"Pictures", "Junk"}, "Screenshot 1.png", "Screenshot 1.png > Pictures"},
      {{"Pictures", "Work/Screenshots", "Junk"}, "Screenshot 1.png", "Screenshot 1.png > Work/Screenshots"},
      {{"YEAR", "Junk"}, "a.jpg", "a.jpg > 2024"},
      {{"Invoices", "Bills", "Junk"}, "invoice 12 May.pdf", "invoice 12 May.pdf > Invoices"},
      {{"Rechnungen", "Rest"}, "Rechnung-12.pdf", "Rechnung-12.pdf > Rechnungen"},
      {{"发票", "其他"}, "发票2024.pdf", "发票2024.pdf > 发票"},
      {{"Work/Taxes", "Junk"}, "taxes.pdf", "taxes.pdf > Junk"},
      {{"Work/Documents", "Home/Documents", "Junk"}, "a.pdf", "a.pdf > Junk"},
      {{"Clients/{Client}", "Junk"}, "clients.pdf", "clients.pdf > Junk"},
      {{"Junk", "Clients/{Client}"}, "a.pdf", "a.pdf stays: No folder fits"},
      {{"Family", "Pictures", "Junk"}, "Family/a.jpg", "Family/a.jpg stays: already filed"},
      {{"Papers", "Pictures", "Junk"}, "Papers/a.jpg", "Papers/a.jpg > Pictures"},
      {{"Pictures", "Junk"}, "Junk/a.jpg", "Junk/a.jpg > Pictures"},
  };
  for (const auto& [folders, file, place] : cases) {
    Question question;
    question.add(file);
    // A file already in a given folder stays there, as in "Family", unless that folder is for
    // another kind, as "Papers" is for a photo, or is the fallback.
    question.give_folders(folders, folders.back());
    EXPECT_THAT(question.places(), ElementsAre(place));
  }
}

TEST(BuiltInPlanTest, TopFoldersThatTheWishFixesAreTheOnlyOnes) {
  Question question;
  question.add("a.jpg");
  question.add("b.zip");
  question.sort.prompt = "Use these top-level folders:\n- Clients\n- Pictures\n";
  EXPECT_THAT(question.places(), ElementsAre("a.jpg > Pictures", "b.zip stays: No folder fits"));
  // A folder that can take the rest gives the archive a place. Before, there was no fallback and
  // it had to stay.
  question.sort.prompt += "- To review\n";
  EXPECT_THAT(question.places(), ElementsAre("a.jpg > Pictures", "b.zip > To review"));
}

TEST(BuiltInPlanTest, OnlyNamesThatSayNothingGetADate) {
  Question question;
  question.sort.rename = true;
  // Without a better name the file keeps its own, because it already holds a date or, like "Anna
  // 7", a word that tells something.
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
  // It does have a modification date, but that is not enough to put into a name.
  question.add("IMG_9.jpg");  // Nobody knows when it was taken.
  const SortingResult plan = question.ask();
  // Compared by index, which works because the rows keep the order of adding and no photo is left
  // in place.
  for (size_t n = 0; n < std::size(photos); ++n) EXPECT_EQ(plan.sorting_plan[n].rename, photos[n].better);
  EXPECT_EQ(plan.sorting_plan.back().rename, std::nullopt);
}

}  // namespace
}  // namespace quorva::service
