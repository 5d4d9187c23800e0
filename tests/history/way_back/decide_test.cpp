/*
 * Checks what decide answers for small folder trees that are written as paths. things_of turns
 * such a list into numbered things, decide picks a place for each, and told turns the decision
 * back into one text per thing, in the order of the list, to compare with the expected ones. The
 * position in the list, counted from 1, is the number of the item, and by that number one thing
 * refers to another. A last test builds its things directly, to try chains of great length.
 */
#include "history/way_back/decide.h"

#include <gmock/gmock.h>

#include "tests/history/way_back/trees.h"

namespace quorva {
namespace {

using WhenEmpty = Thing::WhenEmpty;
using IfTaken = Thing::IfTaken;

struct Known {
  std::string place;      // Folders end with a slash.
  std::string home = "";  // By the names that folders have now, or had last. Empty when it lies there.
  // What else decide is told about the thing. things_of overwrites the place and is_folder in it,
  // and the home if one is given above.
  Thing more = {};
};

Things things_of(const std::vector<Known>& all) {
  std::vector<std::string> places;
  for (const Known& each : all) places.push_back(each.place);
  // Made from all places before the loop, so that a home may name a folder that comes later in the
  // list, as "y/1.jpg" does where "y/" is the fourth thing, and also one that is gone.
  const Folders folders = folders_of(places);
  Things things;
  for (size_t i = 0; i < all.size(); ++i) {
    Thing thing = all[i].more;
    thing.is_folder = all[i].place.ends_with('/');
    thing.place = place_of(all[i].place, folders);
    // Without a home in the list the thing isn't asked to go anywhere, and decide sees none.
    if (!all[i].home.empty()) thing.home = place_of(all[i].home, folders);
    things[static_cast<Item>(i + 1)] = thing;
  }
  return things;
}

// Where each will be: "a", "x/a: taken" for what has to stay, or "" for what won't be there.
std::vector<std::string> told(const Decision& decision, size_t count) {
  std::vector<std::string> told(count);
  for (const auto& [item, place] : decision.wanted) told[item - 1] = path_in(decision.wanted, place);
  for (const auto& [item, reason] : decision.stays) {
    using Reason = Decision::Reason;
    // Added to the path from above, so that a thing that stays shows both where it is and why. For
    // one that stays because of another, the name is that of the other, as it is called now:
    // "x/1.xmp: belongs to 1.jpg".
    told[item - 1] += reason == Reason::kTaken      ? ": taken"
                      : reason == Reason::kNoFolder ? ": no folder"
                      : reason == Reason::kBelongsTo
                          ? ": belongs to " + decision.now.at(decision.stays_with.at(item)).name
                          : ": within itself";
  }
  return told;
}

// Many rules begin with "but", "or", "unless" or "also" and continue the one above, so a new case
// has to go where its sentence still makes sense.
TEST(Decide, TellsWhereEachThingWillBe) {
  // A folder that is gone comes back when something goes into it: with "a" bound for "x/a", both
  // "x" and "x/a" are there in the end. With comes_back it returns even if nothing needs it, while
  // one that is merely gone gives "".
  const Thing gone{.is_gone = true}, comes_back{.is_gone = true, .comes_back = true};
  // The first kind vanishes as soon as it is empty: when "x/a" goes to "a", "x" gives "". The
  // second stays even when it is empty, and yields only where something else needs its name, as
  // when "x/a" is to become "x".
  const Thing made{.when_empty = WhenEmpty::kGoes}, still_of_use{.when_empty = WhenEmpty::kMakesRoom};
  // What to do where the home is taken by a thing that stays there. Beside it, the next free name
  // is used: with "a.txt" and "a (restored).txt" both there, it is "a (restored 2).txt". Replacing
  // makes the other one give "", but a folder isn't replaced, and then the name beside it is used
  // after all.
  const Thing beside{.if_taken = IfTaken::kGoesBeside}, replaces{.if_taken = IfTaken::kReplaces};
  // Of two things that want one home, the one with the higher number gets it: "x/b" with 2 becomes
  // "a", and "x/a" with 1 becomes "a (restored)".
  const Thing older{.left_home = 1}, newer{.left_home = 2};
  // These refer to the second and the fourth thing of a list, so the photo has to stand there.
  // Their own numbers, 3 and 0, run against those of their photos, 1 and 2, on purpose: where two
  // pairs come home together, the pair of the photo with 2 gets the plain names, so the photo's
  // number counts for both.
  const Thing of_second{.left_home = 3, .belongs_to = 2}, of_fourth{.left_home = 0, .belongs_to = 4};
  // The third thing may not share a name with this one, even if the endings differ: "1.jpg"
  // becomes "1 (restored).jpg" when "1.cr2" comes home, too. Where the third thing belongs to this
  // one, they share the name all the same.
  const Thing stranger_of_third{.left_home = 1, .strangers = {3}};
  // For two strangers that already share a name where they lie. If neither can go home, both keep
  // it, though each would accept a place beside another.
  const Thing stranger_of_third_beside{.if_taken = IfTaken::kGoesBeside, .strangers = {3}};
  // Here the edits may go beside another as well. The name has to be free for both: "1
  // (restored).xmp" is taken, so photo and edits both get "(restored 2)".
  const Thing of_second_beside{.if_taken = IfTaken::kGoesBeside, .belongs_to = 2};
  // The places are the texts of told, one for each thing and in the same order, with "" for what
  // is gone in the end.
  const struct {
    const char* rule;
    std::vector<Known> things;
    std::vector<std::string> places;
  } cases[] = {
      {"each goes home", {{"x/"}, {"x/a", "a"}, {"x/b"}}, {"x", "a", "x/b"}},
      {"what lies in a folder goes along", {{"y/"}, {"y/x/", "x/"}, {"y/x/a"}}, {"y", "x", "x/a"}},
      {"home is in its folder, wherever that goes",
       {{"y/"}, {"y/x/", "x/"}, {"a", "y/x/a"}},
       {"y", "x", "x/a"}},

      {"a folder comes back for what goes into it", {{"x/", "", gone}, {"a", "x/a"}}, {"x", "x/a"}},
      {"or when a run had removed it", {{"x/", "", comes_back}, {"y/", "", gone}}, {"x", ""}},
      {"with those around it", {{"x/", "", gone}, {"x/y/", "", gone}, {"a", "x/y/a"}}, {"x", "x/y", "x/y/a"}},
      {"another one stands in for it",
       {{"x/", "", gone}, {"y/", "x/"}, {"a", "x/a"}, {"x/z/", "", comes_back}},
       {"", "x", "x/a", "x/z"}},
      {"also an empty one that would go else",
       {{"x/", "", made}, {"x/", "", gone}, {"a", "x/a"}},
       {"x", "", "x/a"}},
      {"and holds what the person has named",
       {{"x/", "", made}, {"x/", "", gone}, {"y/", "x/y/", still_of_use}},
       {"x", "", "x/y"}},
      {"and keeps what lies in it",
       {{"x/", "", gone}, {"y/", "x/"}, {"y/a"}, {"a", "x/a"}},
       {"", "x", "x/a", "a: taken"}},

      {"a folder that was made goes once it is empty", {{"x/", "", made}, {"x/a", "a"}}, {"", "a"}},
      {"with those in it", {{"x/", "", made}, {"x/y/", "", made}, {"x/y/a", "a"}}, {"", "", "a"}},
      {"not while something is in it", {{"x/", "", made}, {"x/a", "a"}, {"x/b"}}, {"x", "a", "x/b"}},
      {"nor while it is of use", {{"x/", "", still_of_use}, {"x/a", "a"}}, {"x", "a"}},
      {"but it makes room", {{"x/", "", still_of_use}, {"x/a", "x"}}, {"", "x"}},
      {"also when it can't go home itself",
       {{"x/", "", gone}, {"x"}, {"y/", "x/y/", still_of_use}, {"a", "y"}},
       {"", "x", "", "y"}},

      {"whatever lies there keeps its place", {{"x/"}, {"x/a", "a"}, {"a"}}, {"x", "x/a: taken", "a"}},
      {"unless it goes itself", {{"a", "b"}, {"b", "a"}}, {"b", "a"}},
      {"whoever waits for that place stays, too",
       {{"1"}, {"2", "1"}, {"3", "2"}, {"4", "3"}},
       {"1", "2: taken", "3: taken", "4: taken"}},
      {"but has no place in the folder where it would have gone",
       {{"x/"}, {"y/"}, {"x/a", "y/b"}, {"y/b", "a"}, {"a"}, {"x/c", "y/a"}},
       {"x", "y", "x/a: taken", "y/b: taken", "a", "y/a"}},
      {"then whatever had left it last has it, and the other comes home beside it",
       {{"x/"}, {"x/a", "a", older}, {"x/b", "a", newer}},
       {"x", "a (restored)", "a"}},
      {"a folder can't come back where a file lies",
       {{"x/", "", gone}, {"x"}, {"a", "x/a"}},
       {"", "x", "a: no folder"}},
      {"a person wants it beside the other",
       {{"x/"}, {"x/a.txt", "a.txt", beside}, {"a.txt"}, {"a (restored).txt"}},
       {"x", "a (restored 2).txt", "a.txt", "a (restored).txt"}},
      {"or in its place", {{"x/"}, {"x/a", "a", replaces}, {"a"}}, {"x", "a", ""}},
      {"but not what only comes there with its folder",
       {{"x/", "", gone}, {"z/", "x/"}, {"y/"}, {"y/a", "x/a", replaces}, {"z/a"}},
       {"", "x", "y", "x/a (restored)", "x/a"}},
      {"nor what has the name that it gets beside another",
       {{"x/"}, {"x/a", "a", replaces}, {"x/b", "a", newer}, {"a (restored)"}},
       {"x", "a (restored 2)", "a", "a (restored)"}},
      {"but no folder is replaced", {{"x/"}, {"x/a", "a", replaces}, {"a/"}}, {"x", "a (restored)", "a"}},
      {"nor what has just come home",
       {{"x/"}, {"x/a", "a", replaces}, {"x/b", "a", newer}},
       {"x", "a (restored)", "a"}},

      {"a photo and its edits stay together where one of them can't go",
       {{"x/"}, {"x/1.jpg", "1.jpg"}, {"x/1.xmp", "1.xmp", of_second}, {"1.jpg"}},
       {"x", "x/1.jpg: taken", "x/1.xmp: belongs to 1.jpg", "1.jpg"}},
      {"also when it is the edits",
       {{"x/"}, {"x/2 a.jpg", "a.jpg"}, {"x/2 a.jpg.xmp", "a.jpg.xmp", of_second}, {"a.jpg.xmp"}},
       {"x", "x/2 a.jpg: belongs to 2 a.jpg.xmp", "x/2 a.jpg.xmp: taken", "a.jpg.xmp"}},
      {"and the edits are those that belong to the other",
       {{"x/"}, {"x/1.jpg", "y/1.jpg"}, {"x/1.xmp", "y/1.xmp", of_second}, {"y/", "", gone}, {"y"}},
       {"x", "x/1.jpg: no folder", "x/1.xmp: belongs to 1.jpg", "", "y"}},
      {"and get one name where a person wants them beside the other",
       {{"x/"}, {"x/1.jpg", "1.jpg", beside}, {"x/1.jpg.xmp", "1.jpg.xmp", of_second}, {"1.jpg"}},
       {"x", "1 (restored).jpg", "1 (restored).jpg.xmp", "1.jpg"}},
      {"that is free for both",
       {{"x/"},
        {"x/1.jpg", "1.jpg", beside},
        {"x/1.xmp", "1.xmp", of_second_beside},
        {"1.jpg"},
        {"1 (restored).xmp"}},
       {"x", "1 (restored 2).jpg", "1 (restored 2).xmp", "1.jpg", "1 (restored).xmp"}},

      {"as do those of two photos that come home together",
       {{"x/"},
        {"x/1.jpg", "1.jpg", older},
        {"x/1.xmp", "1.xmp", of_second},
        {"x/2.jpg", "1.jpg", newer},
        {"x/2.xmp", "1.xmp", of_fourth}},
       {"x", "1 (restored).jpg", "1 (restored).xmp", "1.jpg", "1.xmp"}},

      {"and replace nothing where only one of them may",
       {{"x/"}, {"x/1.jpg", "1.jpg", replaces}, {"x/1.xmp", "1.xmp", of_second}, {"1.jpg"}, {"1.xmp"}},
       {"x", "1 (restored).jpg", "1 (restored).xmp", "1.jpg", "1.xmp"}},

      {"photos of two cameras get no common name",
       {{"x/"}, {"x/1.jpg", "1.jpg", stranger_of_third}, {"x/2.cr2", "1.cr2", newer}},
       {"x", "1 (restored).jpg", "1.cr2"}},
      {"but what belongs together has one",
       {{"x/"}, {"x/1.jpg", "1.jpg", stranger_of_third}, {"x/1.xmp", "1.xmp", of_second}},
       {"x", "1.jpg", "1.xmp"}},
      {"and photos stay where such another one lies",
       {{"x/"}, {"x/1.jpg", "1.jpg", stranger_of_third}, {"1.cr2"}},
       {"x", "x/1.jpg: taken", "1.cr2"}},
      {"unless they lie so already, and neither can go home",
       {{"x/"},
        {"x/1.jpg", "y/1.jpg", stranger_of_third_beside},
        {"x/1.cr2", "y/1.cr2", beside},
        {"y/", "", gone},
        {"y"}},
       {"x", "x/1.jpg: no folder", "x/1.cr2: no folder", "", "y"}},

      {"no folder comes to lie in itself",
       {{"x/", "x/y/x/"}, {"x/y/"}, {"x/a", "a"}},
       {"x: within itself", "x/y", "a"}},
      {"unless the inner one comes out of it", {{"x/", "x/y/x/"}, {"x/y/", "y/"}}, {"y/x", "y"}},
      {"of two that would lie in each other, one goes home",
       {{"x/", "y/x/", older}, {"y/", "x/y/", newer}},
       {"y/x", "y: within itself"}},
  };
  for (const auto& [rule, things, places] : cases) {
    const Decision decision = decide(things_of(things));
    // Compares the whole list at once and goes on after a failure, so one run shows each rule that
    // is broken, by its name.
    EXPECT_EQ(told(decision, things.size()), places) << rule;
  }
}

// As many as a person's photos, whose names have all moved on by one.
TEST(Decide, FollowsChainsOfAnyLength) {
  constexpr Item kMany = 50'000;
  for (const bool is_first_taken : {false, true}) {
    Things things;
    for (Item item = 1; item <= kMany; ++item) {
      things[item].place = {kTopItem, std::to_string(item)};
      // Each thing wants the name of the one before it: 2 wants "1", 3 wants "2". The first wants
      // "0", which is free, unless it is to stay; then it has no home and keeps "1".
      if (item > 1 || !is_first_taken) things[item].home = Place{kTopItem, std::to_string(item - 1)};
    }
    // With the first one staying, 2 can't have "1", so 3 can't have "2", and so on to the end:
    // 49,999 stay. The first isn't counted, as it had no home to miss. Otherwise all can move and
    // none stays.
    EXPECT_EQ(decide(things).stays.size(), is_first_taken ? kMany - 1 : 0);
  }
}

}  // namespace
}  // namespace quorva
