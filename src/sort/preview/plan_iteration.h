// A plan is changed as the person asks: "put the payslip into Work". A model names only what changes, and
// whatever it doesn't name stays as the person sees it. Nothing has moved yet.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "json/record.h"
#include "json/value.h"
#include "llm/service.h"
#include "sort/plan/plan.h"

namespace quorva {

// The arguments of `iterate_sort`.
struct PlanChangeRequest {
  std::vector<json::Value> files;  // Those of the plan, see sort/plan/input_file.h.
  ExistingPlan plan;
  std::string wish;
  std::optional<std::string> language = {};       // Of new folders.
  std::string base_path = {};                     // The sorted folder.
  std::string plan_wish = {};                     // What the plan was made for.
  std::vector<std::string> allowed_folders = {};  // None: any may be used.
  bool strict_subfolder_match = false;
  std::string last_change = {};  // The wish before this one, if the page can take it back.
  uint64_t copies = 0;           // They are set aside, and not among the files.
  static const json::Record record;
};

struct PlanChange {
  std::vector<SortingPlan> sorting_plan;       // Rows that take the place of those for the same files.
  std::vector<LeftInPlaceItem> left_in_place;  // Files that stay from now on.
  std::vector<LeftInPlaceItem> refused;        // What the model wanted of them can't be: they stay as shown.
  std::optional<std::string> message = {};     // Why nothing changes, in the model's words.
  bool undo = false;                           // The last change is taken back, before the rest is done.
  std::optional<std::string> new_plan = {};    // The whole wish, when it takes a new plan for all files.
  uint64_t untold = 0;                         // Files that the model wasn't told: too many for a question.
  std::vector<std::string> unmet = {};         // What the model names, and nothing was done for.
  static const json::Record record;
};

// Throws Error when the model can't be asked, or what it says can't be read. A folder that the person names
// is allowed, whatever the list says.
PlanChange iterate_sort(Database& db, LLMService& models, PlanChangeRequest request, const Run& run);

}  // namespace quorva
