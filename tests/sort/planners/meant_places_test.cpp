/*
 * Checks how the folders and file names that a model writes are turned into those it meant. Known
 * places come from the sort: folders that exist, folders that are listed, and top folders that the
 * wish names. A written folder is matched against these despite letter case, accents, plurals or
 * path bent in some way, and placeholders for dates are filled from the file. Tidying does this
 * for a whole answer and also remembers its new folders for the answers that follow, so the order
 * of answers counts.
 */
#include "sort/planners/meant_places.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/plan_reply.h"
#include "tests/cases/bent_replies.h"
#include "tests/cases/cases.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using ::testing::ElementsAre;
using MaybeText = std::optional<std::string>;

// The date is given in seconds since 1970, as text; 1564833600 lies in August 2019, where the
// "2019" and "08" below come from. An empty one leaves the file without a date.
InputFile file_of(const char* path, const char* modified = "") {
  return json::Value::Object{{"path", path}, {"modifiedAt", modified}};
}

TEST(MeantPlacesTest, AFolderIsTheOneThatTheModelMeant) {
  SortToPlan sort;
  // The second file has neither a date nor an extension, for the two cases at the end of the test.
  sort.files = {file_of("/home/t/in/a.txt", "1564833600"), file_of("/home/t/in/notes")};
  sort.existing_folders = {"Invoices",    "Photos/2019",         "Work ",   "both",     "Both", "Été",
                           "A\u0308rzte", "Behörden & Verträge", "Q and A", "Insurance"};
  const MeantPlaces places(sort);
  const struct {
    const char* written;
    // Three outcomes are not paths: "." is the sorted folder itself, an empty text names no folder
    // to go into, and none means that the words cannot be a folder at all, as with "folder1".
    MaybeText is;
  } rows[] = {
      {"Finance/", "Finance"},
      {" /Finance\\Taxes ", "Finance/Taxes"},
      {"invoices/2024", "Invoices/2024"},
      {"été", "Été"},
      {"Ete/2024", "Été/2024"},
      {"behörden und Verträge/2024", "Behörden & Verträge/2024"},
      {"Behoerden & Vertraege", "Behörden & Verträge"},
      {"insurances/2024", "Insurance/2024"},
      {"Invoice", "Invoices"},
      {"Ärzte/2024", "A\u0308rzte/2024"},  // It came from a Mac.
      {"Q & A", "Q and A"},
      {"photos/YEAR", "Photos/2019"},
      {"Photos/{YYYY}/{MM}", "Photos/2019/08"},
      {"Clients/{Client}", "Clients/{Client}"},
      {"Letters ", "Letters"},
      {"BOTH", "BOTH"},
      {"both", "both"},
      {".pdf", "pdf"},
      {"./", "."},
      {"/home/t/in/", "."},
      {"in", ""},
      {"Docs/a.txt", "Docs"},
      {"A.TXT", ""},
      {"/home/t/in/Docs", "Docs"},
      {"in/Docs", "Docs"},
      {"~/in/Docs", "Docs"},
      {"~", ""},
      {"Tax\npapers/ 2024\n", "Tax papers/2024"},
      {"folder1", {}},
  };
  // For example, "Photos/{YYYY}/{MM}" takes year and month from the file's date and becomes
  // "Photos/2019/08". "Docs/a.txt" loses its last part because that is the name of the file
  // itself, and "{Client}" stays because no date can fill it.
  for (const auto& [written, is] : rows) EXPECT_EQ(places.folder_of(written, sort.files[0]), is) << written;
  // The shared cases must be JSON strings, as each one is read as a text without a check.
  for (const json::Value& folder : cases("folder_paths", "can_be_no_folder"))
    EXPECT_EQ(places.folder_of(*folder.get<std::string>(), sort.files[0]), std::nullopt)
        << json::to_json_string(folder);
  // The file is called "notes", but a name without an extension may as well be a folder, so the
  // last part stays.
  EXPECT_EQ(places.folder_of("Docs/notes", sort.files[1]), "Docs/notes");
  EXPECT_EQ(places.folder_of("Photos/YEAR", sort.files[1]), "Photos/YEAR");  // Nothing tells which.
}

TEST(MeantPlacesTest, FoldersThatOneAnswerTellsApartAreTwo) {
  const SortToPlan sort{.files = {file_of("/home/t/in/a.txt"), file_of("/home/t/in/b.txt")}};
  // One object serves the four answers below, since what it learns from one bears on the next.
  MeantPlaces places(sort);
  // Row i is for file i, and the sort has two files, so an answer can have two folders at most.
  // The targets are read back by position, so tidying must keep the rows and their order.
  const auto tidied = [&](std::vector<std::string> folders) {
    std::vector<SortingPlan> rows;
    std::vector<LeftInPlaceItem> left_in_place;
    for (size_t i = 0; i < folders.size(); ++i)
      rows.push_back({.target_folder = folders[i], .source_path = std::string(sort.files[i].path())});
    places.tidy(rows, left_in_place);
    for (size_t i = 0; i < folders.size(); ++i) folders[i] = rows.at(i).target_folder;
    return folders;
  };
  // One answer that uses both "Bill" and "Bills" means two folders, though one is the plural of
  // the other.
  EXPECT_THAT(tidied({"Bill", "Bills"}), ElementsAre("Bill", "Bills"));
  // A mere difference in letter case does not make two folders; the first spelling wins.
  EXPECT_THAT(tidied({"Taxes", "taxes"}), ElementsAre("Taxes", "Taxes"));
  EXPECT_THAT(tidied({"Tax Returns", "Bills"}), ElementsAre("Tax Returns", "Bills"));
  // "Tax Returns" is known from the answer before, so the singular is drawn to it. "Bill" was used
  // in the first answer and is a folder of its own, so it is not drawn to "Bills".
  EXPECT_THAT(tidied({"Tax Return", "Bill"}), ElementsAre("Tax Returns", "Bill")) << "Of a later answer";
}

TEST(MeantPlacesTest, AFolderThatIsThereIsNoPlaceholder) {
  SortToPlan sort;
  sort.files = {file_of("/home/t/in/a.txt", "1564833600")};
  // These folders exist under names that look like placeholders, so an existing folder has to be
  // found before dates are filled in.
  sort.existing_folders = {"Yy", "Photos/YYYY", "Photos/YYYY/MM", "{Client}", "Year"};
  const std::pair<const char*, const char*> rows[] = {
      {"Yy", "Yy"},
      {"Yy/Letters", "Yy/Letters"},
      {"photos/YYYY/", "Photos/YYYY"},
      {"Photos/YYYY/MM", "Photos/YYYY/MM"},
      {"Photos/YYYY/MM/YYYY", "Photos/YYYY/MM/2019"},
      {"{Client}/YEAR", "{Client}/2019"},
      {"YYYY", "2019"},
      {"Yy/MM", "Yy/08"},
      {"YEAR", "2019"},  // Models are told this one; "Year" would be the folder.
      {"Year", "Year"},
  };
  // What exists is kept, and just the rest is filled: in "Photos/YYYY/MM/YYYY" the first three
  // parts are a folder that is there, and the last becomes 2019. A lone "YYYY" is filled, as that
  // folder exists under "Photos" but not at the top.
  for (const auto& [written, is] : rows)
    EXPECT_EQ(MeantPlaces(sort).folder_of(written, sort.files[0]), is) << written;
}

TEST(MeantPlacesTest, ATopFolderThatTheWishNamesIsKnownBeforeItIsThere) {
  SortToPlan sort{.files = {file_of("/home/t/in/a.txt")},
                  .prompt = "Use these top-level folders:\n- Partners\n- Authorities"};
  // No folder exists here. The list in the wish alone turns "partner" into "Partners", and the
  // client below it stays as written.
  EXPECT_EQ(MeantPlaces(sort).folder_of("partner/Kestrel", sort.files[0]), "Partners/Kestrel");
}

TEST(MeantPlacesTest, AListedFolderIsKnownHoweverItIsWritten) {
  SortToPlan sort;
  sort.files = {file_of("/home/t/in/a.txt")};
  // A listed folder may be called by its last part if that fits one entry: "Bread" is
  // "Recipes/Bread", but "Rent" ends two entries and stays. Whole words count, so "Read" is not
  // "Bread".
  sort.folders = FolderConstraint{
      .folders = {"Recipes/Bread", "Mum’s recipes", "Home/Rent", "Work/Rent", "Clients/Müller & Söhne",
                  "Taxes/2023–24", "Pension/Czech pension (ČSSZ)", "Tax (2019)"},
      .fallback = std::string(kNoMatchingFolder)};
  const struct {
    const char* written;
    const char* is;
  } rows[] = {
      {"Bread", "Recipes/Bread"},
      {"bread/Rye", "Recipes/Bread/Rye"},
      {"Recipe/Breads", "Recipes/Bread"},
      {"Mums Recipes", "Mum’s recipes"},
      {"mum's recipes", "Mum’s recipes"},
      {"Muller and Sohne", "Clients/Müller & Söhne"},
      {"Taxes/2023-24", "Taxes/2023–24"},
      {"Pension/Czech pension", "Pension/Czech pension (ČSSZ)"},
      {"Tax", "Tax"},    // Of another year?
      {"Rent", "Rent"},  // Which one?
      {"Read", "Read"},
  };
  for (const auto& [written, is] : rows)
    EXPECT_EQ(MeantPlaces(sort).folder_of(written, sort.files[0]), is) << written;
  // Without a list the match is narrower. A folder that merely exists is not found by its last
  // part, and "Schuler" may be another client than "Schüler", whereas "Muller" was enough for the
  // listed "Müller".
  sort.folders.reset();
  sort.existing_folders = {"Recipes/Bread", "Clients/Schüler"};
  EXPECT_EQ(MeantPlaces(sort).folder_of("Bread", sort.files[0]), "Bread") << "It may be a new one.";
  EXPECT_EQ(MeantPlaces(sort).folder_of("Clients/Schuler", sort.files[0]), "Clients/Schuler");
}

TEST(MeantPlacesTest, AListedFolderWithADateIsKnownInAnyLetterCase) {
  SortToPlan sort;
  sort.files = {file_of("/home/t/in/a.txt", "1564833600")};
  // The list has a pattern, not the year itself, so the spelling has to come from the pattern or
  // from a folder that is there. For "tax 2020" the pattern gives "Tax 2020"; if "tax 2019"
  // exists, that spelling wins over the pattern's.
  const struct {
    const char* listed;
    const char* there;
    const char* written;
    const char* is;
  } rows[] = {
      {"Tax {Year}", "Tax 2019", "tax 2020", "Tax 2020"},
      {"Tax {Year}", "Tax 2019", "TAX 2021/", "Tax 2021"},
      {"Tax {Year}", "Tax 2019", "tax 2019", "Tax 2019"},
      {"Tax {Year}", "tax 2019", "Tax 2019", "tax 2019"},
      {"Tax {Year}/{Month}", "Tax 2019", "tax 2020/11/", "Tax 2020/11"},
  };
  for (const auto& [listed, there, written, is] : rows) {
    SCOPED_TRACE(written);
    sort.existing_folders = {there};
    sort.folders = FolderConstraint{.folders = {listed, "Other"}, .fallback = "Other"};
    // This needs the existing folders set just before, and has to run before the places are made
    // from the sort.
    list_existing_folders(*sort.folders, sort.existing_folders);
    const auto folder = MeantPlaces(sort).folder_of(written, sort.files[0]);
    EXPECT_EQ(folder, is);
    // A corrected spelling is of use only if the constraint then accepts it.
    EXPECT_TRUE(is_allowed_folder(*folder, *sort.folders, true));
  }
}

TEST(MeantPlacesTest, ANewNameOpensAsBefore) {
  const struct {
    const char* written;
    const char* current;
    // None when the file keeps its name: the answer is blank, a placeholder, or says in words that
    // nothing changes. "Keep for Anna" merely begins like such words and is a real name.
    MaybeText is;
  } rows[] = {
      {"Letter.docx", "x.pdf", "Letter.pdf"},
      {"Letter", "x.pdf", "Letter.pdf"},
      {"Report v1.2", "x.pdf", "Report v1.2.pdf"},
      {"AC/DC - Thunderstruck.mp3", "t.mp3", "AC-DC - Thunderstruck.mp3"},
      {"Music/Thunderstruck.mp3", "t.mp3", "Thunderstruck.mp3"},
      {".hidden.txt", "x.txt", "hidden.txt"},
      {".profile", ".bashrc", ".profile"},
      {"Tax\nletter", "x.pdf", "Tax letter.pdf"},
      {"new_name", "x.txt", {}},
      {"-", "x.pdf", {}},
      {"Keep original name", "x.pdf", {}},
      {"as is.pdf", "x.pdf", {}},
      {"不变", "x.pdf", {}},
      {"N/A", "x.pdf", {}},
      {"unknown.pdf", "x.pdf", {}},
      {"Keep for Anna", "x.pdf", "Keep for Anna.pdf"},
      {" ", "x.txt", {}},
  };
  // The extension is that of the current name, whatever was written, so "Letter.docx" for "x.pdf"
  // becomes "Letter.pdf", but the ".2" of "Report v1.2" is no extension and stays. "Music" is the
  // target folder: as a first part it is dropped, while the slash in "AC/DC" belongs to the name
  // and becomes a dash.
  for (const auto& [written, current, is] : rows)
    EXPECT_EQ(meant_file_name(written, current, "Music"), is) << written;
}

TEST(MeantPlacesTest, HoweverFoldersAreBentTheirFilesComeTogether) {
  SortToPlan sort;
  sort.files = {input_file("rent.pdf"), input_file("photo.jpg")};
  sort.existing_folders = {"Home/Rent"};
  // The replies all mean the same plan, with both files in "Home/Rent", but are bent in different
  // ways; the kind names the bend in a failure.
  for (const BentReply& reply : bent_replies({{"rent.pdf", "Home/Rent"}, {"photo.jpg", "Home/Rent"}})) {
    PlanReply read = read_plan_reply(reply.text, sort.files, "");
    // The places are made anew for each reply, so nothing learned from one can help the next.
    MeantPlaces(sort).tidy(read.rows, read.left_in_place);
    // No row may get lost or end among the files left in place. The check also stops the test
    // before missing rows could pass the loop unnoticed.
    ASSERT_EQ(read.rows.size(), 2u) << reply.kind;
    for (const SortingPlan& row : read.rows) EXPECT_EQ(row.target_folder, "Home/Rent") << reply.kind;
  }
}

}  // namespace
}  // namespace quorva
