// What the index knows about the files of a sort.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "knowledge/graph/file_summary.h"
#include "sort/plan/input_file.h"

namespace quorva {

struct FilePromptContext {
  std::vector<PromptEntityRef> entities;
  std::optional<std::string> summary;
};

// By path. Files of which nothing is known are missing.
using FileContexts = std::map<std::string, FilePromptContext, std::less<>>;

// Whoever sorts by names alone wants no model to hear what is in the file, also if it was read earlier.
bool goes_by_name_alone(const InputFile& file);

// Makes the files of a page's request ready to be told to models: each gets its folder, and when the person
// doesn't let the program look into files, nothing stays that comes from inside them. Answers what the index
// knows.
FileContexts prepare_files_for_models(Database& db, std::span<InputFile> files, const Run& run);

const FilePromptContext* context_of(const InputFile& file, const FileContexts& contexts);

}  // namespace quorva
