#include "sort/plan/folder_templates.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(FolderTemplatesTest, PlaceholdersAreToldFromNames) {
  for (const char* date : {"{YYYY}", "[Month]", "(yyyy-mm)", "<Date>", "Year", " { year ) ", "YYYY_MM"}) {
    EXPECT_TRUE(is_template_segment(date)) << date;
    EXPECT_FALSE(is_named_placeholder(date)) << date;
  }
  for (const char* named : {"{Client}", " { Client } ", "{{x}"}) {
    EXPECT_TRUE(is_named_placeholder(named)) << named;
    EXPECT_FALSE(is_template_segment(named)) << named;
  }
  for (const char* plain : {"", "{}", "{ }", "[", "][", "2024", "[Client]", "Client", "Yearly"}) {
    EXPECT_FALSE(is_template_segment(plain)) << plain;
    EXPECT_FALSE(is_named_placeholder(plain)) << plain;
  }
  EXPECT_TRUE(path_has_template_segment("Invoices/year") && !path_has_template_segment("Invoices/{Client}"));
  EXPECT_TRUE(path_has_brace_segment("/{Client}/") && !path_has_brace_segment("Clients/{YYYY}"));
  for (const char* blank : {"Clients/{Client}", "Bills/YEAR", "[Month]/Bills", "YYYY-MM"})
    EXPECT_TRUE(path_has_blank(blank)) << blank;
  for (const char* filled : {"Clients/Kestrel", "Bills/2024", "Date", "MM/Bills"})
    EXPECT_FALSE(path_has_blank(filled)) << filled;
  const std::string folders[] = {"Tax/{Year}", "Clients/{ }/{Client}", "{Client}/{YYYY}/{Matter}"};
  EXPECT_EQ(max_named_placeholders(std::span(folders).first(2)), 1u);
  EXPECT_EQ(max_named_placeholders(folders), 2u);
}

TEST(FolderTemplatesTest, AFolderMatchesWhatAPatternStandsFor) {
  const struct {
    const char* pattern;
    const char* folder;
    bool matches;
  } rows[] = {
      {"Clients/{Client}", "Clients/Kestrel", true},
      {"Clients/{Client}", "/Clients/Kestrel/2024/", true},
      {"Clients/{Client}", "Clients", false},
      {"Clients/{Client}", "clients/Kestrel", false},
      {"Clients/{Client}", "Clients/..", false},
      {"Clients/{Client}", "Clients/ ", false},
      {"Clients/{Client}", "Clients//Kestrel", false},
      {"Clients/{Client}", "Clients/{Client}", false},
      {"Clients/{Client}", "Clients/YEAR", false},
      {"Invoices/{MM}", "Invoices/2024", true},
      {"Invoices/{YYYY}", "Invoices/2024_03", true},
      {"Invoices/{YYYY}", "Invoices/24", false},
      {"Invoices/{YYYY}", "Invoices/2024.03", false},
      {"Invoices/{YYYY}", "Invoices/March", false},
      // It may end above the last names, but not right at the placeholder.
      {"{Client}/Invoices/Archive", "Kestrel/Invoices", true},
      {"{Client}/Invoices/Archive", "Kestrel", false},
      {"Clients/{Client}/Invoices", "Clients/Kestrel", false},
      {"Clients/Invoices", "Clients", false},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(folder_matches_pattern(row.folder, row.pattern), row.matches)
        << row.pattern << " " << row.folder;
  }
}

TEST(FolderTemplatesTest, PlaceholdersAreWrittenInOneWay) {
  const struct {
    const char* folder;
    const char* normal;
  } rows[] = {
      {"Clients/<Client>/[ yyyy ]", "Clients/{Client}/YEAR"},
      {"[ x ]/{Client}", "{x}/{Client}"},
      {"<>/<a]/A ", "<>/<a]/A "},
  };
  for (const auto& [folder, normal] : rows) EXPECT_EQ(normalize_folder_template(folder), normal);
}

}  // namespace
}  // namespace quorva
