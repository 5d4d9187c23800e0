// Recognises the text of a picture, or of the first pages of a scanned PDF.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "documents/ocr/ocr_job.h"

namespace quorva {

constexpr size_t kLeastText = 21;  // In bytes. With less, a file has said nothing.

// Whether its pictures may tell more than `text`, which was found without looking at them.
bool needs_recognition(const std::filesystem::path& file, const std::optional<std::string>& text);

// Pages are joined by form feeds. Nothing when the file shows no text, or is of another kind. Throws Stopped
// and OcrError.
std::optional<std::string> ocr_file(const std::filesystem::path& file,
                                    const std::vector<std::string>& languages, const OcrJob& job);

}  // namespace quorva
