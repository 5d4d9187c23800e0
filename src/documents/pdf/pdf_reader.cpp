/*
 * Has a child process parse the PDF and turns the way that process ended into text or an outcome.
 * parse_pdf_text_layer() opens the file, hands its descriptor to run_reader() and cuts the output
 * back to whole pages. The way the child ended matters for the outcome only when no text is left.
 * A stop, or a reader that can't be started, leaves as an exception instead.
 */
#include "documents/pdf/pdf_reader.h"

#include <algorithm>
#include <csignal>

#include "base/log.h"
#include "base/meaning.h"
#include "base/text.h"
#include "documents/pdf/protocol.h"
#include "os/child_process.h"
#include "os/folders.h"
#include "os/regular_file.h"
#include "os/system_error.h"

namespace quorva {
namespace {

constexpr size_t kMostText = 50 * 1024 * 1024;
constexpr int kExitWithoutLibraries = 127;  // The system's loader says so.

// At a logout the system ends all programs of the person, the reader often before Quorva.
bool was_asked_to_end(const ChildResult& result) {
  return result.end == ChildResult::End::kCrashed &&
         (result.code == SIGTERM || result.code == SIGHUP || result.code == SIGINT);
}

ChildResult run_reader(const FileDescriptor& file, const Run& run, const PdfReader& reader) {
  const auto not_available = [](std::string_view why) {
    return Error(meaning(kNoPdfReader, fmt::format("pdf reader not available: {}", why)));
  };
  try {
    ChildResult result = run_child({.words = {reader.program, "--pdf-text"},
                                    .time_limit = reader.time_limit,
                                    .input_file = file.get(),
                                    .memory_limit = kReaderMemory,
                                    .output_limit = kMostText},
                                   run);
    // Comes before the output is looked at, so a reading that was cut off by a stop never passes
    // for the file's text.
    if (result.end == ChildResult::End::kStopped || was_asked_to_end(result)) throw Stopped();
    // Missing libraries show up as an ordinary exit. Without this check they would end as kPanic
    // below, and the file would be blamed.
    if (result.end == ChildResult::End::kExited && result.code == kExitWithoutLibraries) {
      throw not_available(result.exit_text());
    }
    return result;
  } catch (const ChildStartError& error) {
    throw not_available(error.what());
  }
}

std::string whole_pages(std::string output) {
  // What follows the last kPageEnd is a page cut off in the middle, and goes: of "one\0two\0thr"
  // stays "onetwo". Without any kPageEnd, rfind() gives npos, npos + 1 is 0, and all is erased.
  output.erase(output.rfind(pdf_protocol::kPageEnd) + 1);
  std::erase(output, pdf_protocol::kPageEnd);
  return to_valid_utf8(output);
}

PdfTextOutcome why_refused(const FileDescriptor& file) {
  try {
    // The mark may have other bytes before it, so the first 1024 are searched and not just the
    // start.
    const bool looks_like_pdf = read_at(file, 0, 1024).find("%PDF-") != std::string::npos;
    return looks_like_pdf ? PdfTextOutcome::kErrOther : PdfTextOutcome::kErrNotPdf;
  } catch (const Error&) {
    return PdfTextOutcome::kErrOther;
  }
}

PdfText skipped(const std::filesystem::path& file, PdfTextOutcome outcome, std::string_view reason) {
  const char* const name = outcome == PdfTextOutcome::kErrEncrypted ? "ErrEncrypted"
                           : outcome == PdfTextOutcome::kErrNotPdf  ? "ErrNotPdf"
                                                                    : "ErrOther";
  log_debug("PDF extraction skipped for {} ({}): {}", file.native(), name, reason);
  return {std::nullopt, outcome};
}

}  // namespace

std::filesystem::path pdf_program() {
  return program_file().parent_path() / "quorva-pdf";
}

PdfText parse_pdf_text_layer(const std::filesystem::path& file, const Run& run, const PdfReader& reader) {
  const FileDescriptor in = try_open_regular_file(file);
  if (!in) return skipped(file, PdfTextOutcome::kErrOther, last_error().message());

  ChildResult result = run_reader(in, run, reader);
  std::string text = whole_pages(std::move(result.output));
  // Text counts for more than the ending: a crash on page 40 still gives kOkText with the 39 pages
  // before it.
  if (!trim(text).empty()) return {std::move(text), PdfTextOutcome::kOkText};
  if (result.ok()) return {std::nullopt, PdfTextOutcome::kEmpty};
  if (result.end == ChildResult::End::kExited) {
    if (result.code == pdf_protocol::kExitLocked)
      return skipped(file, PdfTextOutcome::kErrEncrypted, "locked");
    if (result.code == pdf_protocol::kExitRefused) return skipped(file, why_refused(in), "refused");
  }
  // Here end crashes, reached limits and exit codes that the protocol doesn't name, all without
  // text.
  log_warn("PDF extraction panicked for {}; treating as no text layer", file.native());
  return {std::nullopt, PdfTextOutcome::kPanic};
}

}  // namespace quorva
