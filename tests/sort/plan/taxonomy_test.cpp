/*
 * Checks how a folder tree proposed by the model is cleaned and judged before files are sorted
 * into it. parse_taxonomy_folders reads one tree, and parse_taxonomy_options reads several and
 * keeps those that are good and distinct. Both throw TaxonomyRejection, whose text is a short
 * code, when nothing usable remains.
 */
#include "sort/plan/taxonomy.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

using testing::ElementsAre;

std::string reply_of(size_t folders) {
  std::vector<std::string> names;
  for (size_t n = 0; n < folders; ++n) names.push_back("Folder " + std::to_string(n));
  return fmt::format(R"({{"folders":{}}})", json::to_json_string(names));
}

// "" when it is taken.
std::string rejection_of(std::string_view reply, uint64_t files, uint64_t years = 1) {
  try {
    parse_taxonomy_folders(reply, files, years);
    return "";
  } catch (const TaxonomyRejection& rejection) {
    return rejection.what();
  }
}

TEST(TaxonomyTest, FoldersAreCleaned) {
  // Outer slashes and blanks are trimmed, "[yyyy]" becomes YEAR and "<Client>" becomes {Client}.
  // The third entry then repeats the first, and the empty, numeric and slash-only ones are
  // dropped. Uncategorized is added at the end.
  EXPECT_THAT(
      parse_taxonomy_folders(
          R"(Here: {"folders":[" /Taxes/[yyyy]/ ","Clients/<Client>","Taxes/YEAR","",7," / "]} Enjoy!)", 0,
          1),
      ElementsAre("Taxes/YEAR", "Clients/{Client}", "Uncategorized"));
  // A top-level Uncategorized counts in any case of letters, but one inside another folder does
  // not.
  EXPECT_THAT(parse_taxonomy_folders(R"({"folders":["A","UNCATEGORIZED"]})", 0, 1),
              ElementsAre("A", "UNCATEGORIZED"));
  EXPECT_THAT(parse_taxonomy_folders(R"({"folders":["A","A/Uncategorized"]})", 0, 1),
              ElementsAre("A", "A/Uncategorized", "Uncategorized"));
  // "Taxes/Yy" is there already, so its "Yy" is kept as a name. Elsewhere the same letters are
  // read as a year.
  const std::vector<std::string> there{"Taxes/Yy"};
  EXPECT_THAT(
      parse_taxonomy_folders(R"({"folders":["Taxes/Yy","Taxes/Yy/[yy]","Yy"]})", 0, 1, FoldersThere(there)),
      ElementsAre("Taxes/Yy", "Taxes/Yy/YEAR", "YEAR", "Uncategorized"));
}

TEST(TaxonomyTest, ATreeThatCannotHoldTheFilesIsRefused) {
  // The limits are tested on both sides. 5000 files allow 100 folders and 20000 allow 400, which
  // is 50 files a folder, and 401 are too many even for a million files. Two folders hold 240
  // files, 120 each. With 4 years, "A/YEAR" counts as four and "B" as one, so 5 times 120 gives
  // 600. "A" and " A/" are the same folder once cleaned, which leaves too few.
  const struct {
    std::string reply;
    uint64_t files;
    uint64_t years;
    const char* rejection;
  } rows[] = {
      {"No.", 1, 1, "unparseable"},
      {R"({"folders":{}})", 1, 1, "unparseable"},
      {R"({"folders":["A"," A/"]})", 1, 1, "too_few_folders"},
      {reply_of(100), 5000, 1, ""},
      {reply_of(101), 5000, 1, "too_many_folders"},
      {reply_of(400), 20000, 1, ""},
      {reply_of(401), 1000000, 1, "too_many_folders"},
      {reply_of(2), 240, 1, ""},
      {reply_of(2), 241, 1, "too_dense"},
      {R"({"folders":["A/{Client}","B"]})", 120000, 1, ""},
      {R"({"folders":["A/YEAR","B"]})", 600, 4, ""},
      {R"({"folders":["A/YEAR","B"]})", 601, 4, "too_dense"},
  };
  for (const auto& [reply, files, years, rejection] : rows)
    EXPECT_EQ(rejection_of(reply, files, years), rejection) << reply.substr(0, 60) << files;
}

TEST(TaxonomyTest, OptionsThatDifferAreOffered) {
  // "Bad" has a single folder and "Again" has the folders of "By client" in another order, so both
  // are dropped.
  const auto options = parse_taxonomy_options(R"({"options":[
      {"label":"Bad","folders":["A"]},
      {"label":" By client ","folders":["Clients/{Client}","Clients/Old"]},
      {"label":"Again","folders":["Clients/Old","Clients/{Client}"]},
      {"folders":["YEAR","B"]}]})",
                                              10, 1);
  // Ids are numbered after the dropping, without holes. An option with no label gets "Option" and
  // named false. YEAR makes an option templated, {Client} does not.
  EXPECT_EQ(json::to_json_string(options),
            R"([{"id":0,"label":"By client","folders":["Clients/{Client}","Clients/Old","Uncategorized"],)"
            R"("top_level":["Clients","Uncategorized"],"templated":false,"named":true},)"
            R"({"id":1,"label":"Option","folders":["YEAR","B","Uncategorized"],)"
            R"("top_level":["YEAR","B","Uncategorized"],"templated":true,"named":false}])");
}

TEST(TaxonomyTest, WithoutAGoodOptionTheFirstRejectionCounts) {
  // In the first row the second option fails for another reason, yet the code of the first is
  // reported. A single tree without the options key is not accepted here.
  const struct {
    const char* reply;
    const char* rejection;
  } rows[] = {
      {R"({"options":[{"folders":["A"]},{"folders":7}]})", "too_few_folders"},
      {R"({"options":[]})", "unparseable"},
      {R"({"folders":["A","B"]})", "unparseable"},
  };
  for (const auto& [reply, rejection] : rows) {
    try {
      parse_taxonomy_options(reply, 1, 1);
      ADD_FAILURE() << reply;
    } catch (const TaxonomyRejection& error) {
      EXPECT_STREQ(error.what(), rejection) << reply;
    }
  }
}

}  // namespace
}  // namespace quorva
