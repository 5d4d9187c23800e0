// Files and folders as an undo thinks of them: each lies in a folder, which is a thing, too. Whatever happens
// to a folder, what is in it still has the same place. So there are no paths here to keep up to date.
#pragma once

#include <string>
#include <unordered_map>

#include "history/ledger/file_lines.h"

namespace quorva {

using Item = FileLines::Item;
inline constexpr Item kTopItem = 0;  // "/", which never moves. All others are in the tree.

using Place = FileLines::Place;
using HashPlace = FileLines::HashPlace;
using Tree = std::unordered_map<Item, Place>;

// "home/ann/taxes.pdf"
inline std::string path_in(const Tree& tree, const Place& place) {
  std::string path = place.name;
  for (Item folder = place.folder; folder != kTopItem;) {
    const Place& around = tree.at(folder);
    path.insert(0, 1, '/').insert(0, around.name);
    folder = around.folder;
  }
  return path;
}

}  // namespace quorva
