/*
 * Checks how a model's sorting plan becomes a settled one, in which a file ends as a row to be
 * moved or renamed, an item left in place, or an unanswered file. Most tests build a
 * PreviewRunState and a SortToPlan by hand and pass both to settle_plan; those about names and
 * whole answers give raw JSON to settle_answer instead. Small helpers build the input and turn the
 * result into short strings, so that an expectation reads like a list. Files, rows and left items
 * meet by their "/in/" paths, which the helpers and the tests must spell alike.
 */
#include "sort/preview/settled_plan.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "sort/plan/reasons.h"
#include "sort/preview/folder_constraint.h"
#include "tests/sandbox.h"
#include "tests/seeds.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

// A row as a planner leaves it, with the path of its file.
SortingPlan row(const std::string& file, std::string target, std::string reason = "") {
  // The members are filled by position, so a new member of SortingPlan shifts them. The reason is
  // set even when it is empty: tests that expect a fallback reason rely on an empty Sentence
  // counting as none.
  return {file, std::move(target), {}, Sentence(std::move(reason)), {}, "/in/" + file};
}
SortingPlan named(SortingPlan row, std::string name) {
  row.rename = std::move(name);
  return row;
}
// Without a reason the item still holds a Sentence, only one without text.
LeftInPlaceItem left(const std::string& file, Sentence reason = {}) {
  return {file, std::move(reason), "/in/" + file};
}

// "a.txt > Bills", "b.txt > Old as c.txt"
std::vector<std::string> places(const std::vector<SortingPlan>& rows) {
  // The top of the sorted folder is an empty target and prints as nothing. So "a.txt > " is a move
  // to the top, and a new name there comes after two blanks, as in "d.txt >  as Lease.txt".
  std::vector<std::string> places;
  for (const SortingPlan& row : rows)
    places.push_back(row.file + " > " + row.target_folder + (row.rename ? " as " + *row.rename : ""));
  return places;
}

// "a.txt: already filed", "b.txt (Bills): It's a recipe."
std::vector<std::string> reasons(const std::vector<LeftInPlaceItem>& items) {
  std::vector<std::string> reasons;
  for (const LeftInPlaceItem& item : items) {
    // The folder shows only when the item still knows where the plan would have put the file. A
    // missing reason and one without text both print as nothing after the colon.
    const std::string folder = item.target_folder ? " (" + *item.target_folder + ")" : "";
    reasons.push_back(item.file + folder + ": " + (item.reason ? item.reason->text : ""));
  }
  return reasons;
}

SortToPlan sort_of(std::initializer_list<const char*> files) {
  SortToPlan sort;
  for (const char* file : files) sort.files.push_back(input_file(file));
  return sort;
}

// Covers the conflicts within one plan. Of two rows for a.txt the first wins, so it goes to A.
// b.txt has a row and two left items: staying wins over moving, the first reason is kept, and the
// row's folder B goes along with it. gone.txt is in the plan but not among the files, so it
// appears nowhere.
TEST(SettledPlanTest, EachFileHasOnePlace) {
  SortToPlan sort = sort_of({"a.txt", "b.txt", "c.txt", "d.txt", "caf\uFFFD.txt"});
  PreviewRunState plan{
      .rows = {row("a.txt", "A"), row("a.txt", "B"), row("b.txt", "B"), row("gone.txt", "B")},
      .left_in_place = {left("b.txt", Sentence("first")), left("b.txt", Sentence("second")),
                        left("gone.txt")},
      .unclear = {{"/in/d.txt", kUnmatched}}};
  plan.rows.push_back({"a.txt", "C", {}, {}, {}, {}});  // Of no file, as far as anybody knows.
  const SettledPlan settled = settle_plan(plan, sort);
  EXPECT_THAT(places(settled.rows), ElementsAre("a.txt > A"));
  EXPECT_THAT(reasons(settled.left_in_place), ElementsAre("b.txt (B): first"));
  // Settles afresh at each call and reads sort by reference, so the change of scoped below is
  // seen. The codes come in the order of the files: c.txt, which the plan doesn't mention, d.txt,
  // which is listed as unclear, and the file whose name holds a replacement character.
  const auto why = [&] {
    std::vector<std::string> codes;
    for (const LeftInPlaceItem& item : settle_plan(plan, sort).unanswered) codes.push_back(item.reason->code);
    return codes;
  };
  EXPECT_THAT(why(), ElementsAre("sort.no_answer", "sort.unmatched", "sort.name_is_no_text"));
  // In a scoped sort silence is an answer: c.txt counts as not meant. The other two codes stay,
  // because their causes have nothing to do with the scope.
  sort.scoped = true;
  EXPECT_THAT(why(), ElementsAre("sort.not_meant", "sort.unmatched", "sort.name_is_no_text"));
}

// With a list of folders and without one.
TEST(SettledPlanTest, WhatThePlanLeavesStaysAndMayGetANewName) {
  // An empty target means that the file stays where it is, and so does a target equal to its own
  // folder, whatever its case or closing slash ("old/" for Old/f.txt), or to its own name (h.txt).
  // A new name still applies then and takes the file's ending if it has none: "Lease" becomes
  // Lease.txt. A new name equal to the old one, as for g.txt, is no change.
  const PreviewRunState plan{
      .rows = {row("a.txt", "", "You asked to leave it."), row("b.txt", ""), row("Old/c.txt", "Old"),
               named(row("d.txt", "", "It says so."), "Lease"), named(row("Old/e.txt", ""), "Letter.txt"),
               named(row("Old/f.txt", "old/"), "Bill.txt"), named(row("g.txt", ""), "g.txt"),
               named(row("h.txt", "h.txt"), "Recipe.txt"), row("i.txt", "Work")},
      .left_in_place = {left("j.exe", Sentence("An installer."))}};
  SortToPlan sort = sort_of(
      {"a.txt", "b.txt", "Old/c.txt", "d.txt", "Old/e.txt", "Old/f.txt", "g.txt", "h.txt", "i.txt", "j.exe"});
  sort.rename = true;
  for (const bool is_listed : {false, true}) {
    // Home is the fallback of the list, yet no file that stays may be swept into it. The
    // constraint remains set after the loop, so the last check below runs with the list too.
    if (is_listed) sort.folders = FolderConstraint{{"Work", "Home"}, "Home", {}, false, true};
    const SettledPlan settled = settle_plan(plan, sort);
    EXPECT_THAT(places(settled.rows),
                testing::UnorderedElementsAre("d.txt >  as Lease.txt", "Old/e.txt > Old as Letter.txt",
                                              "Old/f.txt > Old as Bill.txt", "h.txt >  as Recipe.txt",
                                              "i.txt > Work"));
    // The order counts here: first what the plan itself left, then the rows that name no place,
    // and last the files that are filed already, though Old/c.txt stands third in the plan.
    EXPECT_THAT(
        reasons(settled.left_in_place),
        ElementsAre("j.exe: An installer.", "a.txt: You asked to leave it.",
                    "b.txt: " + std::string(kNoFolderNamed.fixed.text()),
                    "g.txt: " + std::string(kNoFolderNamed.fixed.text()), "Old/c.txt: already filed"));
  }
  // Without renaming, a row that had only a new name to offer has nothing left to do and
  // disappears. Just the real move to Work remains.
  sort.rename = false;  // Models give new names also when nobody wants them.
  EXPECT_THAT(places(settle_plan(plan, sort).rows), ElementsAre("i.txt > Work"));
}

// The name that the file gets when a model answers so.
std::string name_after(const std::string& own, const std::string& file, const std::string& rename,
                       const std::string& wish) {
  // own is the name on disk, file is how the model spells it in its answer, and rename is the new
  // name it gives. They are apart so that a test can let the model mistype the name that it refers
  // to.
  SortToPlan sort = sort_of({own.c_str()});
  sort.rename = true;
  sort.prompt = wish;
  const json::Value row = json::Value::Object{{"file", file}, {"targetFolder", "Papers"}, {"rename", rename}};
  const json::Value answer = json::Value::Object{{"sortingPlan", json::Value::Array{row}}};
  const SettledPlan settled = settle_answer(json::to_json_string(answer), sort, {});
  // Any other number of rows gives "no row", which equals none of the expected names, so a file
  // that was lost or not matched fails the comparison instead of reading past the end.
  return settled.rows.size() == 1 ? planned_name(settled.rows[0].rename, own) : "no row";
}

// The model repeats the exact name as the new one. Blanks at the ends, a line break, a backslash
// or a name like nul.txt would be reason to tidy a new name, but here nothing is to be renamed, so
// no byte may change.
TEST(SettledPlanTest, ANameThatTheModelKeepsStaysByteForByte) {
  const char* const names[] = {"  two  spaces .txt", "quote's \"and\" $HOME & co.txt",
                               "why? 1:2.txt",       "a\\b.txt",
                               "line\nbreak.txt",    "nul.txt",
                               ".. dots.txt",        "Cafe\u0301.txt",
                               "no ending. ",        "-.txt",
                               "name.txt",           "tab\tand \x7f.txt",
                               "trail .txt ",        "as is.txt",
                               "Letter.TXT"};
  for (const char* own : names) EXPECT_EQ(name_after(own, own, own, ""), own);
}

TEST(SettledPlanTest, ANameThatTheModelOnlyRetypesStaysToo) {
  const std::string clearer = "Everything into Papers, with clearer names";
  // The first block holds names that must stay, the second those that must change. Case is the
  // fine point: "caps report.txt" in both file and rename is mere typing, but SCAN OF LEASE.pdf,
  // cited exactly and then given as "Scan of lease.pdf", is a new name. A changed case in the
  // ending alone, .JPG to .jpg, counts only if the wish asks for it.
  const struct {
    std::string own, file, rename, wish, name;
  } rows[] = {
      {"Bill’s note.txt", "Bill's note.txt", "Bill's note.txt", clearer, "Bill’s note.txt"},
      {"Bill’s note.txt", "Bill’s note.txt", "Bill's note.txt", clearer, "Bill’s note.txt"},
      {"Bill’s note.txt", "Bill's note.txt", "Bill´s note", clearer, "Bill’s note.txt"},
      {"two  blanks.txt", "two blanks.txt", "two blanks.txt", clearer, "two  blanks.txt"},
      {"two  blanks.txt", "two  blanks.txt", "two  blanks", clearer, "two  blanks.txt"},
      {"  lead.txt", "lead.txt", "lead.txt", clearer, "  lead.txt"},
      {"a — b….txt", "a - b....txt", "a - b....txt", clearer, "a — b….txt"},
      {"no\u00A0break.txt", "no break.txt", "no break.txt", clearer, "no\u00A0break.txt"},
      {"合同（1）.txt", "合同(1).txt", "合同(1).txt", clearer, "合同（1）.txt"},
      {"CAPS Report.TXT", "caps report.txt", "caps report.txt", clearer, "CAPS Report.TXT"},
      {"IMG_0001.JPG", "IMG_0001.JPG", "IMG_0001.jpg", clearer, "IMG_0001.JPG"},
      {"Café’s.txt", "Cafe's.txt", "Papers/Cafe's.txt", clearer, "Café’s.txt"},

      {"Bill’s note.txt", "Bill's note.txt", "Bill's note 2024.txt", clearer, "Bill's note 2024.txt"},
      {"SCAN OF LEASE.pdf", "SCAN OF LEASE.pdf", "Scan of lease.pdf", clearer, "Scan of lease.pdf"},
      {"scan.jpg.jpg", "scan.jpg.jpg", "scan.jpg", clearer, "scan.jpg"},
      {"Gebuhren.pdf", "Gebuhren.pdf", "Gebühren.pdf", clearer, "Gebühren.pdf"},
      {"Bill’s note.txt", "Bill’s note.txt", "Bill's note.txt", "Replace typographic quotes",
       "Bill's note.txt"},
      {"Bill’s  note.txt", "Bill’s note.txt", "Bill's note.txt", "Gerade Anführungszeichen, bitte",
       "Bill's note.txt"},
      {"Bill’s note.txt", "Bill’s note.txt", "Bill's note.txt", "’ → '", "Bill's note.txt"},
      {"a – b.txt", "a – b.txt", "a - b.txt", "Use - in place of –", "a - b.txt"},
      {"a – b.txt", "a – b.txt", "a - b.txt", "Bills – into Papers, with clearer names – please",
       "a – b.txt"},
      {"two  blanks.txt", "two  blanks.txt", "two blanks.txt", "去掉多余的空格", "two blanks.txt"},
      {"CAPS Report.TXT", "CAPS Report.TXT", "caps report.txt", "lower case names", "caps report.txt"},
      {"photo.JPG", "photo.JPG", "photo.jpg", "Tout en minuscules", "photo.jpg"},
  };
  // The wish decides about marks and blanks. "Use - in place of –" makes the dash of "a – b.txt" a
  // hyphen, while a wish that merely uses dashes as punctuation leaves it. The message shows the
  // row, as the loop has no trace of its own.
  for (const auto& [own, file, rename, wish, name] : rows)
    EXPECT_EQ(name_after(own, file, rename, wish), name) << file << " as " << rename << ": " << wish;
}

// The random counterpart of the table above: however the model mixes look-alike marks, blanks and
// endings, the file must keep its own name, given a wish that asks for nothing typographic.
TEST(SettledPlanTest, NoRetypingRenames) {
  // Within a group each spelling may stand for any other. An empty string belongs to the last
  // group because a zero-width space is easily lost. A mark added here must count as a mere
  // retyping of its whole group, or the test fails for some seeds.
  const std::vector<std::string> ways[] = {{"’", "'", "‘", "´", "`"},
                                           {"“", "\"", "”", "„"},
                                           {"—", "-", "–", "\u2011"},
                                           {"  ", " ", "\u00A0", "   "},
                                           {"…", "..."},
                                           {"（", "("},
                                           {"）", ")"},
                                           {"\u200B", ""}};
  // The seed alone decides the whole name, so a failure can be repeated from the seed in its
  // message.
  for (const int seed : seeds(500)) {
    std::mt19937 random(seed);
    const auto below = [&](size_t count) { return random() % count; };
    std::string own, file, rename;
    // Two to six parts, each a mark followed by a word. The three names draw their marks
    // independently but share the words, so they differ in nothing but typing.
    for (size_t parts = 2 + below(5); parts > 0; --parts) {
      const auto& marks = ways[below(std::size(ways))];
      own += marks[below(marks.size())];
      file += marks[below(marks.size())];
      rename += marks[below(marks.size())];
      // The 5 must equal the number of words in the list: more would read past its end, fewer
      // would leave words unused.
      const std::string word = std::vector<std::string>{"Ann", "ÄRGER", "rent", "合同", "2024"}[below(5)];
      // Odd seeds put the words into lower case, in file and rename together. Lower case in rename
      // alone would be a wanted new name, as with "Scan of lease.pdf" above, and the test would
      // rightly fail.
      const std::string typed = seed % 2 ? to_lower(word) : word;  // Alike in both.
      own += word;
      file += typed;
      rename += typed;
    }
    // The ending may differ in case from the real one, and the new name may lack it, since neither
    // makes a new name.
    own += below(2) ? ".TXT" : ".txt";
    file += ".txt";
    rename += below(2) ? ".txt" : "";
    EXPECT_EQ(name_after(own, file, rename, "Clearer names"), own)
        << "SEED=" << seed << ": " << file << " as " << rename;
  }
}

// Pictures of one series often get one name from the model. Their own numbers then tell them
// apart: IMG (1).jpg becomes Sea (1).jpg and IMG (4).jpg becomes Sea (4).jpg, with the gap kept
// rather than counted anew.
TEST(SettledPlanTest, FilesThatShallHaveOneNameKeepTheirNumbers) {
  SortToPlan sort = sort_of({"IMG (1).jpg", "IMG (4).jpg", "IMG.jpg", "b (1).jpg", "Old/IMG (2).jpg"});
  sort.rename = true;
  PreviewRunState plan;
  for (const InputFile& file : sort.files)
    plan.rows.push_back(named(row(relative_ref_key(file), "Trip", "why"), "Sea.jpg"));
  // In Old no other file is to be called Sea.jpg, so the last file needs no number and loses its
  // (2). Names clash only within one target folder.
  plan.rows.back().target_folder = "Old";
  const SettledPlan settled = settle_plan(plan, sort);
  EXPECT_THAT(places(settled.rows),
              ElementsAre("IMG (1).jpg > Trip as Sea (1).jpg", "IMG (4).jpg > Trip as Sea (4).jpg",
                          "IMG.jpg > Trip as Sea.jpg", "b (1).jpg > Trip as Sea.jpg",  // The disk finds one.
                          "Old/IMG (2).jpg > Old as Sea.jpg"));
  EXPECT_EQ(settled.rows[0].reason, std::nullopt) << "It is out of our own question.";
}

// A shared name is no error at this stage. Nobody is left behind or numbered here, as these files
// bring no numbers of their own; "Acme" only gets the ending .pdf.
TEST(SettledPlanTest, OneNameIsGivenToHoweverManyFiles) {
  SortToPlan sort = sort_of({"a.pdf", "b.pdf", "c.pdf", "d.pdf"});
  sort.rename = true;
  // The answer is four objects in a row with no array, comma or "sortingPlan" around them, so this
  // also checks that such loose rows are read. The doubled braces are fmt's way to write single
  // ones.
  std::string answer;
  for (const char* file : {"a.pdf", "b.pdf", "c.pdf", "d.pdf"})
    answer += fmt::format(R"({{"file":"{}","targetFolder":"Bills","rename":"Acme"}})", file);
  EXPECT_THAT(places(settle_answer(answer, sort, {}).rows),
              ElementsAre("a.pdf > Bills as Acme.pdf", "b.pdf > Bills as Acme.pdf",
                          "c.pdf > Bills as Acme.pdf", "d.pdf > Bills as Acme.pdf"))
      << "Applying the plan numbers them.";
}

// Tells "to the top" from "nowhere". The targets "." and "/in/", the sorted folder itself, both
// move a file out of Mains. An empty target leaves Mains/c.txt where it is, and d.txt is at the
// top already.
TEST(SettledPlanTest, AFileMayLeaveItsFolderForTheTop) {
  const SortToPlan sort = sort_of({"Mains/a.txt", "Mains/b.txt", "Mains/c.txt", "d.txt"});
  const PreviewRunState plan{.rows = {row("Mains/a.txt", "."), row("Mains/b.txt", "/in/"),
                                      row("Mains/c.txt", ""), row("d.txt", "./")}};
  const SettledPlan settled = settle_plan(plan, sort);
  EXPECT_THAT(places(settled.rows), ElementsAre("Mains/a.txt > ", "Mains/b.txt > "));
  EXPECT_THAT(settled.left_in_place, SizeIs(2));
}

// A wish may name a folder next to the sorted one, and making its double inside would look like
// success. Only a.txt is held back: its folder exists outside and the prompt names it.
TEST(SettledPlanTest, NoFolderIsMadeThatLooksLikeOneOutside) {
  // The files exist only to create their folders. Desktop is sorted, so the others lie outside,
  // except Desktop/Work, which makes Work a folder of the sort itself.
  const Sandbox home;
  home.write("Documents/Van/old.txt", "");
  home.write("Photos/2024/old.txt", "");
  home.write("Desktop/Work/old.txt", "");
  home.write("Work/Taxes/old.txt", "");
  SortToPlan sort = sort_of({"a.txt", "b.txt", "c.txt", "d.txt", "e.txt"});
  sort.folder = home / "Desktop";
  sort.prompt =
      "The lease into Documents/Van, taxes into Work/Taxes, photos by year, the rest into Documents/Old";
  // The rows that stand each lack one condition. Photos/2024 exists outside but isn't in the
  // prompt, Documents is a single folder name, Work exists inside as well, and Documents/Old is in
  // the prompt but exists nowhere yet.
  const PreviewRunState plan{.rows = {row("a.txt", "Documents/Van"), row("b.txt", "Photos/2024"),
                                      row("c.txt", "Documents"), row("d.txt", "Work/Taxes"),
                                      row("e.txt", "Documents/Old")}};
  const SettledPlan settled = settle_plan(plan, sort);
  EXPECT_THAT(places(settled.rows), ElementsAre("b.txt > Photos/2024", "c.txt > Documents",
                                                "d.txt > Work/Taxes", "e.txt > Documents/Old"));
  EXPECT_THAT(
      reasons(settled.left_in_place),
      ElementsAre("a.txt: \"Documents/Van\" lies outside of the sorted folder. A rule can move it there."));
}

// For a change it is enough that the first folder exists outside: Documents/Invoices/2026 isn't
// there, but Documents is, so the file isn't moved into a new Documents inside Downloads.
TEST(SettledPlanTest, AChangeMeansThePersonsFolderUnlessThePlanHasOneOfThatName) {
  const Sandbox home;
  home.write("Documents/old.txt", "");
  home.write("Downloads/a.txt", "");
  SortToPlan sort = sort_of({"a.txt"});
  sort.folder = home / "Downloads";
  sort.prompt = "By type";
  // The change and the row name the same target, so the outcome depends only on which folders
  // exist outside and in the plan.
  const auto goes_to = [&](const std::string& target) {
    sort.change = "put all invoices into " + target;
    return places(settle_plan({.rows = {row("a.txt", target)}}, sort).rows);
  };
  EXPECT_THAT(goes_to("Documents/Invoices/2026"), testing::IsEmpty());
  // A lone folder name is taken as one inside the sorted folder, and so is a path like Bills/2026
  // whose first part doesn't exist outside.
  EXPECT_THAT(goes_to("Documents"), ElementsAre("a.txt > Documents"));
  EXPECT_THAT(goes_to("Bills/2026"), ElementsAre("a.txt > Bills/2026"));
  // Once the plan has a folder under Documents, that name means the plan's own, and the target
  // refused above is accepted.
  sort.existing_folders = {"Documents/Letters"};
  EXPECT_THAT(goes_to("Documents/Invoices/2026"), ElementsAre("a.txt > Documents/Invoices/2026"));
}

// A row may need grounds: the file's content when the prompt sorts by it, a folder root that was
// asked for, a client that the file mentions. Without them the file is left in place with a reason
// that a person can act on.
TEST(SettledPlanTest, ARowWithoutGroundStaysAndSaysWhy) {
  const std::string by_contents = "Sort by the actual contents";
  const std::string with_roots = "Top-level folders:\n- Clients\n- Suppliers";
  const std::string unread = "content was not available";
  // Rows come in pairs that differ in one fact, so that a rule that is too wide fails as well. "my
  // surface" contains "face" but isn't about faces. A blank summary is no content. A picture that
  // couldn't be read may just have no words in it and stands, while a PDF in the same state is
  // refused.
  const struct {
    const char* what;
    SortingPlan row;
    std::string prompt;
    json::Value::Object facts;
    std::string reason;        // A part of it; none when the row stands.
    // False where the folder itself is at fault: a root that wasn't asked for, a path that leads
    // up, or a placeholder not filled in. Such a target must not be handed on. Otherwise the item
    // keeps it, since only the evidence was missing.
    bool keeps_folder = true;  // For whoever takes the file in.
  } rows[] = {
      {"faces", row("a.JPG", "Ana", "the same person"), "", {}, "can't see who"},
      {"bytes", row("caf\uFFFD.txt", "Work"), "", {}, "not valid text"},
      {"who", row("a.jpg", "Ana", "who's in each photo"), "", {}, "can't see who"},
      {"looks", row("a.jpg", "Ana", "Look-alike"), "", {}, "can't see who"},
      {"surface", row("a.jpg", "Tablet", "my surface"), "", {}, ""},
      {"holiday", row("a.jpg", "Italy", "holiday in 2023"), "", {}, ""},
      {"faces in a text", row("a.txt", "Ana", "the same person"), "", {}, ""},

      {"no content", row("a.pdf", "Work"), by_contents, {}, unread},
      {"content", row("a.pdf", "Work"), by_contents, {{"hasContent", true}}, ""},
      {"summary", row("a.pdf", "Work"), by_contents, {{"summary", "A lease"}}, ""},
      {"blank summary", row("a.pdf", "Work"), by_contents, {{"summary", " "}}, unread},
      {"name will do", row("a.pdf", "Work"), by_contents, {{"allowFilenameOnly", true}}, ""},
      {"not this one", row("a.pdf", "Work"), by_contents, {{"contentRequired", false}}, ""},
      {"only this one", row("a.pdf", "Work"), "", {{"contentRequired", true}}, unread},
      {"no text in it", row("a.mov", "Work"), by_contents, {}, ""},
      {"online", row("a.pdf", "Work"), by_contents, {{"readinessReason", "cloud_only"}}, "stored online"},
      {"may not be read",
       row("a.pdf", "Work"),
       by_contents,
       {{"readinessReason", "analysis_disabled"}},
       "Turn on Analyze contents"},
      {"perhaps a scan", row("a.jpg", "Photos"), by_contents, {{"readinessReason", "not_read"}}, unread},
      {"no words in it", row("a.jpg", "Photos"), by_contents, {{"readinessReason", "read_failed"}}, ""},
      {"a PDF without words",
       row("a.pdf", "Work"),
       by_contents,
       {{"readinessReason", "read_failed"}},
       unread},

      {"locked, as the model knows",
       row("a.pdf", "Locked"),
       by_contents,
       {{"readinessReason", "read_failed"}, {"noText", "locked with a password"}},
       ""},
      {"only unread", row("a.pdf", "Work"), by_contents, {{"noText", "not read yet"}}, unread},

      {"other root", row("a.pdf", "Invoices"), with_roots, {}, "folder roots you requested", false},
      {"leads up", row("a.pdf", "../Work"), "", {}, "names no folder", false},
      {"not filled in", row("a.pdf", "Clients/{Client}"), "", {}, "folder roots you requested", false},

      {"other customer",
       row("a.pdf", "Clients/Kestrel"),
       with_roots,
       {{"summary", "\nProposal for Halden"}},
       "does not establish Kestrel as"},
      {"customer", row("a.pdf", "Clients/Kestrel"), with_roots, {{"summary", "\nLetter to Kestrel"}}, ""},
  };
  for (const auto& [what, planned, prompt, facts, reason, keeps_folder] : rows) {
    SCOPED_TRACE(what);
    SortToPlan sort;
    sort.files.push_back(input_file(planned.file, facts));
    sort.prompt = prompt;
    const SettledPlan settled = settle_plan({.rows = {planned}}, sort);
    if (reason.empty()) {
      // Compares whole rows, so a row that stands must come through unchanged, its reason and path
      // included.
      EXPECT_THAT(settled.rows, ElementsAre(planned));
      continue;
    }
    EXPECT_THAT(settled.rows, SizeIs(0));
    // An assertion and not an expectation, because the lines below take the first item. If it
    // fails, the remaining rows of the table aren't checked.
    ASSERT_THAT(settled.left_in_place, SizeIs(1));
    EXPECT_THAT(settled.left_in_place[0].reason->text, HasSubstr(reason));
    EXPECT_EQ(settled.left_in_place[0].target_folder,
              keeps_folder ? std::optional(planned.target_folder) : std::nullopt);
  }
}

// None of the three files brings a summary or content. For a.pdf the indexed context fills the gap
// and also bears out the client folder. The same context speaks against Halden for b.pdf, and
// c.pdf has no context, so both stay.
TEST(SettledPlanTest, WhatTheIndexKnowsCountsAsContent) {
  SortToPlan sort = sort_of({"a.pdf", "b.pdf", "c.pdf"});
  const FilePromptContext kestrel{{{"Kestrel Mining", "organization"}}, std::nullopt};
  sort.contexts = {{"/in/a.pdf", kestrel}, {"/in/b.pdf", kestrel}};
  sort.prompt = "Sort by the actual contents";
  const PreviewRunState plan{.rows = {row("a.pdf", "Clients/Kestrel Mining"), row("b.pdf", "Clients/Halden"),
                                      row("c.pdf", "Letters")}};
  const SettledPlan settled = settle_plan(plan, sort);
  EXPECT_THAT(places(settled.rows), ElementsAre("a.pdf > Clients/Kestrel Mining"));
  EXPECT_THAT(settled.left_in_place, SizeIs(2));
}

// Without a list only the very same folder counts as filed, apart from case, kind of slash and
// closing slash. With a list, a file somewhere below a listed folder lies well enough when the
// plan names that folder, the fallback or an unlisted one. A deeper target such as Finance/2024 is
// still a move.
TEST(SettledPlanTest, AFileThatLiesWellIsNotMoved) {
  const FolderConstraint list{{"Finance", "Other"}, "Other", {}, false, true};
  FolderConstraint strict = list;
  // The strict list takes away the leave for subfolders: Finance/2024/a.txt then does move up to
  // Finance.
  strict.strict = true;
  const struct {
    const char* file;
    const char* target;
    std::optional<FolderConstraint> folders;
    bool is_filed;
  } rows[] = {
      {"Finance/Taxes/a.txt", "finance\\taxes/", {}, true},
      {"Finance/2024/a.txt", "Finance", {}, false},
      {"Finance/2024/a.txt", "Finance", list, true},
      {"Finance/2024/a.txt", "Finance", strict, false},
      {"Finance/a.txt", "Finance/2024", list, false},
      {"Finance/a.txt", "Other", list, true},
      {"Finance/a.txt", "Elsewhere", list, true},
      {"Downloads/a.txt", "Other", list, false},
      {"a.txt", "Finance", list, false},
  };
  for (const auto& [file, target, folders, is_filed] : rows) {
    SCOPED_TRACE(std::string(file) + " " + target);
    SortToPlan sort = sort_of({file, "Somewhere/b.txt"});
    sort.folders = folders;
    const SettledPlan settled = settle_plan({.rows = {row(file, target)}}, sort);
    EXPECT_EQ(settled.already_filed, is_filed ? 1u : 0u);
    EXPECT_THAT(settled.rows, SizeIs(is_filed ? 0 : 1));
    if (is_filed) EXPECT_EQ(settled.left_in_place.at(0).reason, Sentence(kAlreadyFiled));

    // The same move with a new name must give a row in each case, as there is now something to do
    // even for a filed file.
    sort.rename = true;
    const SettledPlan renamed = settle_plan({.rows = {named(row(file, target), "b.txt")}}, sort);
    ASSERT_THAT(renamed.rows, SizeIs(1));
    // A filed file is renamed where it lies. For Finance/2024/a.txt the row's folder becomes
    // Finance/2024, not the Finance of the plan, and "finance\taxes/" takes the spelling of the
    // real folder.
    if (is_filed) EXPECT_EQ(renamed.rows[0].target_folder + "/a.txt", file);
  }
}

// Also where only the folders that are there may be used.
TEST(SettledPlanTest, AFolderThatIsThereNeedsNoDate) {
  SortToPlan sort = sort_of({"a.txt", "b.txt", "c.txt", "Yy/d.txt"});
  // These names look like date or client placeholders that a model forgot to fill in. As they
  // exist, they are taken literally, whereas Clients/{Client} was refused above. Yy/d.txt gives no
  // row because it is in its folder already.
  sort.existing_folders = {"MONTH", "Yy", "YYYY/{Client}"};
  const PreviewRunState plan{.rows = {row("a.txt", "Yy"), row("b.txt", "YYYY/{Client}"),
                                      row("c.txt", "MONTH"), row("Yy/d.txt", "Yy")}};
  for (const bool is_listed : {false, true}) {
    if (is_listed) sort.folders = constraint_of_request({.only_existing = true}, sort.existing_folders);
    EXPECT_THAT(places(settle_plan(plan, sort).rows),
                ElementsAre("a.txt > Yy", "b.txt > YYYY/{Client}", "c.txt > MONTH"));
  }
  // The constraint from the second round still holds, so folders that don't exist are refused,
  // however sensible their names are.
  EXPECT_THAT(settle_plan({.rows = {row("a.txt", "2024"), row("b.txt", "2024/Ann")}}, sort).rows, SizeIs(0));
}

// Usual names, also those that might mean something else.
const char* const kUsualFolders[] = {"Bills",
                                     "Keep",
                                     "Unknown",
                                     "Needs Review",
                                     "To decide",
                                     "Unsorted",
                                     "Leave",
                                     "Check",
                                     "Rest",
                                     "Delete",
                                     "Later",
                                     "None of these",
                                     "Misc",
                                     "work",
                                     "house papers",
                                     "old stuff",
                                     "trouble with the landlord",
                                     "Data",
                                     "Files",
                                     "Results",
                                     "Plan",
                                     "Reason",
                                     "Target",
                                     "Notes",
                                     "Letters",
                                     "2024",
                                     "2025-05-17 Wedding",
                                     "05 May",
                                     "Q1",
                                     "A",
                                     "C++",
                                     "Photos (old)",
                                     "Taxes (2019)",
                                     "Letters (3)",
                                     "Home & Garden",
                                     "Tips, Tricks",
                                     "1. Contracts",
                                     "📁 Trips",
                                     "🎵",
                                     "Ann's",
                                     "Home/Bills",
                                     "Work/2024/March",
                                     "Clients/Acme Pty Ltd",
                                     "Zu prüfen",
                                     "Offen",
                                     "Später",
                                     "Sonstiges",
                                     "Bleibt hier",
                                     "Verträge",
                                     "Rechnungen 2023",
                                     "Unbekannt",
                                     "À trier",
                                     "À garder",
                                     "Archiver ou non",
                                     "Factures",
                                     "Divers",
                                     "Ne pas toucher",
                                     "Reçus d'impôts",
                                     "Pendiente",
                                     "Revisar",
                                     "Nóminas",
                                     "Otros",
                                     "Sin fecha",
                                     "Da controllare",
                                     "Bollette",
                                     "Da tenere",
                                     "Varie",
                                     "A verificar",
                                     "Contas",
                                     "Do sprawdzenia",
                                     "Umowy",
                                     "Bewaren",
                                     "Overig",
                                     "待处理",
                                     "待定",
                                     "发票",
                                     "其他",
                                     "保留",
                                     "待處理",
                                     "合約",
                                     "보류",
                                     "확인 필요",
                                     "영수증",
                                     "そのまま",
                                     "請求書",
                                     "Счета",
                                     "Разное",
                                     "."};

// An answer in the asked form must be taken at its word, whatever the folder is called: names such
// as "Keep" or "Needs Review" are folders here, not a sign that the model was undecided.
TEST(SettledPlanTest, AnAnswerAsAskedIsDoneAsItSays) {
  SortToPlan sort = sort_of({"Old/a.txt", "Old/b.txt", "Old/c.txt"});
  for (const std::string folder : kUsualFolders) {
    // Three ways to announce new folders: none, only Pictures, or both. A folder missing from that
    // list is still used. The elements are all std::string because a braced list in a loop needs a
    // single type.
    for (const std::string& listed :
         {std::string(), std::string("\"Pictures\""), "\"Pictures\",\"" + folder + '"'}) {
      const std::string answer = fmt::format(
          R"({{"newFolders":[{}],"sortingPlan":[{{"file":"Old/a.txt","targetFolder":"{}","reason":"It fits."}},
              {{"file":"Old/b.txt","targetFolder":"Pictures","reason":"It fits."}}],
              "leftInPlace":[{{"file":"Old/c.txt","reason":"as wished"}}]}})",
          listed, folder);
      // Called only if the answer is judged unclear and the model is to be asked again, which
      // fails the test. ADD_FAILURE fits here since the lambda returns a value, which gtest's FAIL
      // doesn't allow.
      const SettledPlan settled = settle_answer(answer, sort, [&](const LLMRequest&) {
        ADD_FAILURE() << "asked again: " << answer;
        return "";
      });
      EXPECT_THAT(places(settled.rows),
                  ElementsAre("Old/a.txt > " + (folder == "." ? "" : folder), "Old/b.txt > Pictures"))
          << answer;
      EXPECT_THAT(reasons(settled.left_in_place), ElementsAre("Old/c.txt: as wished"));
    }
  }
}

TEST(SettledPlanTest, AReasonOutOfOurOwnExampleLeavesNothing) {
  const PreviewRunState plan{
      .rows = {row("a.txt", "Bills"), row("b.txt", "Bills")},
      .left_in_place = {left("a.txt", Sentence("why it stays")), left("b.txt", Sentence("as wished")),
                        left("c.txt", Sentence("why it stays"))}};
  const SettledPlan settled = settle_plan(plan, sort_of({"a.txt", "b.txt", "c.txt"}));
  EXPECT_THAT(places(settled.rows), ElementsAre("a.txt > Bills"));
  EXPECT_THAT(reasons(settled.left_in_place), ElementsAre("b.txt (Bills): as wished", "c.txt: "));
}

// Here a target equal to the file's own name is a folder, unlike h.txt further up, where the same
// pattern meant that the file stays. cake.txt goes into the same folder.
TEST(SettledPlanTest, AFileMayGoIntoTheFolderThatIsCalledLikeIt) {
  const PreviewRunState plan{.rows = {row("Recipes", "Recipes"), row("cake.txt", "Recipes")}};
  EXPECT_THAT(places(settle_plan(plan, sort_of({"Recipes", "cake.txt"})).rows),
              ElementsAre("Recipes > Recipes", "cake.txt > Recipes"));
}

}  // namespace
}  // namespace quorva
