// The names that files will have after a sort. No file replaces another: one whose name is taken in its new
// folder gets a number, "Invoice (1).pdf". Found by the functions that the run itself uses, so that the
// person sees beforehand what the disk will get.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "json/record.h"
#include "sort/plan/plan.h"

namespace quorva {

struct FinalName {
  std::string file;  // The row's source path, or else what it calls the file.
  std::string name;
  bool is_numbered = false;  // The wanted name is taken.
  static const json::Record record;
};

// Of those that get another name than they have. `leaving` are files that make room before the sort begins.
std::vector<FinalName> final_names(const std::vector<SortingPlan>& plan, const std::filesystem::path& folder,
                                   const std::vector<std::string>& leaving);

}  // namespace quorva
