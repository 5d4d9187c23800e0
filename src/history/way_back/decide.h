// What an undo wants: where each file and folder shall lie, and why some have to stay. It asks neither the
// disk nor the database, so a check before an undo and the undo itself always agree.
//
//   const Decision decision = decide(things);
//   for (const Change& change : order(decision.now, decision.wanted)) ...
//
// These are its rules:
//   1. Each thing goes home. What lies in a folder goes along with it.
//   2. A folder that is gone comes back when an undone run had removed it, or when something goes into it.
//      Another folder that has its place by then stands in for it.
//   3. A folder that a run has made is not wanted once it is empty and of no more use.
//   4. Where two want one place, whatever lies there keeps it, then whatever had left it last. The other does
//      what the person has answered, or stays. If both come home now, it lies beside the first, unasked.
//   5. A folder that would come to lie in itself stays.
//   6. What belongs to another file, as edits do to their photo, goes home with it under one name, or stays.
//      What belongs to different ones never gets one.
// Whoever stays may be in the way of others, so they are applied until nothing changes.
//
// A new case begins as a row in the table of decide_test.cpp, which has some for each rule. What the rules
// have to know of a thing stands in `Thing`, and find.h fills that in.
#pragma once

#include <limits>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "history/way_back/tree.h"

namespace quorva {

struct Thing {
  bool is_folder = false;
  bool is_gone = false;       // Such a folder can come back. A file that is gone has no part in this.
  Place place;                // Where it lies, or lay last.
  std::optional<Place> home;  // Where it belongs, if that is elsewhere.
  // The row of the ledger that had taken it from there. Never, if it came back to a folder that stood in for
  // its own: it goes on to that one when it can.
  static constexpr int kNever = std::numeric_limits<int>::max();
  int left_home = 0;
  bool comes_back = false;  // A folder that an undone run had removed.
  enum class WhenEmpty {
    kStays,
    kMakesRoom,  // It goes only if something else belongs in its place.
    kGoes,
  };
  WhenEmpty when_empty = WhenEmpty::kStays;
  enum class IfTaken {
    kStays,
    kGoesBeside,  // As "report (restored).pdf".
    kReplaces,    // But never a folder, nor what this undo has brought there.
  };
  IfTaken if_taken = IfTaken::kStays;
  std::optional<Item> belongs_to = {};  // The file without which it is worthless.
  std::vector<Item> strangers = {};     // Photos of others that must not get its name with another extension.
};

// With all folders around them. As they are, none lies in itself.
using Things = std::unordered_map<Item, Thing>;

struct Decision {
  Tree now;
  Tree wanted;
  enum class Reason {
    kTaken,         // Something else has its place.
    kNoFolder,      // A file has the place of its folder.
    kWithinItself,  // Its place lies in itself.
    kBelongsTo,     // What it belongs to stays, or the other way round.
  };
  std::unordered_map<Item, Reason> stays;
  std::unordered_map<Item, Item> stays_with;  // By those that stay for that.
  std::unordered_set<Item> replaced;  // In neither tree: these files go when others take their places.
};

Decision decide(const Things& things);

}  // namespace quorva
