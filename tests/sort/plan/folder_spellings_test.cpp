/*
 * Checks how different spellings of one name, such as two folders for one client, are found in a
 * plan and made the same. The steps build on each other: rows are matched to folder patterns,
 * their placeholder values are grouped, likely pairs are picked and put to a model, and its reply
 * becomes merges that are applied to the plan. The groups and occurrences hold positions, so they
 * belong to the plan they were taken from.
 */
#include "sort/plan/folder_spellings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Every row has the same file name, as these tests look at the target folders alone.
std::vector<SortingPlan> plan_into(std::initializer_list<const char*> targets) {
  std::vector<SortingPlan> plan;
  for (const char* target : targets) plan.push_back({"a.pdf", target, {}, {}, {}, {}});
  return plan;
}

std::vector<std::string> targets(const std::vector<SortingPlan>& plan) {
  std::vector<std::string> targets;
  for (const SortingPlan& row : plan) targets.push_back(row.target_folder);
  return targets;
}

TEST(FolderSpellingsTest, ValuesAreGroupedByTheirFolderAndPlaceholder) {
  const std::vector<std::string> folders{"Tax/{YYYY}", "Clients/{Client}/{Matter}", "{Site}/Photos"};
  const auto plan = plan_into({"Clients/Kestrel/Lease/2024", "Clients/Kestrel Pty/Lease", "Tax/2024",
                               "Clients/Kestrel/Sale", "/Harbour/Photos/", "Clients"});
  // The last argument picks the placeholder by its position among the named ones, from 0. Each
  // result gives row, path segment and placeholder: for "/Harbour/Photos/" the segment is 0, as
  // the leading slash does not count. Tax/2024 fills just a date, and "Clients" has no value, so
  // both are missing.
  const auto clients = rows_matching_folders(plan, folders, 0);
  EXPECT_THAT(clients,
              ElementsAre(PlaceholderOccurrence{0, 1, "{Client}"}, PlaceholderOccurrence{1, 1, "{Client}"},
                          PlaceholderOccurrence{3, 1, "{Client}"}, PlaceholderOccurrence{4, 0, "{Site}"}));
  // Kestrel stands in two rows but once in the group. Harbour is the only value of its placeholder
  // and forms no group, since there is nothing to compare it with.
  EXPECT_THAT(placeholder_value_groups(plan, clients),
              ElementsAre(PlaceholderGroup{"Clients", "{Client}", {"Kestrel", "Kestrel Pty"}}));

  // Matters are grouped below their own client, so the Lease of Kestrel Pty is not mixed with the
  // two matters of Kestrel.
  EXPECT_THAT(placeholder_value_groups(plan, rows_matching_folders(plan, folders, 1)),
              ElementsAre(PlaceholderGroup{"Clients/Kestrel", "{Matter}", {"Lease", "Sale"}}));
  EXPECT_THAT(rows_matching_folders(plan, folders, 2), IsEmpty());
}

TEST(FolderSpellingsTest, OnlyANameThatIsWholeInAnotherMayBeTheSame) {
  using Pairs = std::vector<std::pair<std::string, std::string>>;
  // A shorter name is paired with a longer one only if the choice is clear. Between Kestrel Corp
  // and Kestrel Inc it is not, so there is no pair, but Kestrel Corp Inc contains both shorter
  // names and takes them. Values that differ in case alone make no pair, and "&" has no word to go
  // by.
  const struct {
    std::vector<std::string> values;
    Pairs pairs;
  } rows[] = {
      {{"Kestrel", "Kestrel Corp", "KESTREL"}, {{"Kestrel", "Kestrel Corp"}, {"KESTREL", "Kestrel Corp"}}},
      {{"Kestrel", "Kestrel Corp", "Kestrel Inc"}, {}},
      {{"Kestrel", "Kestrel Corp", "Kestrel Corp Inc"},
       {{"Kestrel", "Kestrel Corp Inc"}, {"Kestrel Corp", "Kestrel Corp Inc"}}},
      {{"Quay & Co", "Quay and Co"}, {{"Quay & Co", "Quay and Co"}}},
      {{"Kestrel Corp", "Kestrel Corp."}, {{"Kestrel Corp", "Kestrel Corp."}}},
      {{"Harbour Traders", "HARBOUR TRADERS"}, {}},
      {{"&", "Kestrel"}, {}},
  };
  for (const auto& row : rows) {
    const PlaceholderGroup group{"", "{Client}", row.values};
    Pairs pairs;
    // Candidates hold positions in the group's values, which are turned back into names for the
    // comparison.
    for (const auto& [_, from, to] : spelling_merge_candidates({&group, 1})) {
      pairs.emplace_back(row.values[from], row.values[to]);
    }
    EXPECT_EQ(pairs, row.pairs) << row.values[1];
  }
}

TEST(FolderSpellingsTest, APlanGetsTheSpellingsThatTheModelCallsTheSame) {
  const std::vector<std::string> folders{"Clients/{Client}", "{Site}/Photos"};
  auto plan = plan_into({"Clients/Kestrel/2024/", "Clients/Kestrel Pty Ltd", "Clients/Halden/",
                         "Clients/Halden Farm", "Kestrel/Photos", "Kestrel Bore/Photos"});
  const auto occurrences = rows_matching_folders(plan, folders, 0);
  const auto groups = placeholder_value_groups(plan, occurrences);
  const auto pairs = spelling_merge_candidates(groups);
  // The numbers in the prompt are positions in pairs, and the reply refers to them. The same pairs
  // must therefore be passed to the parser.
  EXPECT_THAT(name_reconcile_prompt(groups, pairs),
              HasSubstr("different clients.\n\n"
                        "Pair 0 ({Client} under \"Clients\"): \"Kestrel\" / \"Kestrel Pty Ltd\"\n"
                        "Pair 1 ({Client} under \"Clients\"): \"Halden\" / \"Halden Farm\"\n"
                        "Pair 2 ({Site} under the top level): \"Kestrel\" / \"Kestrel Bore\"\n"
                        "\nFor every pair"));

  // The JSON is found between other words. Only pair 0 counts: "true" and "2" are strings, -1 and
  // 9 are out of range, and 7 is no object.
  const auto merges = parse_same_pairs(
      R"(Here: {"pairs":[{"pair":0,"same":true},{"pair":1,"same":"true"},{"pair":"2","same":true},)"
      R"({"pair":-1,"same":true},{"pair":9,"same":true},7]} Done.)",
      groups, pairs);
  EXPECT_THAT(merges, ElementsAre(NameMerge{"Kestrel Pty Ltd", 0, {"Kestrel"}}));
  // One row changes and loses its trailing slash, while "Clients/Halden/" keeps its own.
  // Kestrel/Photos stays as it is because its Kestrel is a {Site}, not a {Client}.
  EXPECT_EQ(unify_folder_names(plan, occurrences, groups, merges), 1u);
  EXPECT_THAT(targets(plan),
              ElementsAre("Clients/Kestrel Pty Ltd/2024", "Clients/Kestrel Pty Ltd", "Clients/Halden/",
                          "Clients/Halden Farm", "Kestrel/Photos", "Kestrel Bore/Photos"));

  // A reply without a usable list of pairs means no merges, so the plan would stay as it is.
  for (const char* reply : {"", "No idea.", "{}", R"({"pairs":{}})"}) {
    EXPECT_THAT(parse_same_pairs(reply, groups, pairs), IsEmpty()) << reply;
  }
}

}  // namespace
}  // namespace quorva
