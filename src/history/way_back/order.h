// The last thought of an undo before it moves anything: in which order things go from where they lie to where
// they are wanted. A pure function, so it can be tried on any two trees.
//
//   now:     taxes/2023.pdf, taxes/old/      wanted:  2023.pdf, old/, taxes/old/
//
// Each change is possible once those before it are made: the folder is there, the place is free, and no
// folder comes to lie in itself. Everything goes straight to its place. Only where things lie in each other's
// way does one wait beside its place, as "taxes (moving)", and it is home when the last change is made.
//
// It works from the top of `wanted` down. Each change is made once nothing is in its way, and then frees
// others; only when none is possible does something step aside. A new case begins as a row in the table of
// order_test.cpp.
#pragma once

#include <vector>

#include "history/way_back/tree.h"

namespace quorva {

struct Change {
  enum class Kind {
    kMove,
    kMakeFolder,    // It is in `wanted` alone.
    kRemoveFolder,  // It is in `now` alone, and empty by then.
  };
  Kind kind = Kind::kMove;
  Item item = 0;
  Place place;  // Where it comes to lie, or lay until it was removed.
  bool operator==(const Change&) const = default;
};

// In neither tree do two things have the same place, nor does one lie in itself. Else there is no such order,
// and it throws ProgramError.
std::vector<Change> order(const Tree& now, const Tree& wanted);

}  // namespace quorva
