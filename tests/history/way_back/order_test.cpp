/*
 * Checks that order finds a list of single changes that leads from one tree to another. The trees
 * are built from paths or at random, and play carries out each change on a copy and would show
 * where the result differs from the wanted tree. Fixed cases also pin down the exact sequence, a
 * long chain tests the depth and the number of changes, and random trees test that the way ends
 * right and takes no more than three moves for a thing.
 */
#include "history/way_back/order.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <set>

#include "tests/history/way_back/trees.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

TEST(Order, FindsAWayForEachThing) {
  // Each thing has its path now and the wanted one; an empty path means that it isn't there. In
  // the changes, "+" makes a folder, "-" removes one, and an arrow moves. When "a" and "b" change
  // places, "b" first steps aside as "a (moving)", then "a" can become "b", and the last move
  // drops the "(moving)".
  const struct {
    const char* what;
    std::vector<Paths> things;
    std::vector<std::string> changes;
  } cases[] = {
      {"nothing to do", {{"a", "a"}, {"x/", "x/"}}, {}},
      {"out of a folder that goes", {{"x/", ""}, {"x/a", "a"}}, {"x/a -> a", "- x"}},
      {"into a folder that comes back",
       {{"a", "x/y/a"}, {"", "x/"}, {"", "x/y/"}},
       {"+ x", "+ x/y", "a -> x/y/a"}},
      {"folders first, as a stop may come between the files",
       {{"a", "x/a"}, {"", "x/"}, {"", "x/y/"}},
       {"+ x", "+ x/y", "a -> x/a"}},
      {"names that have moved on by one",
       {{"2", "1"}, {"3", "2"}, {"4", "3"}},
       {"2 -> 1", "3 -> 2", "4 -> 3"}},
      {"two have changed places", {{"a", "b"}, {"b", "a"}}, {"b -> a (moving)", "a -> b", "a (moving) -> a"}},
      {"two circles open together",
       {{"a", "b"}, {"b", "a"}, {"c", "d"}, {"d", "c"}},
       {"b -> a (moving)", "d -> c (moving)", "a -> b", "c -> d", "a (moving) -> a", "c (moving) -> c"}},
      {"somebody has a file of that name",
       {{"a", "b"}, {"b", "a"}, {"a (moving)", "a (moving)"}},
       {"b -> a (moving 2)", "a -> b", "a (moving 2) -> a"}},
      {"what lies in a folder goes along", {{"y/x/", "x/"}, {"y/x/a", "x/a"}, {"y/", "y/"}}, {"y/x -> x"}},
      {"a folder lies in one that has its place",
       {{"x/", ""}, {"x/x/", "x/"}, {"x/x/a", "x/a"}},
       {"x/x -> x (moving)", "- x", "x (moving) -> x"}},
      {"a folder lies where a file was",
       {{"a/", ""}, {"a/b", "b"}, {"c", "a"}},
       {"a/b -> b", "- a", "c -> a"}},
      {"a file has the name of the folder it had come from",
       {{"a", "a/a"}, {"", "a/"}},
       {"a -> a (moving)", "+ a", "a (moving) -> a/a"}},
      {"the outer folder was the inner one", {{"x/", "y/x/"}, {"x/y/", "y/"}}, {"x/y -> y", "x -> y/x"}},
      {"a folder waits for another whose place it has",
       {{"x/", "y/x/"}, {"x/y/", "x/"}, {"", "y/"}},
       {"+ y", "x -> y/x", "y/x/y -> x"}},
  };
  for (const auto& [what, things, expected] : cases) {
    SCOPED_TRACE(what);
    Tree tree = tree_of(things, &Paths::now);
    std::vector<std::string> changes;
    // The call is made once, for the tree as it is at first. After that play alters the tree with
    // each change and answers it as text.
    for (const Change& change : order(tree, tree_of(things, &Paths::wanted)))
      changes.push_back(play(tree, change));
    EXPECT_EQ(changes, expected);
    // The texts could be as expected and still lead elsewhere, so the tree itself is compared,
    // too.
    EXPECT_EQ(tree, tree_of(things, &Paths::wanted));
  }
}

// As many as a person's photos: a call within a call for each would be too deep.
TEST(Order, FollowsChainsOfAnyLength) {
  constexpr Item kMany = 50'000;
  for (const bool is_circle : {false, true}) {
    Tree now, wanted;
    for (Item item = 1; item <= kMany; ++item) {
      now[item] = {kTopItem, std::to_string(item)};
      // Each wants the next number. The last one wants "50001", which is free, or "1" to close the
      // circle.
      wanted[item] = {kTopItem, std::to_string(is_circle && item == kMany ? 1 : item + 1)};
    }
    // A chain needs one move for each thing. A circle has no free place to begin with, so one
    // thing has to step aside first, which makes 50,001.
    EXPECT_EQ(order(now, wanted).size(), kMany + is_circle);
  }
}

class RandomTrees {
 public:
  explicit RandomTrees(int seed) : random_(seed) {
    // Between 2 and 10 things.
    const Item count = 2 + any(9);
    for (Item item = 1; item <= count; ++item) {
      const bool is_folder = any(2) == 0;
      // One folder in five is still to be made, and one in five of the others is to be removed.
      // Files are in both trees.
      const bool comes = is_folder && any(5) == 0, goes = is_folder && !comes && any(5) == 0;
      if (is_folder) folders_.insert(item);
      if (!comes) now_.push_back(item);
      if (!goes) wanted_.push_back(item);
    }
  }

  // Both trees draw from the same random numbers, so a seed gives the same pair again only if they
  // are asked for in the same order.
  Tree now() { return any_tree(now_); }
  Tree wanted() { return any_tree(wanted_); }

 private:
  // From 0 to count - 1, so the count has to be at least 1.
  Item any(Item count) { return std::uniform_int_distribution<Item>(0, count - 1)(random_); }

  Tree any_tree(std::vector<Item> items) {
    std::ranges::shuffle(items, random_);
    Tree tree;
    // A thing is put into the top or into a folder that already has its place, so no folder can
    // end up within itself.
    std::vector<Item> folders = {kTopItem};
    std::set<std::pair<Item, std::string>> taken;
    for (const Item item : items) {
      Place place;
      // Draws again while the name is taken in that folder. This comes to an end: there are as
      // many letters as things, so the top alone has a free one left.
      do {
        place = {folders[any(folders.size())], std::string(1, static_cast<char>('a' + any(items.size())))};
      } while (!taken.emplace(place.folder, place.name).second);
      tree[item] = place;
      if (folders_.contains(item)) folders.push_back(item);
    }
    return tree;
  }

  std::mt19937 random_;
  std::set<Item> folders_;
  std::vector<Item> now_, wanted_;
};

TEST(Order, LeadsFromAnyTreeToAnyOther) {
  for (const int seed : seeds(5000)) {
    // Names the seed in a failure, so that this one pair of trees can be run again.
    SCOPED_TRACE("SEED=" + std::to_string(seed) + " RUNS=1");
    RandomTrees trees(seed);
    const Tree now = trees.now(), wanted = trees.wanted();
    Tree tree = now;
    std::map<Item, int> moves;
    for (const Change& change : order(now, wanted)) {
      play(tree, change);
      const bool is_move = change.kind == Change::Kind::kMove;
      moves[change.item] += is_move;
      // Looks into the first tree, which play doesn't alter. A folder that isn't in it was made on
      // the way, and should have been made in its final place.
      EXPECT_TRUE(!is_move || now.contains(change.item)) << change.item << " has just been made";
    }
    EXPECT_EQ(tree, wanted);
    // Aside for a folder that is made, then beside its own place, and home.
    for (const auto& [item, count] : moves) EXPECT_LE(count, 3) << item;
    // One broken pair is enough to look at. Without this, thousands of seeds might each add their
    // failures.
    if (testing::Test::HasFailure()) break;
  }
}

}  // namespace
}  // namespace quorva
