// What models are told of single files. Personal numbers are taken out of all that comes from inside them.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "sort/plan/input_file.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

// All that is known of the file, as one line of JSON. Its "fileId" is how a reply shall call it.
std::string file_prompt_entry(const InputFile& file, const FilePromptContext* context);
// With more of what the file says, and with the time of day, for a model that shall find a better name for
// it.
std::string file_prompt_entry_with_preview(const InputFile& file, const FilePromptContext* context);
// A few words, for prompts that list every file of a large folder: "Bill.pdf (modified: 2024-03-01)"
std::string compact_file_line(const InputFile& file);

// Whom and what the files mention most. Nothing when there is nothing to say.
std::optional<std::string> content_digest_text(const FileContexts& contexts);

// How many tokens the entries of these files take, roughly.
size_t estimate_prompt_tokens(std::span<const InputFile> files, const FileContexts& contexts);

// "2023-11-14" for "1700000000". Nothing for times before 1970, and for what is no time.
std::optional<std::string> unix_secs_to_date(std::string_view seconds);

}  // namespace quorva
