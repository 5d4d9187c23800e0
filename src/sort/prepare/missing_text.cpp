/*
 * Gives each file that should have text but shows none a reason in words, stored in its facts as
 * "noText". Notes left by earlier reading decide where they can; otherwise the file itself is
 * opened, which is slow and therefore limited. has_no_text reads the same fact back, so its answer
 * depends on tell_missing_text having run before.
 */
#include "sort/prepare/missing_text.h"

#include <string>

#include "base/error.h"
#include "base/text.h"
#include "documents/pdf/pdf_text.h"
#include "documents/text/compound_file.h"
#include "documents/text/file_text.h"
#include "documents/text/readable_types.h"

namespace quorva {
namespace {

constexpr size_t kMostOpened = 50;  // A folder full of scans would take long.
// Doubles as a marker: has_no_text compares with it, so that a file nobody has looked into doesn't
// count as one without text.
constexpr const char* kUnread = "not read yet";

// Nothing for a file that opens: it may hold a picture of a text.
const char* why_locked(const std::string& path, const Run& run) {
  constexpr const char* kLocked = "locked with a password";
  constexpr const char* kBroken = "does not open, may be damaged";
  try {
    // PDFs report their state as an outcome, while for other types a thrown Error tells that they
    // don't open.
    if (!to_lower(path).ends_with(".pdf")) {
      (void)extract_text(path, run);
      return nullptr;
    }
    const PdfTextOutcome outcome = pdf_text_guarded(path, run).outcome;
    const bool does_open = outcome == PdfTextOutcome::kOkText || outcome == PdfTextOutcome::kEmpty;
    return does_open ? nullptr : outcome == PdfTextOutcome::kErrEncrypted ? kLocked : kBroken;
  } catch (const Error& error) {
    return error.is(kNeedsPassword) ? kLocked : kBroken;
  }
}

}  // namespace

void tell_missing_text(std::span<InputFile> files, const FileContexts& contexts, const Run& run) {
  size_t opened = 0;
  for (InputFile& file : files) {
    auto* const facts = file.facts().get<json::Value::Object>();
    if (!facts || !is_text_extractable(file.path()) || context_of(file, contexts) || goes_by_name_alone(file))
      continue;
    const std::string_view reason = text_of(file.facts(), "readinessReason");
    const bool was_tried = reason == "read_failed", is_needed = file.flag("contentRequired", false);
    const char* why = nullptr;
    if (reason == "empty_or_too_large") {
      // These two cases are settled by the size alone and use up none of the kMostOpened tries.
      why = file.facts().count_at("/size") == 0 ? "empty file" : "too large to read";
    } else if ((was_tried || (is_needed && reason == "not_read")) && opened++ < kMostOpened) {
      // The count rises only for files that qualify, as && stops before it for the others. From
      // the 51st on nothing is opened, and the lines below choose a vaguer reason: "no words
      // found…" after a failed read, "not read yet" for needed content.
      why = why_locked(std::string(file.path()), run);
    }
    // Reached with no reason when the file did open, or when the limit was used up.
    if (!why && was_tried) why = "no words found, may be locked or damaged";
    if (!why && is_needed) why = kUnread;
    if (why) (*facts)["noText"] = why;
  }
}

bool has_no_text(const InputFile& file) {
  const std::string_view why = text_of(file.facts(), "noText");
  return !why.empty() && why != kUnread;
}

}  // namespace quorva
