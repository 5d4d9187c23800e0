// What belongs to files that somebody is about to move, and so goes along: the subtitles of a film, the edits
// of a photo. Found by the function that the run itself uses, so that a plan can show it first.
#pragma once

#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct MeantMove {
  std::string from, to;  // Whole paths.
  static const json::Record record;
};

struct Companion {
  std::string path;
  std::string file;  // The path of that to which it belongs.
  static const json::Record record;
};

// Also of those in the list that go there anyway. It looks at the folders, and changes nothing.
std::vector<Companion> find_companions(const std::vector<MeantMove>& moves);

}  // namespace quorva
