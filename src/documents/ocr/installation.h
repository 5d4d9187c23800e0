// Where Tesseract, the program for text recognition (OCR), is installed, and whether it shall be used.
#pragma once

#include <filesystem>
#include <optional>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

// The folder that holds `tesseract` and `tessdata`. Only its first setting counts; without one it is the
// folder of the running program.
std::filesystem::path ocr_assets_dir();
void set_ocr_assets_dir(std::filesystem::path folder);

std::optional<std::filesystem::path> tessdata_dir(const std::filesystem::path& assets = ocr_assets_dir());
bool tesseract_available(const std::filesystem::path& assets = ocr_assets_dir());

bool ocr_enabled(const Connection& db);  // Not switched off, and Tesseract is available.

struct OcrStatus {
  bool enabled = false;
  bool backend_available = false;
  static const json::Record record;
};
OcrStatus ocr_status(const Connection& db);

}  // namespace quorva
