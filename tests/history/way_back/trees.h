// Trees for tests, written as paths, and what changes make of them.
//
//   {"a", "x/a"}   lies at a, and is wanted in x
//   {"", "x/"}     a folder that has yet to be made
//   {"y/", ""}     one that goes
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "history/way_back/order.h"

namespace quorva {

struct Paths {
  std::string now;
  std::string wanted;
};

using Folders = std::map<std::string, Item>;  // By their paths: "x/y/"

// The first of these paths is that of thing 1.
inline Folders folders_of(const std::vector<std::string>& paths) {
  Folders folders = {{"", kTopItem}};
  for (size_t i = 0; i < paths.size(); ++i) {
    if (paths[i].ends_with('/')) folders[paths[i]] = static_cast<Item>(i + 1);
  }
  return folders;
}

inline Place place_of(std::string path, const Folders& folders) {
  if (path.ends_with('/')) path.pop_back();
  const size_t name = path.rfind('/') + 1;
  return {folders.at(path.substr(0, name)), path.substr(name)};
}

inline Tree tree_of(const std::vector<Paths>& things, std::string Paths::*which) {
  std::vector<std::string> paths;
  for (const Paths& each : things) paths.push_back(each.*which);
  const Folders folders = folders_of(paths);
  Tree tree;
  for (size_t i = 0; i < paths.size(); ++i) {
    if (!paths[i].empty()) tree[static_cast<Item>(i + 1)] = place_of(paths[i], folders);
  }
  return tree;
}

inline bool lies_in(const Tree& tree, Item item, Item folder) {
  while (item != folder && item != kTopItem) item = tree.at(item).folder;
  return item == folder;
}

// As a disk would: a change that isn't possible fails the test. Answers what it did, as "a -> x/a".
inline std::string play(Tree& tree, const Change& change) {
  const auto& [kind, item, place] = change;
  if (kind == Change::Kind::kRemoveFolder) {
    const std::string path = path_in(tree, tree.at(item));
    for (const auto& [inner, where] : tree) EXPECT_NE(where.folder, item) << path << " isn't empty";
    tree.erase(item);
    return "- " + path;
  }
  for (const auto& [other, where] : tree) EXPECT_NE(where, place) << "that place is taken";
  const bool is_there = place.folder == kTopItem || tree.contains(place.folder);
  EXPECT_TRUE(is_there) << "no folder for " << place.name;
  if (!is_there) return "";
  if (kind == Change::Kind::kMakeFolder) {
    EXPECT_FALSE(tree.contains(item));
    tree[item] = place;
    return "+ " + path_in(tree, place);
  }
  EXPECT_FALSE(lies_in(tree, place.folder, item)) << "into itself";
  const std::string from = path_in(tree, tree.at(item));
  const std::string to = path_in(tree, place);
  tree[item] = place;
  return from + " -> " + to;
}

}  // namespace quorva
