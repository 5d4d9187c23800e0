// What the automations remember, so that no file is taken twice. In memory only, and for one thread.
#pragma once

#include <string>
#include <unordered_map>
#include <utility>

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

}  // namespace quorva::spaces
