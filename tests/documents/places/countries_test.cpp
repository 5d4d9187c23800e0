/*
 * Checks the country list against its two lookups, by code and by free text.
 */
#include "documents/places/countries.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(CountriesTest, EveryCodeFindsItsName) {
  for (const Country& country : countries()) EXPECT_EQ(country_name_for_code(country.code), country.name);
  // Here "de" fails: this lookup wants the exact capitals, while is_country_name() takes even "no"
  // for Norway.
  for (const char* code : {"", "de", "DEU", "ZZ"}) EXPECT_EQ(country_name_for_code(code), std::nullopt);
}

TEST(CountriesTest, NamesAndCodesAreKnownInAnyLetterCase) {
  for (const char* text : {" germany ", "DE", "no", "The Netherlands"}) EXPECT_TRUE(is_country_name(text));
  for (const char* text : {"", "Holland", "Germany 2024"}) EXPECT_FALSE(is_country_name(text));
}

}  // namespace
}  // namespace quorva
