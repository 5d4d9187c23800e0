// A plan is changed as the person asks: "keep the photos together". Nothing has moved yet.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "llm/service.h"
#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"

namespace quorva {

// `files` are those of the plan, see sort/plan/input_files.h; `language` is that of new folders. Throws Error
// with what the person should read.
SortingResult iterate_sort(Database& db, LLMService& models, std::vector<InputFile> files,
                           const ExistingPlan& plan, std::string_view wish, std::string_view language,
                           const Run& run);

}  // namespace quorva
