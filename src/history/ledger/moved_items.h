// What the program remembers about a file follows it to its new place.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

struct MovedItem {
  std::string from;
  std::string to;
  bool is_folder = false;
};

// In the order of the moves. Never fails: what can't be carried over is found out again by reading the files.
void follow_moved_items(Database& db, const std::vector<MovedItem>& items);

}  // namespace quorva
