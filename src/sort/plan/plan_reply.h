// A model's plan for some files. Models bend the form that they were asked for, so it is read row by row,
// whatever stands around the rows: an object with a text that means one of the files, and its folder; a list
// of files under the name of a folder; a folder under the name of a file. What a model leaves where it is, is
// read the same way. A file whose place isn't clear gets none: whoever asks may ask for it once more.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "llm/protocol/loose_json.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/plan.h"

namespace quorva {

// Its text says why: "empty response". It holds nothing that the model wrote.
class UnusableReply : public Error {
 public:
  explicit UnusableReply(const std::string& text) : Error(Sentence(text)) {}
};

struct PlanReply {
  std::vector<SortingPlan> rows;  // Each with the path of its file, which is claimed.
  std::vector<LeftInPlaceItem> left_in_place;
  std::vector<SortingPlan> only_names;  // Rows that say a new name and no folder: not even an empty one.
  UnclearFiles unclear;
  std::set<std::string> doubtful;  // What may be the model's word for "it stays", and no folder.
  size_t repeated = 0;             // Rows for files that have one already,
  size_t unknown = 0;              // and for files that nobody asked about.
  bool is_as_asked = false;        // Each row names one file and its folder. It can't be misread.

  bool is_empty() const { return rows.empty() && left_in_place.empty(); }
};

// What tells a folder from other words: those that are there or were listed, and the person's own words.
struct KnownBefore {
  std::vector<std::string> folders = {};
  std::string wish = {};
  std::set<std::string> doubtful = {};  // Of the replies before. Said again, it is none.
  bool was_asked_again = false;         // To write its answer in the asked form.
  // Where the question said that files are, by their paths, if that isn't where they lie.
  std::map<std::string, std::string> places = {};
  bool wishes_names = false;
};

// The names in a reply's list of new folders: ["Bills"], [{"name": "Bills", "description": "…"}] or
// {"Bills": "…"}.
std::vector<std::string> listed_folders(const LooseJson& list);

// Throws UnusableReply when there is no plan in it, not even an empty one.
PlanReply read_plan_reply(std::string_view reply, FileRefIndex& files, const KnownBefore& known = {});
PlanReply read_plan_reply(std::vector<LooseJson> values, FileRefIndex& files, const KnownBefore& known);

}  // namespace quorva
