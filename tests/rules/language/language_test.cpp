/*
 * Checks the rule language from the written text to its effect: whether conditions take a file,
 * where actions would put it, and how a rule is respelled or refused when it is saved. The files
 * are mere metadata from file_named. matches sends a group through ReadyConditions at a fixed
 * time, and outcome sends one action through plan_rule_actions and path_after_action. The saving
 * tests use canonicalize_rule for spelling, rule_problems for what is wrong and rule_warnings,
 * which throws if there are problems. Most tests are tables of cases with one loop that checks
 * them, so a new case is usually a new row.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "files/paths/file_names.h"
#include "json/sentence.h"
#include "os/folders.h"
#include "rules/language/actions.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/conditions.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"
#include "rules/language/scope.h"
#include "tests/rules/written.h"

namespace quorva::rules {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::ThrowsMessage;

// A file of 1024 bytes in /data/In/sub, changed on 9 June 2024 at 23:30; the cases below count on
// these numbers. The extension has its dot, or is empty if the name has none. Other metadata is
// missing until a test sets it.
FileMetadata file_named(const std::string& name) {
  FileMetadata file;
  file.name = name;
  file.path = "/data/In/sub/" + name;
  if (const auto extension = name_extension(name); !extension.empty())
    file.extension.append(".").append(extension);
  file.size = 1024;
  file.modified_at = "2024-06-09 23:30:00";
  return file;
}

// --- Conditions ---

bool matches(const ConditionGroup& group, const FileMetadata& file) {
  // With the time fixed, ages do not depend on the day of the test run: a file from file_named is
  // 174 days and 12.5 hours old. value throws if the match is left open.
  PatternBudget budget;
  return ReadyConditions(group, *parse_rule_date("2024-12-01 12:00:00"), budget).group_matches(file).value();
}

struct ConditionCase {
  const char* field;
  const char* comparator;
  const char* value;  // As JSON.
  bool holds;
  bool case_sensitive = false;
};

// Each case runs as written and negated, and the answers must be opposite. This holds for a
// missing value too: not_equals is false there and its negation true.
void expect_cases(const FileMetadata& file, std::initializer_list<ConditionCase> cases) {
  for (const auto& [field, comparator, value, holds, case_sensitive] : cases) {
    SCOPED_TRACE(testing::Message() << field << " " << comparator << " " << value);
    Condition condition{field, comparator, json::parse(value), case_sensitive};
    EXPECT_EQ(matches({.conditions = {condition}}, file), holds);
    condition.negate = true;
    EXPECT_EQ(matches({.conditions = {condition}}, file), !holds);
  }
}

// The name has an e with a separate accent and the values have the single letter é, so both need
// one form before they are compared. In a wildcard, ? and * are special, but brackets are plain
// signs. An extension has to fit whole: df does not find PDF.
TEST(Conditions, CompareTextsAndSizes) {
  // The commas and dots are read as people write them: 1,025 is 1025 bytes and 1.024,5 is 1024.5,
  // while 0,5 KB is 512 and 1,5 KB is 1536. The bounds of between may stand in either order, so 2
  // KB and 5 take 1024.
  expect_cases(file_named("Cafe\u0301 (1).PDF"), {
                                                     {"name", "contains", R"("CAF\u00c9")", true},
                                                     {"name", "starts_with", R"("Caf\u00e9")", true, true},
                                                     {"name", "starts_with", R"("caf\u00e9")", false, true},
                                                     {"name", "regex", R"("^caf\u00e9 \\(\\d")", true},
                                                     {"name", "regex", R"("^caf")", false, true},
                                                     {"name", "equals", R"("caf? (*).pdf")", true},
                                                     {"name", "not_equals", R"("caf*")", false},
                                                     {"name", "glob", R"("[a-z]*")", false},
                                                     {"stem", "ends_with", R"("pdf")", false},
                                                     {"ext", "is", R"("*.pdf")", true},
                                                     {"ext", "in", R"("doc, .pdf")", true},
                                                     {"ext", "not_in", R"(["doc", "pdf"])", false},
                                                     {"ext", "is", R"("df")", false},
                                                     {"size", "equals", R"("1kb")", true},
                                                     {"size", "gt", R"("1 KB")", false},
                                                     {"size", "gte", "1024", true},
                                                     {"size", "not_in", R"(["1 KB", 5])", false},
                                                     {"size", "lt", R"("1,025")", true},
                                                     {"size", "gt", R"("0,5 KB")", true},
                                                     {"size", "gt", R"("1,5 KB")", false},
                                                     {"size", "lt", R"("1.024,5")", true},
                                                     {"size", "lt", R"("1,024.5 b")", true},
                                                     {"size", "between", R"(["0,5 KB", "1,500"])", true},
                                                     {"ext", "is", R"("*")", true},
                                                     {"name", "contains", R"(" ")", true},
                                                     {"name", "starts_with", R"(" ")", false},
                                                     {"size", "between", R"(["2 KB", 5])", true},
                                                     {"size", "between", R"({"min": 5, "max": 1023})", false},
                                                 });
  FileMetadata bill = file_named("Private bill.pdf");
  // The comma belongs to a folder name here, which shows where a value is split and where it is
  // left whole.
  bill.path = (home_folder() / "Documents/Clients, old/Morel/Private bill.pdf").native();
  // One folder or several in a row can be named; Documents/Morel fails because a folder lies
  // between. A plain text is also tried in parts, so is_not "Private, Morel" is false, but an
  // entry of a list stays one name. The name of the home folder and that of the file are not among
  // the folders asked.
  expect_cases(
      bill, {{"folder", "is", R"("morel")", true},
             {"folder", "is_not", R"("Clients, old/")", false},
             {"folder", "is_not", R"(["Private", "Morel 2"])", true},
             {"folder", "in", R"(["Private", "Clients, old/Morel"])", true},
             {"folder", "is_not", R"("Private, Morel")", false},
             {"folder", "in", R"(["Private, Morel"])", false},
             {"folder", "is", R"("Documents/Morel")", false},
             {"folder", "is", R"("~/Documents")", true},
             {"folder", "is", json::to_json_string((home_folder() / "Documents/").native()).c_str(), true},
             {"folder", "contains", R"("client")", true},
             {"folder", "not_contains", R"("bill")", true},
             {"folder", "contains", json::to_json_string(home_folder().filename().native()).c_str(), false},
             {"folder", "starts_with", R"("Mor")", true},
             {"folder", "regex", R"("^[mc]o")", true}});
  expect_cases(file_named("x"), {{"folder", "is", R"("in")", true}, {"folder", "is", R"("/data/In")", true}});
  // The star also takes a file without an extension, so is_not with a star takes none.
  expect_cases(file_named("notes"), {{"ext", "is", R"("*")", true}, {"ext", "is_not", R"("*")", false}});
  // The curly apostrophe of the name and the straight one of the value count as the same sign, in
  // a pattern too. The case after this has them the other way round.
  expect_cases(file_named("Capture d’écran.png"), {{"name", "contains", R"("capture d'écran")", true},
                                                   {"name", "regex", R"("d['’]é")", true},
                                                   {"name", "equals", R"("*d'*")", true},
                                                   {"stem", "in", R"(["Capture d'écran"])", true}});
  expect_cases(file_named("l'été.txt"), {{"name", "starts_with", R"("L’été")", true}});
  // The star has to run across a line break, or this file would not count as a .txt.
  expect_cases(file_named("two\nlines.txt"), {{"name", "equals", R"("*.txt")", true}});
}

// A date is read if it has one meaning: 31/05/2024 cannot begin with a month, and 06/06/2024 is
// the same day either way. With dots the day comes first, so 9.6.2024 is in June. Names of months
// may be in several languages.
TEST(Conditions, MeanWhatPeopleAndModelsWrite) {
  // Two dots in the name: its extension can be asked for as gz or as tar.gz, and the stem keeps
  // .tar.
  FileMetadata archive = file_named("Invoice 7.tar.gz");
  archive.mime_type = "application/gzip";
  archive.image_width = 1920;
  // Several values are alternatives, so one hit is enough and makes not_contains false. An empty
  // entry drops out, or starts_with would take every name. Extensions are parted by commas,
  // semicolons, blanks, slashes and words such as "or". The wildcard "x, *" stays one text; split,
  // its star would take this file.
  expect_cases(archive, {
                            {"name", "contains", R"(["receipt", "invoice"])", true},
                            {"name", "contains", R"(["receipt", "bill"])", false},
                            {"name", "not_contains", R"(["receipt", "invoice"])", false},
                            {"name", "starts_with", R"(["", "x"])", false},
                            {"name", "regex", R"(["^x", "\\d"])", true},
                            {"stem", "in", R"(["a, b", "Invoice 7.tar"])", true},
                            {"ext", "is_not", R"([".jpg", ".GZ"])", false},
                            {"ext", "is", R"(".jpg, .gz")", true},
                            {"ext", "is", R"("tar.gz")", true},
                            {"ext", "in", R"(["pdf", ".tar.gz"])", true},
                            {"ext", "is", R"("zip.gz")", false},
                            {"ext", "not_in", R"("pdf; gz")", false},
                            {"ext", "not_in", R"("pdf gz")", false},
                            {"ext", "is_not", R"("*.gz or *.pdf")", false},
                            {"ext", "in", R"(["zip", "pdf/.gz"])", true},
                            {"ext", "in", R"("pdf、gz")", true},
                            {"ext", "in", R"("pdf oder zip")", false},
                            {"ext", "in", R"("{zip,gz}")", true},
                            {"ext", "not_in", R"("'zip', 'gz'")", false},
                            {"name", "contains", R"("[7]")", false},
                            {"name", "matches_wildcard", R"("*.pdf, *.gz")", true},
                            {"name", "matches_wildcard", R"("x, *")", false},
                            {"name", "matches_wildcard", R"("*{7}*")", false},
                            {"ext", "exists", "null", true},
                            {"mime", "is", R"("application")", true},
                            {"mime", "is", R"("gz")", true},
                            {"mime", "is", R"("video, image")", false},
                            {"mime", "not_in", R"("image/png; application/gzip")", false},
                            {"width", "equals", R"("1920.0")", true},
                            {"width", "between", R"("1000, 2000")", true},
                            {"size", "gt", R"(["1 MB", "1 KB", 5])", true},
                            {"size", "in", R"("1,024, 5 MB")", true},
                            {"modified", "equals", R"("2023, 2024/06")", true},
                            {"modified.date", "equals", R"("2024-06")", true},
                            {"modified.date", "gt", R"("2024-06-10")", false},
                            {"modified.year", "equals", R"("2023, 2024")", true},
                            {"modified.month", "equals", R"("June")", true},
                            {"modified.month", "equals", R"(["Januar", "mars"])", false},
                            {"modified", "gt", R"("June 9, 2024")", true},
                            {"modified", "equals", R"("May 2023, Juni 2024")", true},
                            {"modified", "lt", R"("9. Juni 2024")", false},
                            {"modified", "between", R"(["May 2024", "June 2024"])", true},
                            {"modified", "between", R"("31.5.2024, 30.6.2024")", true},
                            {"modified", "gt", R"("31/05/2024")", true},
                            {"modified", "gt", R"("31-05-2024")", true},
                            {"modified", "gt", R"("06/06/2024")", true},
                            {"modified", "equals", R"("9.6.2024")", true},
                            {"modified", "equals", R"("1.2.2024, 9.6.2024")", true},
                        });
  // The whole text is tried as a name, comma included. For contains it is not split at all, so
  // Ann.pdf in the next case does not pass.
  expect_cases(file_named("Smith, Ann.pdf"), {{"name", "not_in", R"("Smith, Ann.pdf")", false},
                                              {"name", "contains", R"("Smith, Ann")", true}});
  expect_cases(file_named("Ann.pdf"), {{"name", "contains", R"("Smith, Ann")", false}});
  expect_cases(file_named("notes"),
               {{"ext", "not_exists", "null", true}, {"ext", "is_not", R"("pdf")", true}});
}

// 1,2 MB must not fall apart into 1 and 2 MB. The file of one byte would then equal the 1 or lie
// within the bounds, so it gives a wrong split away.
TEST(Conditions, TakeACommaBetweenTwoDigitsAsPartOfANumber) {
  FileMetadata tiny = file_named("a"), scan = file_named("b");
  tiny.size = 1;
  scan.size = 2'600'000;
  // Four spellings of the same pair, 1.2 to 3.4 MB. Even without a blank, the comma after MB
  // separates and the one between digits does not.
  for (const char* bounds : {R"(["1,2 MB", "3,4 MB"])", R"({"min": "1,2 MB", "max": "3,4 MB"})",
                             R"("1,2 MB, 3,4 MB")", R"("1,2 MB,3,4 MB")"}) {
    expect_cases(scan, {{"size", "between", bounds, true}});
    expect_cases(tiny, {{"size", "between", bounds, false}});
  }
  // In "3 MB,1" the comma follows a letter and separates, so 1 is a size of its own and takes the
  // file of one byte.
  expect_cases(tiny, {{"size", "in", R"(["1,2 MB", "3 MB"])", false},
                      {"size", "in", R"("1,2 MB, 3 MB")", false},
                      {"size", "equals", R"("1,2 MB")", false},
                      {"size", "in", R"("3 MB,1")", true}});
}

TEST(Conditions, AreAllFalseForAMissingValue) {
  // These fields are not set. If not_equals were true for them, a rule would take files it knows
  // nothing about; not_exists is the way to ask for the gap.
  expect_cases(file_named("a.jpg"), {
                                        {"camera_make", "not_equals", R"("x")", false},
                                        {"camera_make", "not_contains", R"("x")", false},
                                        {"date_taken", "not_in", R"("2024")", false},
                                        {"date_taken", "older_than", "1", false},
                                        {"exif_year", "not_exists", "null", true},
                                        {"color", "exists", "null", false},
                                    });
  // For mime the negative comparators hold even though mime_type is not set, while exists stays
  // false.
  expect_cases(file_named("a.dwg"), {{"mime", "not_contains", R"("image/")", true},  // It has a type.
                                     {"mime", "is_not", R"("pdf")", true},
                                     {"mime", "starts_with", R"("image")", false},
                                     {"mime", "exists", "null", false}});
}

// Ages are counted to noon on 1 December. 174 days are over, but 25 weeks, which are 175 days, are
// not; five months are over and six are not. An m means months.
TEST(Conditions, TakeDatesAsWholePeriods) {
  // A date stands for its whole day, month or year. gt and lt are measured from its beginning and
  // lte from its end, so 23:30 on 9 June is gt and lte 2024-06-09 but not lt. A between includes
  // its last day.
  expect_cases(file_named("a"),
               {
                   {"modified", "gt", R"("2024-06-09")", true},
                   {"modified", "gt", R"("2024-06-10")", false},
                   {"modified", "lt", R"("2024-06-09")", false},
                   {"modified", "lte", R"("2024-06-09")", true},
                   {"modified", "lte", R"("2024/06")", true},
                   {"modified", "lte", R"("2024-05")", false},
                   {"modified", "lte", "2024", true},
                   {"modified", "lt", "2024", false},
                   {"modified", "equals", R"("2024/06")", true},
                   {"modified.month", "equals", R"("06")", true},
                   {"modified.month", "equals", "6", true},
                   {"modified.month", "in", R"("5, 6")", true},
                   {"modified.day", "not_equals", R"("9")", false},
                   {"modified", "between", R"(["2024-06-09", "2024-05-01"])", true},
                   {"modified", "between", R"({"min": "2024-02", "max": "2024-06"})", true},
                   {"modified", "between", R"([2022, 2023])", false},
                   {"modified", "between", R"(["2024-06-09 23:30:00", "2024-06-09 23:30:00"])", true},
                   {"modified", "older_than", R"("5m")", true},
                   {"modified", "older_than", R"("6m")", false},
                   {"modified", "older_than", "174", true},
                   {"modified", "newer_than", R"("25 weeks")", true},
                   {"modified", "newer_than", R"("25 semanas")", true},
                   {"modified", "older_than", R"("174 Tage")", true},
                   {"modified", "older_than", R"("5 个月")", true},
                   {"modified", "older_than", R"("2 años")", false},
               });
}

// NONE makes a match of a false condition. If an unreadable value counted as false, the rule would
// take every file, so saving and running both have to refuse it for the same reason.
TEST(Conditions, ThatCannotBeReadAreRefusedWhenSavedAndWhenRun) {
  // 01/04/2024 could be in January or in April and is refused rather than guessed, as is a year of
  // two digits. The long row of nines does not fit a signed 64-bit number. Four pieces in a list
  // are not joined into a pair, and "1,2 MB" is one size, not two bounds.
  const std::pair<Condition, std::string> kCases[] = {
      {{"size", "lt", "big"}, "'big' is not a size"},
      {{"size", "not_equals", "5 kilobytes"}, "'5 kilobytes' is not a size"},
      {{"size", "not_in", "1 KB, some"}, "'some' is not a size"},
      {{"size", "between", json::Value::Array{5, "many"}}, "is not a pair of sizes"},
      {{"size", "between", json::Value::Array{"1", "2 MB", "3", "4 MB"}},
       "'1, 2 MB, 3, 4 MB' is not a pair of sizes"},
      {{"size", "between", "1,2 MB"}, "'1,2 MB' is not a pair of sizes"},
      {{"gps_latitude", "between", json::Value::Array{"48,1", "48,3"}}, "is not a pair of numbers"},
      {{"width", "gt", "1 KB"}, "'1 KB' is not a number"},
      {{"modified", "gt", "2024-02-30"}, "'2024-02-30' is not a date"},
      {{"modified", "lte", "yesterday"}, "'yesterday' is not a date"},
      {{"modified", "not_equals", "2024-6"}, "'2024-6' is not a date"},
      {{"modified", "not_in", "2024, 2024-0"}, "'2024-0' is not a date"},
      {{"modified", "older_than", "6 minutes"}, "'6 minutes' is not an age"},
      {{"modified", "newer_than", "99999999999999999999 years"}, "is not an age"},
      {{"modified", "between", json::Value::Array{2023, "later"}}, "'later' is not a date"},
      {{"modified", "between", json::Value::Array{2023}}, "is not a pair of dates"},
      {{"modified", "between", "2022, 2023, 2024"}, "'2022, 2023, 2024' is not a pair of dates"},
      {{"modified", "wildcard", "2023*"}, "'wildcard' is not supported on file.modified"},
      {{"size", "older_than", 30}, "'older_than' is not supported on file.size"},
      {{"name", "regex", "(a"}, "The pattern '(a' is not valid"},
      {{"modified", "gt", "06/01/24"}, "'06/01/24' is not a date"},
      {{"modified", "lt", "01/04/2024"}, "'01/04/2024' is not a date"},
      {{"modified", "lt", "01-04-2024"}, "'01-04-2024' is not a date"},
      {{"modified", "in", "2023, 1/4/2024"}, "'1/4/2024' is not a date"},
      {{"modified", "contains", "June"}, "'June' is not a date"},
      {{"modified.month", "equals", "13"}, "'13' is not a month from 1 to 12"},
      {{"modified.year", "gt", "24"}, "'24' is not a year"},
      {{"modified.day", "in", "1, 32"}, "'32' is not a day"},
      {{"mime", "equals", "picture"}, "'picture' is not a type"},
      {{"orientation", "equals", "up"}, "'up' is not one of vertical"},
      {{"name", "equals", "sub/a.pdf"}, "names have no /"},
      {{"width", "contains", "wide"}, "'wide' is not a number"},
  };
  for (const auto& each : kCases) {
    const ConditionGroup group{"NONE", {each.first}};
    EXPECT_THAT(rule_problems(group, {}),
                ElementsAre(testing::Field(&RuleProblem::sentence,
                                           testing::Field(&Sentence::text, HasSubstr(each.second)))));
    EXPECT_THAT([&] { matches(group, file_named("a")); },
                ThrowsMessage<Error>(AllOf(HasSubstr(each.second), EndsWith(". Nothing was changed."))));
  }
  // A min without a max is no pair, so the condition is refused when it is run.
  EXPECT_THROW(matches({"NONE", {{"size", "between", json::parse(R"({"min": 5})")}}}, file_named("a")),
               Error);
}

// Lists and objects that hold no usable text count as no value. not_contains is among the
// comparators because it would otherwise be true for every file.
TEST(Conditions, WithoutAValueTakeNoFile) {
  for (const char* value : {"[]", "{}", "null", R"("")", R"(["", null])", R"([{"value": "a"}])"}) {
    for (const char* comparator : {"contains", "not_contains", "equals", "in", "regex"}) {
      const ConditionGroup group{"ALL", {{"name", comparator, json::parse(value)}}};
      const auto problems = rule_problems(group, {});
      // The test has to stop here if the count is wrong, since the next line reads the first
      // problem.
      ASSERT_EQ(problems.size(), 1u) << comparator << " " << value;
      EXPECT_EQ(problems[0].sentence.text, "Condition 1 (name) has no value.");
      EXPECT_THAT([&] { matches(group, file_named("a")); },
                  ThrowsMessage<Error>("The condition on file.name has no value. Nothing was changed."));
    }
  }
}

TEST(Conditions, ThatTakeEveryFileAreToldFromThoseThatOnlyLookLikeIt) {
  // One letter is in nearly every name, and one such entry in a list is enough, since entries are
  // alternatives. A blank is common in content but tells names apart. Every size is at least 0,
  // whereas older_than 1 leaves out what is new.
  const std::pair<Condition, std::string> kCases[] = {
      {{"ext", "is", "*"}, "every"},
      {{"name", "is", "*"}, "every"},
      {{"name", "contains", " "}, "some"},
      {{"content", "contains", " "}, "nearly every"},
      {{"name", "contains", "e"}, "nearly every"},
      {{"name", "contains", json::Value::Array{"invoice", "a"}}, "nearly every"},
      {{"name", "contains", "invoice"}, "some"},
      {{"name", "regex", "(?s).+"}, "every"},
      {{"size", "gte", 0}, "every"},
      {{"size", "gt", "1 KB"}, "some"},
      {{"modified", "older_than", 1}, "some"},
  };
  for (const auto& [condition, takes] : kCases) {
    const ConditionGroup group{"ALL", {condition}};
    // Taking every file is not a problem in this sense; it is told apart by the two questions
    // below.
    EXPECT_THAT(rule_problems(group, {}), testing::IsEmpty());
    EXPECT_EQ(group_matches_every_file(group)          ? "every"
              : group_matches_nearly_every_file(group) ? "nearly every"
                                                       : "some",
              takes)
        << json::to_json_string(condition);
  }
}

TEST(Conditions, OneOfANewerVersionTakesNoFile) {
  // A field that is not known does not match, so a plain condition on it leaves the file alone.
  const ConditionGroup unknown{"ALL", {{"mood", "equals", "calm"}}};
  EXPECT_FALSE(matches(unknown, file_named("a")));

  // In these three groups a quiet false would turn into a match, through negate, through NONE or
  // through not_exists. They throw instead, and no file is taken.
  ConditionGroup negated{"ALL", {{"name", "rhymes_with", "b"}}};
  negated.conditions.front().negate = true;
  ConditionGroup nested{"NONE", {}};
  nested.children.push_back(unknown);
  for (const ConditionGroup& group : {negated, nested, ConditionGroup{"ALL", {{"mood", "not_exists", ""}}}}) {
    EXPECT_THAT([&] { matches(group, file_named("a")); }, ThrowsMessage<Error>(HasSubstr("can't read")));
  }
}

TEST(Conditions, AskWhetherSomeTagPasses) {
  FileMetadata file = file_named("a");
  // Having no tags is an answer and not a missing value, so is_not holds here, unlike not_equals
  // on a camera_make that is not set.
  expect_cases(file, {{"tags", "is_not", R"("tax")", true}, {"tags", "exists", "null", false}});
  file.finder_tags = {"Tax", "Home"};
  // A negative comparator needs all tags to differ: Home is not tax, but Tax is. contains keeps
  // "x, H" as one text; split, its H would be found in Home.
  expect_cases(file, {
                         {"tags", "is", R"("home")", true},
                         {"tags", "is", R"("home")", false, true},
                         {"tags", "is_not", R"("tax")", false},
                         {"tags", "is_any_of", R"("work, tax")", true},
                         {"tags", "is_none_of", R"(["work"])", true},
                         {"tags", "contains", R"("x, H")", false},
                     });
}

TEST(Conditions, NestInGroups) {
  const Condition yes{"name", "is", "a"}, no{"name", "is", "b"};
  // Groups without conditions come first: ALL holds and NONE does not, so an empty NONE takes no
  // file.
  const std::pair<ConditionGroup, bool> kCases[] = {
      {{"ALL"}, true},
      {{"NONE"}, false},
      {{"ALL", {yes, no}}, false},
      {{"ANY", {no, yes}}, true},
      {{"NONE", {no, yes}}, false},
      {{"ALL", {yes}, {{"NONE", {no}}}}, true},
      {{"ANY", {no}, {{"ALL", {yes, no}}}}, false},
  };
  for (const auto& [group, holds] : kCases)
    EXPECT_EQ(matches(group, file_named("a")), holds) << json::to_json_string(group);
}

TEST(Conditions, OnWhatCannotBeReadLeaveTheMatchOpen) {
  const Condition yes{"name", "is", "a"}, no{"name", "is", "b"};
  Condition open{"content", "contains", "secret"};
  // What is unknown stays unknown when it is negated, so this condition is open and not true.
  open.negate = true;
  // No value means that the answer waits for data that was not read. One readable condition may
  // settle the group without it: a false one in ALL, a true one in ANY or NONE. Otherwise the
  // group stays open, and a group around it may do so too.
  const std::pair<ConditionGroup, std::optional<bool>> kCases[] = {
      {{"ALL", {yes, open}}, std::nullopt},
      {{"ALL", {open, no}}, false},
      {{"ANY", {no, open}}, std::nullopt},
      {{"ANY", {open, yes}}, true},
      {{"NONE", {no, open}}, std::nullopt},
      {{"NONE", {open, yes}}, false},
      {{"ANY", {yes}, {{"NONE", {open}}}}, true},
      {{"ALL", {yes}, {{"NONE", {{"camera_make", "exists"}}}}}, std::nullopt},
  };
  for (const auto& [group, matches] : kCases) {
    PatternBudget budget;
    const ReadyConditions conditions(group, local_now(), budget);
    // The flags mark the inside and the content of the file as unread. That is why the absent
    // camera_make leaves its condition open here instead of making it false.
    EXPECT_EQ(conditions.group_matches(file_named("a"), {.inside = true, .content = true}), matches)
        << json::to_json_string(group);
  }
}

TEST(Patterns, WithoutAnAnswerNeverCountAsFalse) {
  // The nested repeats can split the letters in a number of ways that doubles with each one, and
  // the ! makes all of them fail. If giving up counted as no match, NONE would take the file.
  const FileMetadata file = file_named(std::string(60, 'a') + "!");
  EXPECT_THAT(
      [&] {
        matches({"NONE", {{"name", "regex", "(a+)+$"}}}, file);
      },
      ThrowsMessage<SlowPattern>(
          "The pattern '(a+)+$' takes too long. Make it simpler. Nothing was changed."));
}

TEST(Patterns, ShareOneBudgetOverAllFiles) {
  std::string name;
  // Each run of 17 letters can cost about 2 to the 17th tries before its hyphen ends it, so 13
  // runs come to some 1.7 million: costly, but one file stays within the budget.
  for (int i = 0; i < 13; ++i) name += std::string(17, 'a') + "-";
  PatternBudget budget;
  const ReadyConditions slow({.conditions = {{"name", "regex", "(a+)+$"}}}, local_now(), budget);
  EXPECT_FALSE(slow.group_matches(file_named(name)).value());
  const auto many_more = [&] {
    // None of these names is harder than the one above. The sum is too much, because the
    // conditions go on drawing from the same budget.
    for (int i = 0; i < 10'000; ++i) slow.group_matches(file_named(name));
  };
  EXPECT_THROW(many_more(), SlowPattern);
}

TEST(Scopes, LimitNamesOrPaths) {
  const std::pair<const char*, bool> kCases[] = {
      {"*.{png,JPG}", true}, {"*.png", false}, {"**/sub/*.jpg", true}, {"**/In/*.jpg", false},
      {"*.*", true},         {"?.jpg", true},  {"*.{jpg", false},
  };
  for (const auto& [glob, is_inside] : kCases) {
    Rule rule;
    rule.scope_glob_pattern = glob;
    PatternBudget budget;
    EXPECT_EQ(!outside_rule_scope(compile_scope_glob(rule), "/data/In/sub/a.jpg", budget), is_inside) << glob;
  }
}

// --- Actions ---

// The path after the action, or "! " and why there is none.
std::string outcome(const Action& action, const FileMetadata& file, const EntityValues& entities = {}) {
  // The path of DOCUMENTS has braces and brackets that look like variables. It shows that a value
  // which was put in is not read as a template again.
  const Places places{"/data/In", {{"HOME", "/home/you"}, {"DOCUMENTS", "/home/you/{Docs} [file.x]"}}};
  const ReadyAction ready(action);
  PatternBudget budget;
  // The action is planned alone. A failure becomes text as well, so a case can expect a path or a
  // reason in the same place.
  const ActionPlan plan = plan_rule_actions({ready}, {file, entities, places}, budget, [](const auto&) {});
  return plan.failure ? "! " + plan.failure->reason.text
                      : path_after_action(ready, plan.prepared[0], file.path);
}

// The file keeps its extension unless the written pattern ends in another, as with .md. An ending
// that comes out of a value, such as virus.exe, does not replace it, and the .2 of v1.2 is not
// taken for one.
TEST(Renames, KeepTheExtensionAndTakeNoValueForSyntax) {
  const std::string kEmpty = "! RENAME new_name is empty";
  // A name may have 255 bytes: "old " and .pdf take 4 each, so 247 of the 251 letters stay. find
  // sees the stem, so pdf is not found in a.pdf, and once find is given, pattern is not used even
  // if nothing is found. A first dot stays if it was written or there before; the one that
  // 2024.report.txt is left with goes.
  const std::tuple<Action, std::string, std::string> kCases[] = {
      {rename_to("{stem}"), "report.final.pdf", "report.final.pdf"},
      {rename_to("old {stem}"), "a.pdf.pdf", "old a.pdf.pdf"},
      {rename_to("{stem}_v2"), "a.tar.gz", "a.tar_v2.gz"},
      {rename_to("{stem} v1.2"), "a.pdf", "a v1.2.pdf"},
      {rename_to("{stem}.md"), "a.txt", "a.md"},
      {rename_to("{modified} {name}"), "a.PDF", "2024-06-09 a.PDF"},
      {rename_to("{created.year}{ext}"), "a.pdf", "2024.pdf"},
      {rename_to("{camera_make}"), "a.jpg", "virus.exe.jpg"},
      {rename_to("{mime}"), "a.jpg", "image-jpeg.jpg"},
      {rename_to("{stem} 2"), "Makefile", "Makefile 2"},
      {rename_to("x {stem} {size}"), "{size} [file.name] a\\b.txt", "x {size} [file.name] a\\b 1024.txt"},
      {rename_to("old {stem}"), std::string(251, 'a') + ".pdf", "old " + std::string(247, 'a') + ".pdf"},
      {rename_to("{entity.company|stem} {stem}"), "a.pdf", "Acme, S.A. a.pdf"},
      {rename_to("{entity.company|stem}"), "a.pdf", "Acme, S.A.pdf"},
      {rename_to("{entity.sender|file.stem}"), "scan 7.pdf", "scan 7.pdf"},
      {rename_to("{ext}"), "a.pdf", kEmpty},
      {rename_to(".."), "a", kEmpty},
      {rename_to("{camera_model}"), "a.jpg", "! RENAME new_name contains path separators: '/../../x.jpg'"},
      {replace_in_name(R"((\d+)-(\d+)-(\d+))", "$3_$1_$2"), "06-09-2024.pdf", "2024_06_09.pdf"},
      {replace_in_name(" ", "$$"), "a b c.pdf", "a$b$c.pdf"},
      {replace_in_name("pdf", "x"), "a.pdf", "a.pdf"},
      {replace_in_name("\u00e9", "e"), "Cafe\u0301.pdf", "Cafe.pdf"},
      {replace_in_name("d'écran (.+) l'", "$1 "), "Capture d’écran n’est l’app’s.png",
       "Capture n’est app’s.png"},
      {replace_in_name("^2024", ""), "2024.report.txt", "report.txt"},
      {replace_in_name("^.b", ".c"), ".bashrc", ".cashrc"},
      {rename_to(".{stem}"), "a.txt", ".a.txt"},
      {replace_in_name(".+", ""), "a.pdf", kEmpty},
      {replace_in_name(".+", "."), "a.pdf", kEmpty},
      {action_of("RENAME", {{"find", "z"}, {"pattern", "new {stem}"}}), "a.pdf", "a.pdf"},
  };
  for (const auto& [action, name, expected] : kCases) {
    FileMetadata file = file_named(name);
    // Values that bring an extension and a path of their own. The first dot of the one is dropped,
    // while the slashes of the other make the rename fail.
    file.camera_make = ".virus.exe";
    file.camera_model = "/../../x";
    file.mime_type = "image/jpeg";
    // An expected text that begins with "! " is a reason; anything else is a name in the old
    // folder, since a rename does not move the file.
    EXPECT_EQ(outcome(action, file, {{"organization", "Acme, S.A."}}),
              expected.starts_with("! ") ? expected : "/data/In/sub/" + expected)
        << json::to_json_string(action);
  }
}

// A bare folder counts from /data/In, where the rule is applied, ./ and ../ from the folder of the
// file, and ~/ from home. "in" and "./Sub" name the very folder they start from, so they add no
// level.
TEST(Moves, CountFromWhereTheWrittenTextSays) {
  // Signs that would steer a path lose their meaning when they come from a value: ~notes is a
  // plain name and dots at the start go. Slashes in camera_make still part folders, but in an
  // entity they become hyphens, so ../Harbor/Inc. gives -Harbor-Inc. If nothing is left, as from
  // the stem of "...txt", the next alternative is taken.
  const std::tuple<std::string, std::string, std::string> kCases[] = {
      {"Old/{ext}", "a.PDF", "/data/In/Old/pdf"},
      {"Old\\2024", "a", "/data/In/Old/2024"},
      {"in", "a", "/data/In"},
      {"./Old", "a", "/data/In/sub/Old"},
      {"./Sub", "a", "/data/In/sub"},
      {"../Old", "a", "/data/In/Old"},
      {"~/Old", "a", "/home/you/Old"},
      {"{docs}/Old", "a", "/home/you/{Docs} [file.x]/Old"},
      {"{path.applied}/{modified.year}", "a", "/data/In/2024"},
      {"{exif_year|file.created.year|Undated}", "a", "/data/In/2024"},
      {"{city|Nowhere}", "a", "/data/In/Nowhere"},
      {"{city|}/Old", "a", "/data/In/Old"},
      {"{stem}", "~notes.txt", "/data/In/~notes"},
      {"{stem}", "{HOME}.txt", "/data/In/{HOME}"},
      {"{stem}", "..\\..\\x.txt", "/data/In/\\..\\x"},
      {"{stem|Other}", "...txt", "/data/In/Other"},
      {"{camera_make}", "a", "/data/In/etc/config"},
      {"{entity.company}", "a", "/data/In/-Harbor-Inc"},
  };
  for (const auto& [destination, name, folder] : kCases) {
    FileMetadata file = file_named(name);
    file.camera_make = "/../.. /etc/.config";
    // The name is the same before and after, since a move changes just the folder.
    EXPECT_EQ(outcome(move_to(destination), file, {{"organization", "../Harbor/Inc."}}),
              path_in(folder, name))
        << destination;
  }
}

TEST(Moves, AreRefusedWithTheReason) {
  // The music folder is absent because outcome gives places for HOME and DOCUMENTS alone. If no
  // alternative has a value, the reason lists them by their full names.
  const std::pair<const char*, const char*> kCases[] = {
      {"/", "is filesystem root"},
      {"C:\\Old", "names a drive"},
      {"{file.exif.city}", "'{file.exif.city}' has no value for this file"},
      {"{city|file.exif.country}", "None of {file.exif.city}, {file.exif.country} has a value"},
      {"{Other|file.name}", "'{Other}' is not a variable"},
      {"{MUSIC}", "this computer has no music folder"},
      {"Old/{}", "unresolved template variables"},
  };
  for (const auto& [destination, reason] : kCases) {
    EXPECT_THAT(outcome(move_to(destination), file_named("a")), HasSubstr(reason));
  }
}

// --- Saving ---

TEST(Saving, SpellsConditionsOneWayAndDropsEmptyGroups) {
  // "Is Any Of" becomes in for a name but stays for tags, which have several values. A field that
  // is not known loses its outer blanks and keeps its case, while comparators are put in small
  // letters with underscores even if they are unknown.
  const std::array<const char*, 4> kCases[] = {
      {" File_Name ", "Is Any Of", "file.name", "in"},
      {"tags", "Is Any Of", "file.macos.tags", "is_any_of"},
      {"Created_At.Month", "greater-than", "file.created.month", "gt"},
      {"file.exif.date", "is", "file.exif.datetime.date", "equals"},
      {"size.year", "<>", "size.year", "not_equals"},
      {" Dimensions", "Sounds Like", "Dimensions", "sounds_like"},
  };
  for (const auto& [field, comparator, canonical_field, canonical_comparator] : kCases) {
    // The first child holds nothing but an empty group and has to vanish with it. The second shows
    // that blanks and case around the operator do not matter and that nor means NONE.
    ConditionGroup group{"and", {}, {{"xor", {}, {{}}}, {" nor ", {{field, comparator}}}}};
    canonicalize_condition_group(group);
    const ConditionGroup expected{"ALL", {}, {{"NONE", {{canonical_field, canonical_comparator}}}}};
    EXPECT_EQ(json::to_json_string(group), json::to_json_string(expected));
  }
}

TEST(Saving, SpellsActionsOneWay) {
  // target_folder wins over folder. The last part after | can be plain text, so {city|home} keeps
  // its home, while in {home|file.name} it is a variable. A slash in a rename pattern turns the
  // part before it into a move, but not inside braces, as in {name|a/b}. A slash alone leaves no
  // action.
  const std::pair<Action, std::vector<Action>> kCases[] = {
      {action_of("move_to", {{"target_folder", " Bills "}, {"folder", "x"}}), {move_to("Bills")}},
      {{.action_type = "MOVE"}, {move_to("")}},
      {move_to("{Photos}/{Entity.Person }/{city|home}/{home|file.name}/{ home }/{path}/{{name}}"),
       {move_to("{PICTURES}/{entity.person}/{file.exif.city|home}/{HOME|file.name}/{ home "
                "}/{path}/{{file.name}}")}},
      {action_of("rename_file", {{"new_name", "{Ext}"}, {"search", "IMG"}, {"replacement", ""}}),
       {action_of("RENAME", {{"pattern", "{file.extension}"}, {"find", "IMG"}, {"replace", ""}})}},
      {rename_to("{docs}/Scans/{stem}"), {move_to("{DOCUMENTS}/Scans"), rename_to("{file.stem}")}},
      {rename_to("Reports/"), {move_to("{path.applied}/Reports")}},
      {rename_to("/report.pdf"), {rename_to("report.pdf")}},
      {rename_to("/"), {}},
      {rename_to("{name|a/b}"), {rename_to("{file.name|a/b}")}},
  };
  for (auto [written, expected] : kCases) {
    Rule rule = rule_of({}, {written});
    canonicalize_rule(rule);
    // When a rename becomes two actions, the second gets the next index, so the order of move and
    // rename is kept.
    if (expected.size() == 2) expected[1].order_index = 1;
    EXPECT_EQ(json::to_json_string(rule.actions), json::to_json_string(expected));
  }
}

TEST(Saving, MakesAMoveOfTheFolderInARenamePattern) {
  Rule rule = rule_of({}, {rename_to("{modified.year}/old {stem}")});
  canonicalize_rule(rule);
  ASSERT_EQ(rule.actions.size(), 2u);
  // Each action is worked out here from the first path of the file. That is why the rename still
  // shows sub, although it comes after the move.
  EXPECT_EQ(outcome(rule.actions[0], file_named("a.pdf")), "/data/In/2024/a.pdf");
  EXPECT_EQ(outcome(rule.actions[1], file_named("a.pdf")), "/data/In/sub/old a.pdf");
}

TEST(Saving, TellsWhatAConditionDoesNotFind) {
  const std::string unfinished(kUnfinishedStay.code), one_text(kIsOneText.code);
  // The ending of an unfinished download is warned about if the condition asks for it, but not if
  // it keeps it out or merely has the letters somewhere. contains looks for "invoice, receipt" as
  // one text and says so; in a list, an extension, a date or a number the comma leaves no such
  // doubt.
  const std::pair<Condition, std::string> kCases[] = {
      {{"ext", "is", ".pdf, .crdownload"}, unfinished},
      {{"name", "ends_with", ".PART"}, unfinished},
      {{"name", "wildcard", "*.tmp"}, unfinished},
      {{"ext", "is_not", "part"}, ""},
      {{"name", "contains", "part"}, ""},
      {{"ext", "exists", nullptr}, std::string(kConditionsTakeAll.code)},
      {{"name", "contains", "invoice, receipt"}, one_text},
      {{"stem", "not_contains", "发票、收据"}, one_text},
      {{"content", "contains", "invoice;receipt"}, one_text},
      {{"name", "contains", ", "}, ""},
      {{"name", "contains", json::Value::Array{"Smith, John", "Lee"}}, ""},
      {{"name", "in", "a.pdf, b.pdf"}, ""},
      {{"name", "regex", "a, b"}, ""},
      {{"ext", "is", "jpg, png"}, ""},
      {{"modified", "gt", "June 9, 2024"}, ""},
      {{"size", "gt", "1,500"}, ""},
  };
  for (const auto& [condition, told] : kCases) {
    Rule rule = rule_of({}, {move_to("Old")});
    // The condition sits in a child group, so the warnings have to be looked for below the top
    // level too.
    rule.conditions.children = {{"ANY", {condition}}};
    // The codes are joined, so an empty text means no warning, and a second one would make the
    // case fail.
    std::string codes;
    for (const Sentence& warning : rule_warnings(rule)) codes += warning.code;
    EXPECT_EQ(codes, told) << json::to_json_string(condition);
  }
}

TEST(Saving, RefusesWhatCannotWork) {
  // A blank is no value for an extension, though it is one for a name. "$2" needs a second group
  // in the find text. Square brackets are refused with the spelling that works, rather than
  // becoming part of the name.
  const std::pair<Rule, const char*> kCases[] = {
      {rule_of({{"weight", "is", "1"}}, {}), "not a field automations can read"},
      {rule_of({{"name", "rhymes", "1"}}, {}), "not a comparator"},
      {rule_of({{"name", "contains", ""}}, {}), "Condition 1 (name) has no value."},
      {rule_of({{"ext", "contains", " "}}, {}), "Condition 1 (ext) has no value."},
      {rule_of({{"name", "regex", "(a"}}, {}),
       "Condition 1 (name) cannot work: The pattern '(a' is not valid"},
      {rule_of({}, {move_to(" ")}), "Action 1 (Move) needs a destination folder."},
      {rule_of({}, {rename_to("[file.name]")}), "write it as '{file.name}'"},
      {rule_of({}, {replace_in_name("(a)", "$2")}), "the find text has 1 group "},
      {rule_of({}, {replace_in_name("a", "../")}), "cannot contain / or"},
      {rule_of({}, {tag_with("{name}")}), "uses a {variable} in a tag name"},
      {rule_of({}, {action_of("DELETE", {})}), "has type 'DELETE'"},
  };
  for (const auto& each : kCases)
    EXPECT_THAT([&] { rule_warnings(each.first); }, ThrowsMessage<Error>(HasSubstr(each.second)));
  const ConditionGroup nested{
      "ALL", {{"name", "is", "a"}}, {{"ANY", {{"name", "is", "a"}, {"name", "is", ""}}}}};
  // A place counts from 0 and leads through the children, while the sentences count from 1.
  // Problems of actions come before those of conditions.
  EXPECT_THAT(rule_problems(nested, {move_to("a"), replace_in_name("(a)", "$2")}),
              ElementsAre(testing::Field(&RuleProblem::place, "actions/1/find"),
                          testing::Field(&RuleProblem::place, "conditions/children/0/conditions/1")));
  // An object with min and max is a value too, and a plain number may stand beside a text with a
  // unit.
  EXPECT_NO_THROW(
      rule_warnings(rule_of({{"size", "between", json::parse(R"({"min": 1, "max": "2 MB"})")}}, {})));
}

TEST(Saving, TellsPagesEachProblemByItsCode) {
  try {
    rule_warnings(rule_of({{"name", "contains", ""}}, {move_to(" ")}));
    // If the rule were accepted, nothing would be thrown and the checks below would be passed over
    // in silence.
    FAIL();
  } catch (const Error& error) {
    EXPECT_STREQ(error.what(),
                 "Action 1 (Move) needs a destination folder. Condition 1 (name) has no value.");
    // The problems are nested: first holds one and others holds what follows. The places stand in
    // the same order with a blank between them, and n counts from 1 as in the sentence.
    EXPECT_EQ(json::phrase_value(error.sentence()), json::parse(R"({"code": "rules.refused", "facts": {
      "places": "actions/0/destination conditions/conditions/0",
      "problems": {"code": "rules.several_problems", "facts": {
        "first": {"code": "rules.needs_destination", "facts": {"n": 1}},
        "others": {"code": "rules.lacks_value", "facts": {
          "condition": {"code": "rules.condition_place", "facts": {"n": 1}},
          "field": {"code": "field.name", "facts": {}}}}}}}})"));
  }
}

TEST(Saving, TellsPagesTheWordsOfTheEditorForAComparatorThatMisfits) {
  const auto problems = rule_problems({"ALL", {{"name", "older", "3 days"}}}, {});
  // Ends the test if the list is empty, since front below needs an entry.
  ASSERT_EQ(problems.size(), 1u);
  const json::Value phrase = json::phrase_value(problems.front().sentence);
  // The cause names comparator and field by code, so the page can put in its own words. The
  // written "older" is older_than here, so it was brought to its one spelling before it was
  // judged.
  const json::Value* cause = phrase.find("facts")->find("cause");
  EXPECT_EQ(*cause, json::parse(R"({"code": "rules.comparator_misfits", "facts": {
    "comparator": {"code": "comparator.older_than", "facts": {}},
    "field": {"code": "field.name", "facts": {}}}})"));
}

}  // namespace
}  // namespace quorva::rules
