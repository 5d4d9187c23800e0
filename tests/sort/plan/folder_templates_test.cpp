/*
 * Checks how placeholders in folder patterns are recognised, matched against real folders, filled
 * with dates and brought into one notation. Placeholders for dates and those for names, such as
 * {Client}, are kept apart throughout: a date can be written from a file's own date, but a name
 * cannot. The tests work on text alone and need no files.
 */
#include "sort/plan/folder_templates.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(FolderTemplatesTest, PlaceholdersAreToldFromNames) {
  // A date may stand in any kind of bracket, in several languages, or as a bare word that fills
  // the segment. Text around a bracketed one is allowed.
  for (const char* date : {"{YYYY}", "[Month]", "(yyyy-mm)", "<Date>", "Year", " { year ) ", "YYYY_MM",
                           "{YYYY}-{MM}", "{MM.YYYY}", "Tax {Year}", "Rechnungen {Jahr}", "{AÑO}-{Mes}",
                           "{Mois} {Année}", "{년}", "{年}-{月}", "{年份}"}) {
    EXPECT_TRUE(is_template_segment(date)) << date;
    EXPECT_FALSE(is_named_placeholder(date)) << date;
  }
  // A segment that mixes a name with a date counts as named, since the date alone cannot fill it.
  for (const char* named : {"{Client}", " { Client } ", "{{x}", "{Client} {YYYY}"}) {
    EXPECT_TRUE(is_named_placeholder(named)) << named;
    EXPECT_FALSE(is_template_segment(named)) << named;
  }
  // Names need braces, so "[Client]" is plain text here, and so are empty braces. A bare date word
  // beside other words, as in "Tax Year", is plain too.
  for (const char* plain : {"", "{}", "{ }", "[", "][", "2024", "[Client]", "Client", "Yearly", "Year of {",
                            "Tax Year", "Jahre"}) {
    EXPECT_FALSE(is_template_segment(plain)) << plain;
    EXPECT_FALSE(is_named_placeholder(plain)) << plain;
  }
  EXPECT_TRUE(path_has_template_segment("Invoices/year") && !path_has_template_segment("Invoices/{Client}"));
  EXPECT_TRUE(path_has_brace_segment("/{Client}/") && !path_has_brace_segment("Clients/{YYYY}"));
  // A blank is a placeholder of either sort that is still to be filled. The bare words "Date" and
  // "MM" below are taken for real folder names.
  for (const char* blank : {"Clients/{Client}", "Bills/YEAR", "[Month]/Bills", "YYYY-MM"})
    EXPECT_TRUE(path_has_blank(blank)) << blank;
  for (const char* filled : {"Clients/Kestrel", "Bills/2024", "Date", "MM/Bills"})
    EXPECT_FALSE(path_has_blank(filled)) << filled;
  // The maximum is taken per folder, not summed. "{ }" and dates do not count, so the first two
  // folders give 1 and the third, with {Client} and {Matter}, gives 2.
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
      {"{YYYY}/{MM}", "2024/03", true},
      {"{YYYY}/{MM}", "2024/13", false},
      {"{YYYY}/{MM}", "2024", false},
      {"Photos/{YYYY}/{YYYY}-{MM}", "Photos/2024/2024-03", true},
      {"Tax {Year}/{Client}", "Tax 2024/Kestrel", true},
      {"Tax {Year}", "2024", false},
      // It may end above the last names, but not right at the placeholder.
      {"{Client}/Invoices/Archive", "Kestrel/Invoices", true},
      {"{Client}/Invoices/Archive", "Kestrel", false},
      {"Clients/{Client}/Invoices", "Clients/Kestrel", false},
      {"Clients/Invoices", "Clients", false},
  };
  for (const auto& row : rows) {
    // The folder comes first and the pattern second. A folder may go on below the pattern, and
    // fixed names must agree in case. A placeholder does not accept an empty value, ".." or
    // another unfilled placeholder. Dates are checked for form: 2024/13 fails for {YYYY}/{MM}, as
    // there is no month 13.
    EXPECT_EQ(folder_matches_pattern(row.folder, row.pattern), row.matches)
        << row.pattern << " " << row.folder;
  }
}

TEST(FolderTemplatesTest, ADateIsWrittenAsThePatternHasIt) {
  const struct {
    const char* pattern;
    const char* folder;
    const char* is;  // For a file of 14 March 2021.
  } rows[] = {
      {"{YYYY}/{MM}", "2021/03", "2021/03"},
      {"{YYYY}/{MM}", "2021", "2021/03"},
      {"{YYYY}/{MM}", "2021-03", "2021/03"},
      {"{YYYY}/{MM}", "2021/2021-03", "2021/03"},
      {"{YYYY}/{MM}", "2021/3", "2021/03"},
      {"{YYYY}/{MM}", "2021/03 März", "2021/03"},
      {"{YYYY}/{MM}", "2021/03/Rome", "2021/03/Rome"},
      {"{YYYY}/{MM}", "2019/December", "2019/12"},  // As the file says inside.
      {"{YYYY}/{MM}", "2019", ""},
      {"{YYYY}/{MM}", "2021/Rome", ""},
      {"{YYYY}", "2021-03", "2021"},
      {"{MM}", "March 2021", "03"},
      {"{Year}/{Year}-{Month}", "2021", "2021/2021-03"},
      {"Photos/{YYYY}", "Photos", "Photos/2021"},
      {"Photos/{YYYY}", "Letters", ""},
      {"{Client}/{MM}", "Kestrel", "Kestrel/03"},
      {"{YYYY}/{Client}", "2021", ""},
      {"Tax {YYYY}", "Tax 2020", "Tax 2020"},
      {"Tax {YYYY}", "2020", "Tax 2020"},
      {"Ämter {Jahr}/{Monat}", "ämter 2020/11", "Ämter 2020/11"},
      {"{YYYY}/Invoices", "2021/invoices/a", "2021/Invoices/a"},
      {"{Client}/Invoices", "Kestrel/INVOICES", "Kestrel/Invoices"},
  };
  for (const auto& row : rows) {
    // The folder's own date goes before the file's, which fills in only what is missing. "2021"
    // gets month 03 because the years agree, but "2019" gets nothing, as the file's month belongs
    // to 2021. A missing {Client} cannot be derived either. No result is compared as an empty
    // string.
    EXPECT_EQ(dated_as_in(row.pattern, row.folder, "2021-03-14").value_or(""), row.is)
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
      {"(Year)/[Month]/{YYYY}-{MM}", "YEAR/{Month}/{YYYY}-{MM}"},
  };
  // Angle and square brackets become braces, and a segment that is just a year becomes YEAR, while
  // {Month} stays a placeholder. Brackets that are empty or do not belong together are left alone,
  // as is the blank after "A".
  for (const auto& [folder, normal] : rows) EXPECT_EQ(normalize_folder_template(folder), normal);
}

}  // namespace
}  // namespace quorva
