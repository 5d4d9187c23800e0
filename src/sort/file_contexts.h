// What the index knows about the files of a sort.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "json/value.h"
#include "knowledge/file_summary.h"

namespace quorva {

struct FilePromptContext {
  std::vector<PromptEntityRef> entities;
  std::optional<std::string> summary;
};

// By path. Files of which nothing is known are missing.
using FileContexts = std::map<std::string, FilePromptContext, std::less<>>;

const FilePromptContext* context_of(const json::Value& file, const FileContexts& contexts);

}  // namespace quorva
