// Recognises the text of one picture with Tesseract, in a child process with limits of time and memory.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "documents/ocr/ocr_job.h"

namespace quorva {

// "deu+eng": the installed ones of these language tags, or else English.
std::string tesseract_languages(const std::vector<std::string>& tags, const std::filesystem::path& assets);

// Nothing when the picture shows no text. Throws Stopped and OcrError.
std::optional<std::string> run_tesseract(const std::filesystem::path& picture, const std::string& languages,
                                         const OcrJob& job);

}  // namespace quorva
