/*
 * Finds a file's context by its path; the pointer leads into the caller's map, null if absent.
 */
#include "sort/file_contexts.h"

#include "sort/input_files.h"

namespace quorva {

const FilePromptContext* context_of(const json::Value& file, const FileContexts& contexts) {
  const auto found = contexts.find(text_of(file, "path"));
  return found == contexts.end() ? nullptr : &found->second;
}

}  // namespace quorva
