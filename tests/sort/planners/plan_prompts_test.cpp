/*
 * Checks the texts that ask a model for a plan: the system prompt, which gets a rule for the
 * person's language, and the question for one batch of files. The question is put together from
 * the sort, the batch, the folders that exist and the folders that are given, and each of these
 * adds or removes sentences. The tests look for sentences that must be there and, just as much,
 * for those that would be untrue. Wording is compared as parts of the text, so a changed sentence
 * needs its part here changed as well.
 */
#include "sort/planners/plan_prompts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(PlanPromptsTest, OnlyOtherLanguagesThanEnglishNeedARule) {
  const std::string plain = sort_system_prompt("English");
  EXPECT_THAT(plain, EndsWith("Respond with valid JSON only."));
  // No language, or English in any letter case or with spaces around it, must give the very same
  // text, with no rule added.
  for (const char* language : {"", " english ", "ENGLISH"}) EXPECT_EQ(sort_system_prompt(language), plain);
  // The rule is appended to the plain prompt, and the language stands in it without its spaces.
  EXPECT_THAT(sort_system_prompt(" Deutsch "),
              AllOf(StartsWith(plain + " IMPORTANT: "), HasSubstr("that you make up in Deutsch,"),
                    HasSubstr("A folder that the sorting prompt names keeps that name")));
}

// A sort of three files; the batch is the first two.
class BatchPromptTest : public testing::Test {
 protected:
  // Call this after the sort is set up. The batch has only a view of the first two files and a
  // pointer to the set of folders, so both are tied to the fixture here, at the last moment. The
  // sort needs two files or more.
  std::string prompt() {
    batch.files = std::span(sort.files).first(2);
    // An empty set is not passed on, so the batch is then like one that knows of no folders.
    if (!existing.empty()) batch.existing_folders = &existing;
    return sort_batch_prompt(sort, batch);
  }

  SortToPlan sort{.files = {input_file("a.txt"), input_file("b.txt"), input_file("Old/c.txt")},
                  .contexts = {},
                  .prompt = "By topic",
                  .language = "English",
                  .folders = {}};
  // The set is sorted by bytes, with capitals first, and the question tells the folders in that
  // order.
  std::set<std::string, std::less<>> existing;
  // This fallback stands for no folder at all: what fits none of the folders stays where it is.
  // Tests that want a folder for the rest put a real name here.
  FolderConstraint folders{.folders = {"Bills", "Home"}, .fallback = std::string(kNoMatchingFolder)};
  // The folders are not linked to the batch yet; a test that wants them told sets the pointer.
  PromptBatch batch{.files = {}, .number = 2, .total = 5};
};

// Each sentence of a question is true of its sort, or a good model obeys the wrong one now and then.
TEST_F(BatchPromptTest, AQuestionHoldsOnlyWhatIsTrueOfItsSort) {
  const struct {
    const char* sort;
    // Changes the plain sort of the fixture into the one the case is about.
    std::function<void()> make;
    std::vector<std::string> holds;
    // Sentences of other cases, mostly: with a list, for instance, "build exactly these levels"
    // would tell the model to make folders that the list does not allow.
    std::vector<std::string> must_not_hold;
  } rows[] = {
      {"free",
       [] {},
       {"build exactly these levels"},
       {"Put files only", "What fits none", "there already", "client's folder", "contentSnippet", "rename",
        "already filed", "pictures", "noText", "copy", "belongs to", "retells"}},
      {"second sort, or second batch",
       [&] {
         // Put in as b, A, a, and told as A, a, b.
         existing = {"b", "A", "a"};
       },
       {"there already, or planned for other files:\n  \"A\"\n  \"a\"\n  \"b\"\n  Use one, written",
        "build exactly these levels"},
       {"Put files only", "client's folder"}},
      {"listed folders",
       [&] {
         // With a strict list, "Bills/2024" and "Work" exist but may not be used, so the question
         // must not even mention them.
         folders.strict = true, batch.folders = &folders, existing = {"Bills", "Bills/2024", "Work"};
       },
       {"only into these folders, written exactly as here:\n  \"Bills\"\n  \"Home\"\n",
        "What fits none of them stays, too"},
       {"build exactly", "there already", "folders below", "one level", "goes into \"", "Work", "2024"}},
      {"listed folders, one of them for the rest",
       [&] { folders.fallback = "Home", batch.folders = &folders; },
       {"What fits none of them goes into \"Home\"", "or leaves alone, stay", "one level below them"},
       {"fits none of them stays"}},
      {"top folders that the words fix",
       [&] { sort.prompt = "Use these top-level folders:\n- Work\n- To review"; },
       {":\n  \"Work\"\n  \"To review\"\n", "use folders below them", "goes into \"To review\""},
       {"build exactly", "one level below", "fits none of them stays"}},
      {"new names",
       [&] { sort.rename = true, sort.language = "German"; },
       {"better name", "the person's own is German.", "empty \"targetFolder\"", R"("rename":"new_name")"},
       {"already filed"}},
      {"files in subfolders",
       [&] { sort.folder = "/home/ann/In", sort.files[1] = input_file("Old/b.txt"); },
       {"with the reason \"already filed\".", "right in the sorted folder (\"In\") gets \".\""},
       {"new name"}},
      {"new names for files in subfolders",
       [&] { sort.rename = true, sort.files[1] = input_file("Old/b.txt"); },
       {"with the reason \"already filed\", unless it gets a new name."},
       {}},
      {"a wish that a model has retold",
       [&] { sort.own_words = "By topic, but leave \"a\""; },
       {R"(newest last: "By topic, but leave \"a\"")"},
       {}},
      {"clients",
       [&] { sort.prompt = "Ein Ordner für jeden Kunden"; },
       {"client's folder is for"},
       {"Put files only"}},
      {"clients who have folders",
       [&] { existing = {"客户/Acme"}; },
       {"client's folder is for"},
       {"Put files only"}},
      {"documents that were read",
       [&] { sort.contexts["/in/a.txt"].summary = "Dear Ann"; },
       {"tell what a file says"},
       {"pictures"}},
      {"a photo and its edits",
       [&] { sort.files[0] = input_file("a.jpg"), sort.files[1] = input_file("a.xmp"); },
       {"goes where that one goes"},
       {}},
      {"a locked document, and copies that are set aside",
       [&] {
         // Nothing was read of the two files, so the sentence on what a file says would be untrue,
         // though there is one on why the text is missing.
         sort.files[0] = input_file("a.pdf", {{"noText", "locked"}}), sort.without_copies = true;
       },
       {"\"noText\" tells why", "no file here is a copy"},
       {"tell what a file says"}},
      {"a locked document, and a folder for the rest",
       [&] {
         // With a folder for the rest, a document that cannot be read goes into "Home", so any
         // sentence that lets it stay would contradict that.
         sort.files[0] = input_file("a.pdf", {{"noText", "locked"}}), sort.has_wish = true;
         folders.fallback = "Home", batch.folders = &folders;
       },
       {"goes into \"Home\"", "Else go by the name."},
       {"leave the file where it is", "the file stays"}},
      {"a document that nobody has read",
       [&] { sort.files[0] = input_file("a.pdf"), sort.has_wish = true; },
       {"have not been read"},
       {"noText"}},
      {"pictures, and a document of another batch that was read",
       [&] { sort.files[0] = input_file("a.jpg"), sort.contexts["/in/Old/c.txt"].summary = "Dear Ann"; },
       {"Nobody has seen what pictures"},
       {"tell what a file says"}},
  };
  // Copies of the untouched fixture, to which each case goes back.
  const SortToPlan plain = sort;
  const FolderConstraint plain_folders = folders;
  for (const auto& row : rows) {
    SCOPED_TRACE(row.sort);
    // Without this a case would inherit the changes of the one before. The new batch also drops
    // its pointers to the folders, which a case has to set again, and its view of files that the
    // assignment to the sort may have moved.
    sort = plain, folders = plain_folders, existing.clear(), batch = {.files = {}, .number = 2, .total = 5};
    row.make();
    // Built once per case, after the changes, and then searched for both lists of texts.
    const std::string question = prompt();
    for (const std::string& text : row.holds) EXPECT_THAT(question, HasSubstr(text));
    for (const std::string& text : row.must_not_hold) EXPECT_THAT(question, Not(HasSubstr(text)));
  }
}

TEST_F(BatchPromptTest, FilesAndWishStandBeforeTheRules) {
  // The order is fixed: files, one JSON object a line, then the wish, then the batch and its
  // counts, and the form of the reply at the very end. The text breaks off after the first digit
  // of today's year, so the test does not depend on the day.
  EXPECT_THAT(prompt(),
              AllOf(HasSubstr("\nFiles:\n{\"fileId\":\"a.txt\",\"name\":\"a.txt\"}\n{\"fileId\":\"b."
                              "txt\",\"name\":\"b.txt\"}\nSorting Prompt: By topic\n\n"
                              "CONTEXT: Batch 2 of 5. Sorting 2 files out of 3 total. Today is 2"),
                    EndsWith(R"("reason":"why it stays"}]})")));
}

TEST_F(BatchPromptTest, GivenFoldersComeWithWhatTheirNamesMean) {
  folders = {.folders = {"Bills/YEAR", "Taxes/{yyyy-mm}", "Other"}, .fallback = "Other"};
  // The note for "Other" is told without its spaces. The one for "Bills/YEAR" is blank and adds
  // nothing, so the folder's line ends right after its name. "Gone" is not on the list.
  folders.notes = {{"Other", " all else "}, {"Bills/YEAR", " "}, {"Gone", "no"}};
  batch.folders = &folders;
  // The example is made from the given patterns: March 2024 turns "YEAR" into "2024" and
  // "{yyyy-mm}" into "2024-03". Both are dates, so the sentence about names in curly braces has no
  // place here.
  EXPECT_THAT(prompt(), AllOf(HasSubstr("\n  \"Bills/YEAR\"\n"),
                              HasSubstr("\n  \"Other\" is for all else\n- What a folder is for"),
                              HasSubstr(R"(March 2024 goes into "Bills/2024" for "Bills/YEAR", )"
                                        R"("Taxes/2024-03" for "Taxes/{yyyy-mm}".)"),
                              Not(HasSubstr("curly braces"))));
  // The batch still points to this member, so assigning to it is enough.
  folders = {.folders = {"Clients/{Client}"}, .fallback = "Other", .notes = {}, .strict = true};
  // The list is strict, but "{Client}" leaves names open, so the clients' folders that fit the
  // pattern are told, with those below them. "Clients" itself and "Staff" do not fit; the expected
  // text spans the whole list from its first line to the sentence behind it, which leaves no room
  // for them.
  existing = {"Clients", "Clients/O'Neill & Sons", "Clients/O'Neill & Sons/2024", "Staff"};
  EXPECT_THAT(
      prompt(),
      AllOf(HasSubstr("Names in curly braces"),
            HasSubstr("files:\n  \"Clients/O'Neill & Sons\"\n  \"Clients/O'Neill & Sons/2024\"\n  Use"),
            Not(HasSubstr(" is for all")), Not(HasSubstr("YEAR"))));
}

}  // namespace
}  // namespace quorva
