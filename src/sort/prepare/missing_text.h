// Why a document gives no text. A person may ask for just these: "what doesn't open or has a password,
// apart".
#pragma once

#include <span>

#include "base/task.h"
#include "sort/plan/input_file.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

// Tells it in words for models, as the file's "noText". Those without text are opened once more, as nobody
// has noted why. Throws Stopped.
void tell_missing_text(std::span<InputFile> files, const FileContexts& contexts, const Run& run);

// Whether somebody has looked, and there is nothing to read.
bool has_no_text(const InputFile& file);

}  // namespace quorva
