// Some programs save a file as a new one in its place. History shall take that one for the same file, and not
// one that somebody puts where another has lain: the bill of next month, or the same form once more.
//
// It hears of all events in their order, and remembers only places of files that History knows. For one
// thread.
#pragma once

#include <string>
#include <unordered_map>

#include "db/engine/database.h"
#include "spaces/watching/debouncer.h"

namespace quorva::spaces {

class SavedFiles {
 public:
  explicit SavedFiles(Database& db) : db_(db) {}

  void follow(const WatchEvent& event);
  // Whether the one before it has left, and History doesn't know the one that lies there now.
  bool is_new(const std::string& path) const;

 private:
  void leave(const std::string& path);
  void meet(const std::string& path);

  Database& db_;
  std::unordered_map<std::string, std::string>
      identities_;  // By their paths. Empty once such a file has left.
};

}  // namespace quorva::spaces
