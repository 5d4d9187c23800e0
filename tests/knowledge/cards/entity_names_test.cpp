/*
 * Compares normalize_name_case with a table of spellings, pair by pair.
 */
#include "knowledge/cards/entity_names.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(EntityNames, GetTheCaseInWhichPeopleWriteThem) {
  // Names in one case throughout are recased, while "McDonald" or "Self-employed" keep their
  // letters and lose only surplus spaces. Context decides some pairs: "la" stays small in "Banco
  // de la Nación" but not in "City of La Jolla", and "SMITH/JONES" is left alone until "LLP"
  // follows it. "ßa" gets longer, since the capital of ß is written SS.
  const std::pair<const char*, const char*> cases[] = {
      {"JOHN  SMITH ", "John Smith"},
      {"IBM", "IBM"},
      {"INTERNATIONAL", "International"},
      {"RIVERSIDE HOLDINGS, (LLC)", "Riverside Holdings, (LLC)"},
      {"THE BANK OF THE WEST", "The Bank of the West"},
      {"mcdonald's", "Mcdonald's"},
      {"ANNE-MARIE O'BRIEN", "Anne-Marie O'Brien"},
      {"jean-luc d’angelo", "Jean-Luc D’Angelo"},
      {"MAN-OF-WAR CORP", "Man-of-War Corp"},
      {"Self-employed", "Self-employed"},
      {"McDonald", "McDonald"},
      {"Ajuntament de  Sant Feliu", "Ajuntament de Sant Feliu"},
      {"AJUNTAMENT DE SANT FELIU", "Ajuntament de Sant Feliu"},
      {"BANCO DE LA NACIÓN", "Banco de la Nación"},
      {"CITY OF LA JOLLA", "City of La Jolla"},
      {"AMT FÜR SOZIALES UND WOHNEN", "Amt für Soziales und Wohnen"},
      {"U.S. TRUST", "U.S. Trust"},
      {"J. SMITH", "J. Smith"},
      {"SMITH/JONES LLP", "Smith/Jones LLP"},
      {"SMITH/JONES", "SMITH/JONES"},
      {"a//of", "A//Of"},
      {"ÉMILE ÖZTÜRK", "Émile Öztürk"},
      {"ßa", "SSa"},
      {"", ""},
  };
  for (const auto& [written, shown] : cases) EXPECT_EQ(normalize_name_case(written), shown);
}

}  // namespace
}  // namespace quorva
