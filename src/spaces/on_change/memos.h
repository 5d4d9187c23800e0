// What the automations remember, so that no file is taken twice. In memory only, and for one thread.
#pragma once

#include <deque>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/clock.h"
#include "os/file_facts.h"

namespace quorva::spaces {

// The files that each Space's rules have seen, as they were then. One that the person moves back by hand is
// known, and stays; another file of the same name and time is not. Holds the last 50,000 to 100,000.
class RulesRanMemo {
 public:
  bool rules_already_ran(const std::string& space_id, const std::string& path, const FileFacts& facts) const;
  void note(const std::string& space_id, const std::string& path, const FileFacts& facts);

 private:
  using Files = std::unordered_map<std::string, FileFacts>;
  Files newer_;
  Files older_;  // Forgotten all at once when `newer_` is full.
};

// Where the automations themselves have put files in the last 30 seconds.
class RecentAutomationPaths {
 public:
  bool contains(const std::string& path, SteadyTime now);
  void note(const std::string& path, SteadyTime now);

 private:
  std::deque<std::pair<SteadyTime, std::string>> oldest_first_;
  std::unordered_multiset<std::string> paths_;
};

}  // namespace quorva::spaces
