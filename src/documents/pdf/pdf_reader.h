// One reading of a PDF file's text layer, in the child process quorva-pdf and within limits of time, memory
// and text. What it had handed over before it died or reached one is the file's text.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/phrase.h"
#include "base/task.h"

namespace quorva {

constexpr uint64_t kReaderMemory = 1024 * 1024 * 1024;  // For each child process that reads a file.

enum class PdfTextOutcome {
  kOkText,
  kEmpty,  // Nothing but white space: a scan, most likely.
  kErrEncrypted,
  kErrNotPdf,
  kErrOther,
  kPanic,        // The reader died or reached a limit before it had any text.
  kQuarantined,  // It did so twice, and isn't asked again.
};

struct PdfText {
  std::optional<std::string> text;  // Only with kOkText.
  PdfTextOutcome outcome;
};

inline constexpr Phrase kNoPdfReader{
    "documents.no_pdf_reader",
    "Quorva’s reader of PDF files doesn’t start. Installing Quorva again may help."};

std::filesystem::path pdf_program();  // quorva-pdf, beside the running program.

struct PdfReader {
  std::filesystem::path program = pdf_program();
  std::chrono::milliseconds time_limit = std::chrono::seconds(30);
};

// Whatever is wrong with the file is an outcome. Throws Error when the reader can't be started, and Stopped,
// also when somebody else told the reader to end, as a logout does.
PdfText parse_pdf_text_layer(const std::filesystem::path& file, const Run& run, const PdfReader& reader = {});

}  // namespace quorva
