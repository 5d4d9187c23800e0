// Files and folders as an undo thinks of them: each lies in a folder, which is a thing, too. Whatever happens
// to a folder, what is in it still has the same place. So there are no paths here to keep up to date.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <unordered_map>

#include "history/ledger/file_lines.h"

namespace quorva {

using Item = FileLines::Item;
inline constexpr Item kTopFolder = 0;  // "/", which never moves. All others are in the tree.

struct Place {
  Item folder = kTopFolder;
  std::string name;
  bool operator==(const Place&) const = default;
};
struct HashPlace {
  size_t operator()(const Place& place) const {
    return std::hash<std::string>()(place.name) * 31 + place.folder;
  }
};

using Tree = std::unordered_map<Item, Place>;

}  // namespace quorva
