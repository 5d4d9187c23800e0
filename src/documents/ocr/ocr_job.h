// What the steps of recognising one file have in common.
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>

#include "base/task.h"
#include "documents/ocr/failure_codes.h"
#include "documents/ocr/installation.h"
#include "documents/ocr/ocr_tallies.h"
#include "documents/pdf/pdf_reader.h"

namespace quorva {

struct OcrPrograms {
  std::filesystem::path assets = ocr_assets_dir();
  std::filesystem::path raster = pdf_program();
  std::chrono::seconds step_limit{60};  // For opening a PDF, for drawing a page, and for recognising one.
};

struct OcrJob {
  OcrPrograms programs;
  OcrTallies& tallies;
  OcrContext context;
  Run run;

  // Counts the file as one that cannot be read, and answers the error that says so.
  OcrRefusal refusal(const std::string& code, const std::string& detail = "") const {
    tallies.record_ocr_failure(context.label, code);
    return {code, detail.empty() ? code : code + ": " + detail};
  }
};

}  // namespace quorva
