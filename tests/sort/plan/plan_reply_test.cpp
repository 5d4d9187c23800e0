/*
 * Checks how read_plan_reply turns a model's free-form answer into rows matched to known files.
 * Each test builds a list of files, reads one or more replies against it and looks at the
 * PlanReply: rows and left_in_place hold what was understood, unclear the files a reply leaves
 * open, unknown the names that fit no file, and fault the reason to ask again. Files made by
 * input_file are expected under "/in/", so paths in the expectations carry that prefix. Whether a
 * reply is usable at all is decided separately, by refuse_without_plan.
 */
#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "sort/plan/reasons.h"
#include "tests/cases/bent_replies.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Files = std::vector<InputFile>;

// Keyed by source path, so that rows can be compared whatever their order. Two rows for one path
// would merge, which is why callers also compare the size with the expected map. Every row must
// have its source_path set, since it is dereferenced unchecked.
std::map<std::string, std::string> folders_in(const PlanReply& plan) {
  std::map<std::string, std::string> folders;
  for (const SortingPlan& row : plan.rows) folders[*row.source_path] = row.target_folder;
  return folders;
}

// The names are chosen to be awkward: one has an accent, one begins like a numbered list item, and
// one has no extension.
TEST(PlanReplyTest, HoweverAReplyIsBentItsRowsAreFound) {
  const Files files{input_file("rent.pdf"), input_file("Café.jpg"), input_file("2. notes.txt"),
                    input_file("README")};
  const std::map<std::string, std::string> meant{{"/in/rent.pdf", "Home/Rent"},
                                                 {"/in/Café.jpg", "Photos"},
                                                 {"/in/2. notes.txt", "Notes"},
                                                 {"/in/README", "Notes"}};
  for (const BentReply& reply : bent_replies({{"rent.pdf", "Home/Rent"},
                                              {"Café.jpg", "Photos"},
                                              {"2. notes.txt", "Notes"},
                                              {"README", "Notes"}})) {
    const PlanReply plan = read_plan_reply(reply.text, files, "");
    EXPECT_EQ(plan.fault, "") << reply.kind;
    EXPECT_EQ(folders_in(plan).size(), meant.size()) << reply.kind;
    // Some bends alter the folder text itself. For those the count of files found is still
    // checked, but not the folders.
    if (!reply.bends_folders) EXPECT_EQ(folders_in(plan), meant) << reply.kind;
  }
}

TEST(PlanReplyTest, OnlyTheAskedKeysSayAFolder) {
  const Files files{input_file("rent.pdf"), input_file("song.mp3"), input_file("README")};
  // Each row gives a reply and a one-line summary of the result. Rows come first as "file:
  // folder", then "?" if there is a fault, followed by the unclear files. The number 2024 is read
  // as the folder "2024", while false, "N/A" and a missing key leave the folder empty. A later
  // plan in the same text replaces an earlier one, but within one plan the first row for a file
  // wins.
  const struct {
    const char *reply, *says;  // A folder for each file, "?" where it has to be asked about once more.
  } rows[] = {
      {R"([{"file":"rent.pdf","targetFolder":"Home","subfolder":"Gas","tags":["a"]}])", "rent.pdf: Home"},
      {R"([{"file":"rent.pdf","targetFolder":"."},{"file":"song.mp3","targetFolder":"N/A"},{"file":"README"}])",
       "rent.pdf: .; song.mp3: ; README: "},
      {R"([{"file":"rent.pdf","targetFolder":2024},{"file":"song.mp3","targetFolder":false},{"file":"README","targetFolder":"🎵"}])",
       "rent.pdf: 2024; song.mp3: ; README: 🎵"},
      {R"([{"file":"rent.pdf","rename":"Rent May.pdf"}])", "rent.pdf: "},
      {R"({"sortingPlan":{"file":"rent.pdf","targetFolder":"Home"}})", "rent.pdf: Home"},
      {R"({"draft":{"sortingPlan":[{"file":"rent.pdf","targetFolder":"A"},{"file":"song.mp3","targetFolder":"A"}]},
           "final":{"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"}]}})",
       "rent.pdf: Home"},
      {R"([{"file":"rent.pdf","targetFolder":"Home"}] No: [{"file":"rent.pdf","targetFolder":"Work"}])",
       "rent.pdf: Work"},
      {R"({"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"},{"file":"rent.pdf","targetFolder":"Work"}]})",
       "rent.pdf: Home"},
      {R"({"sortingPlan":[{"file":"rent.pdf","targetFolder":"Home"}],"alternatives":[{"file":"rent.pdf","targetFolder":"Work"}]})",
       "rent.pdf: Home"},

      {R"([{"file":"rent.pdf","targetFolder":"Home"},{"file":"song.mp3","folder":"Music"}])",
       "rent.pdf: Home; ? song.mp3"},
      {R"({"sortingPlan":[{"file":"rent.pdf","targetFolder":["Home","Work"]},{"file":"song.mp3","year":2024}]})",
       "? rent.pdf, song.mp3"},
      {R"({"sortingPlan":["rent.pdf: Home"]})", "?"},
      {R"({"sortingPlan":{"Home":["rent.pdf"]}})", "?"},
      {R"([{"file":"rent.pdf","folder":"Home"}])", "?"},
      {R"({"Home":[{"file":"rent.pdf"}],"Music":[{"file":"song.mp3"}]})", "?"},
      {R"({"rent.pdf":"Home"})", "?"},
      {R"({"newFolders":["Home"],"message":"Done"})", "?"},
      {"rent.pdf goes into Home.", "?"},
  };
  for (const auto& [reply, says] : rows) {
    const PlanReply plan = read_plan_reply(reply, files, "");
    std::vector<std::string> said, unclear;
    for (const SortingPlan& row : plan.rows) said.push_back(row.file + ": " + row.target_folder);
    // Cuts off the four characters of "/in/", leaving the name as the table writes it.
    for (const auto& [path, why] : plan.unclear) unclear.push_back(path.substr(4));
    // Unclear files are shown together with a fault and not without one. A reply with "folder" for
    // song.mp3 thus gives "rent.pdf: Home; ? song.mp3", and one with no usable row at all gives a
    // bare "?".
    if (!plan.fault.empty())
      said.push_back(fmt::format("?{}{}", unclear.empty() ? "" : " ", fmt::join(unclear, ", ")));
    EXPECT_EQ(fmt::format("{}", fmt::join(said, "; ")), says) << reply;
  }
  // The fault has to repeat the odd keys of the row, because its text goes back to the model as
  // part of the next question.
  EXPECT_THAT(read_plan_reply(R"([{"file":"rent.pdf","rename":"b","x":"y"}])", files, "").fault,
              HasSubstr(R"("x":"y")"))
      << "The model sees which row it is.";
}

TEST(PlanReplyTest, AFolderMayBeCalledLikeAnotherFile) {
  Files files;
  std::vector<std::string> rows;
  std::map<std::string, std::string> meant;
  for (int n = 0; n < 25; ++n) {
    // Folder is the first character of the name, so 10.txt to 19.txt go into "1", which is also
    // the stem of 1.txt. Matching a row by its folder text instead of its file key would mix these
    // files up.
    const std::string name = fmt::format("{}.txt", n), folder = name.substr(0, 1);
    files.push_back(input_file(name));
    // Doubled braces are how fmt writes a single literal brace, so the result is an ordinary JSON
    // object.
    rows.push_back(
        fmt::format(R"({{"file":"{}","targetFolder":"{}","reason":"It begins so."}})", name, folder));
    meant["/in/" + name] = folder;
  }
  const std::string reply = fmt::format(R"({{"newFolders":[],"sortingPlan":[{}]}})", fmt::join(rows, ","));
  EXPECT_EQ(folders_in(read_plan_reply(reply, files, "")), meant);
}

TEST(PlanReplyTest, AFileThatCannotBeKnownIsNeverGuessed) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("a.pdf"),
                    input_file("a.doc")};
  // "plan" and "a" each fit two files by their stem, "../a.pdf" leads out of the folder although
  // a.pdf exists, and "b.pdf" is not in the list. None of them may yield a row.
  for (const char* file : {"plan", "a", "../a.pdf", "b.pdf"}) {
    const std::string reply = fmt::format(R"({{"sortingPlan":[{{"file":"{}","targetFolder":"A"}}]}})", file);
    EXPECT_THAT(read_plan_reply(reply, files, "").rows, IsEmpty()) << file;
  }
}

TEST(PlanReplyTest, FilesThatARowMayMeanAreTold) {
  // The row for "a" fits both a.pdf and a.doc, so both are unclear. "b" could mean b.pdf, but that
  // file has a row under its full name and is therefore settled.
  const Files files{input_file("a.pdf"), input_file("a.doc"), input_file("b.pdf")};
  const PlanReply plan = read_plan_reply(
      R"([{"file":"a","targetFolder":"A"},{"file":"b","targetFolder":"A"},{"file":"b.pdf","targetFolder":"B"}])",
      files, "");
  // The order is that of the paths, with a.doc before a.pdf, not that of the list of files.
  EXPECT_THAT(plan.unclear, ElementsAre(testing::Key("/in/a.doc"), testing::Key("/in/a.pdf")));
  // A row that speaks of everything at once places nothing, so all three files remain to be asked
  // about.
  for (const char* all : {"*", "all of them"}) {
    const std::string reply = fmt::format(R"({{"sortingPlan":[{{"file":"{}","targetFolder":"A"}}]}})", all);
    EXPECT_EQ(read_plan_reply(reply, files, "").unclear.size(), 3u) << all;
  }
}

TEST(PlanReplyTest, ABareNameIsTheFileThatIsLeftOver) {
  const Files files{input_file("Scan.txt"), input_file("2025/Scan.txt")};
  // The bare name fits the end of both paths. The entry under leftInPlace accounts for
  // 2025/Scan.txt, so the row must get the file directly in "/in/".
  const PlanReply plan = read_plan_reply(
      R"({"sortingPlan":[{"file":"Scan.txt","targetFolder":"Papers"}],"leftInPlace":[{"file":"2025/Scan.txt"}]})",
      files, "");
  ASSERT_EQ(plan.rows.size(), 1u);
  EXPECT_EQ(plan.rows[0].source_path, "/in/Scan.txt");
  EXPECT_THAT(plan.unclear, IsEmpty());
}

TEST(PlanReplyTest, ARowTellsAllThatItSays) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("c.txt"),
                    input_file("d.txt")};
  // Three rows share the name plan.txt, but just two files bear it. The first row is settled by
  // its sourcePath, the second takes the file that remains, and the third finds none left and
  // counts as repeated. "x" and "y" fit no file and are kept by name in separate lists.
  const PlanReply plan = read_plan_reply(
      R"({"sorting_plan":[{"file":"plan.txt","target_folder":"A","newName":"b","reason":"why","sourcePath":"/in/two/plan.txt"},)"
      R"({"file":"plan.txt","targetFolder":"B","rename":null,"reason":1},{"file":"plan.txt","targetFolder":"C"},)"
      R"({"file":"x","targetFolder":"D"}],"left_in_place":["c.txt",{"fileId":"d.txt","reason":"filed"},{"file":"y"}]})",
      files, "");
  // The file name is replaced by the relative path of the matched file, so "plan.txt" becomes
  // "two/plan.txt". A null rename and a reason that is a number are both read as absent.
  EXPECT_THAT(plan.rows,
              ElementsAre(SortingPlan{"two/plan.txt", "A", "b", Sentence("why"), {}, "/in/two/plan.txt"},
                          SortingPlan{"one/plan.txt", "B", {}, {}, {}, "/in/one/plan.txt"}));
  // An entry may be a plain string or an object, and the object may name its file by fileId.
  EXPECT_THAT(plan.left_in_place, ElementsAre(LeftInPlaceItem{"c.txt", {}, "/in/c.txt"},
                                              LeftInPlaceItem{"d.txt", Sentence("filed"), "/in/d.txt"}));
  EXPECT_EQ(plan.repeated, 1u);
  EXPECT_THAT(plan.unknown, ElementsAre("x"));
  EXPECT_THAT(plan.unknown_left, ElementsAre("y"));
}

TEST(PlanReplyTest, AnUnusableReplyTellsWhyAndQuotesNothing) {
  // Text made of whitespace alone counts as empty. Other text without a plan is reported as such,
  // and the message must not contain words from the reply, since those may include file names.
  for (const auto& [reply, why] :
       {std::pair("", "empty response"), {" \n", "empty response"}, {"secret.txt? I can't", "no plan"}}) {
    try {
      read_plan_reply(reply, Files(), "").refuse_without_plan();
      // Reached when nothing was thrown, which would otherwise let the test pass without checking
      // a message.
      ADD_FAILURE() << reply;
    } catch (const UnusableReply& error) {
      EXPECT_THAT(error.what(), HasSubstr(why));
      EXPECT_THAT(error.what(), testing::Not(HasSubstr("secret")));
    }
  }
  // A plan with no rows is still a plan, so it is not refused.
  EXPECT_NO_THROW(read_plan_reply(R"({"sortingPlan":[]})", Files(), "").refuse_without_plan());
}

}  // namespace
}  // namespace quorva
