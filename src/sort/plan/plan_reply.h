// A model's plan for some files, in the form that it was asked for: rows with "file" and "targetFolder", and
// a list of what stays. What stands in "targetFolder" is the folder, whatever it is called. Words around the
// JSON, keys in another spelling, other keys beside, and lists or ends that are missing change nothing. Any
// other form isn't guessed at: the model is told what is wrong with it (sort/planners/asked_form.h).
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"

namespace quorva {

// Its text says why: "empty response". It holds nothing that the model wrote.
class UnusableReply : public Error {
 public:
  explicit UnusableReply(const std::string& text) : Error(Sentence(text)) {}
};

struct PlanReply {
  std::vector<SortingPlan>
      rows;  // Each with the path of its file. Without a folder that stays where it lies.
  std::vector<LeftInPlaceItem> left_in_place;
  UnclearFiles unclear;
  size_t repeated = 0;                    // Rows for files that have one already.
  std::vector<std::string> unknown;       // Files that nobody asked about, as the reply names them.
  std::vector<std::string> unknown_left;  // The same, in its list of what stays.
  std::string fault;                      // What isn't as it was asked for, in words for the model.

  size_t size() const { return rows.size() + left_in_place.size(); }
  // Throws UnusableReply. An empty plan is one, too, as long as it has the asked form.
  void refuse_without_plan() const;
};

// The wish tells whether new names may differ from the old ones in nothing but their spelling. Throws
// UnusableReply when the reply is empty.
PlanReply read_plan_reply(std::string_view reply, std::span<const InputFile> files, std::string_view wish);

}  // namespace quorva
