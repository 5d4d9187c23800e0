/*
 * Looks up points on the real map data, then tries the choice of a town on a small made-up list.
 * The first tests cover the whole path from coordinates to names; the last one isolates the
 * parsing of lines and the weighing of distance against size.
 */
#include "documents/places/reverse_geocode.h"

#include <gtest/gtest.h>

#include <vector>

#include "documents/places/towns.h"

namespace quorva {
namespace {

TEST(ReverseGeocode, NamesTownRegionAndCountry) {
  const std::pair<Coordinates, const char*> cases[] = {
      {{48.1374, 11.5755}, "Munich, Bavaria, Germany"},
      {{-29.3167, 27.4833}, "Maseru, Maseru District, Lesotho"},  // A hole in South Africa.
      {{78.2233, 15.6469}, "Longyearbyen, Svalbard, Svalbard and Jan Mayen"},
      {{28.4682, -16.2546}, "Santa Cruz de Tenerife, Canary Islands, Spain"},
      {{44.9572, 34.1108}, "Simferopol, Crimea, Ukraine"},
      {{35.3364, 33.3182}, "Kyrenia, Keryneia, Cyprus"},
      {{-85, 10}, "-, -, Antarctica"},
      {{52.0594, -9.5069}, "Killarney, Munster, Ireland"},
      {{30, -40}, ""},
      {{0, 0}, ""},
      {{91, 10}, ""},
      {{NAN, 10}, ""},
  };
  for (const auto& [point, names] : cases) {
    const auto place = reverse_geocode(point);
    // A place may lack city and region, shown as "-", while open sea and impossible coordinates
    // give no place at all.
    EXPECT_EQ(
        place ? place->city.value_or("-") + ", " + place->region.value_or("-") + ", " + place->country : "",
        names);
  }
}

TEST(ReverseGeocode, ATownIsFoundByTheNamesOfItsPeopleAndOfOurLanguages) {
  const std::pair<Coordinates, std::vector<const char*>> towns[] = {
      {{52.0594, -9.5069}, {"Killarney", "Cill Airne"}},
      {{45.4371, 12.3326}, {"Venice", "Venezia", "Venedig", "Venise", "Venecia", "베네치아", "威尼斯"}},
      {{35.1028, 129.0403}, {"Busan", "부산", "釜山"}},
      {{23.9769, 121.6044}, {"Hualien", "花蓮"}},
      {{48.2085, 16.3721}, {"Vienna", "Wien", "Vienne", "Viena", "비엔나", "维也纳", "Österreich"}},
      {{38.7167, -9.1333}, {"Lisbon", "Lissabon", "Lisboa", "Lisbonne", "리스본", "里斯本", "葡萄牙"}}};
  for (const auto& [point, wanted] : towns) {
    // The names of the country are among them too, such as "Österreich" for Vienna.
    const std::string names = all_names_of(*reverse_geocode(point));
    for (const char* name : wanted) EXPECT_NE(names.find(name), std::string::npos) << name << ": " << names;
  }
}

TEST(Towns, ALargerOneCountsAsNearerAndASuburbGivesWayToItsCity) {
  // A hundredth of a degree is 1.1 km.
  const std::vector<Town> towns = load_town_list(
      "0\t20.08\t1000000\tAA\tCity\tEast\r\n"
      "0\t20.004\t8000\tAA\tSuburb\tEast\n"
      "0\t20.156\t8000\tAA\tBeyond the line\tWest\n"
      "0\t10.1\t500\tAA\tVillage\tWest\n"
      "0\t9.8\t+50000\tAA\tTown\n"
      "0\t10\t900000\tBB\tAbroad\tWest\n"
      "0\t10\t-5\tAA\tBad\n0\t10\t4294967296\tAA\tBad\nabc\t10\t5\tAA\tBad\n0\t10\t5\tAAA\tBad\n"
      "-40\t0\t1\tAA\tSouth\tSouth");
  // Eleven lines less four bad ones: a negative population, one of 2^32, a latitude that is no
  // number and a code of three letters.
  EXPECT_EQ(towns.size(), 7);
  // At 20 and at 20.16 a small town is 0.004 degrees away and City 0.08. Suburb gives way, but
  // Beyond the line keeps its place because its region differs. At 10.6 no town is near enough,
  // yet the region is still told.
  const std::pair<double, const char*> cases[] = {
      {10, "Town/"}, {20, "City/East"}, {20.16, "Beyond the line/West"}, {10.6, "/West"}, {15, "/"}};
  for (const auto& [longitude, names] : cases) {
    const auto [town, region] = choose_town(towns, "AA", {0, longitude});
    EXPECT_EQ(std::string(town ? town->name : "") + "/" + std::string(region), names);
  }
}

}  // namespace
}  // namespace quorva
