/*
 * Draws the pages of a PDF through a helper process, with which it exchanges single lines. The
 * constructor starts the helper on a scratch folder and reads its handshake, which gives the
 * number of pages; draw() then asks for one page at a time and answers the path of its picture.
 * When no line comes, next_line() turns the way the helper ended into Stopped, RasterTimeout or
 * RasterCrash.
 */
#include "documents/ocr/raster_session.h"

#include <algorithm>
#include <cerrno>

#include "base/log.h"
#include "base/number_text.h"
#include "base/text.h"
#include "documents/ocr/failure_codes.h"
#include "documents/pdf/protocol.h"
#include "json/value.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

OcrError no_helper() {
  return {"pdfium_missing", "pdfium library not available"};
}

// The line is shortened and quoted as JSON, so that a garbled answer can neither flood the message
// nor break its line.
RasterCrash misunderstanding(const char* what, std::string_view line) {
  return {"raster_protocol", fmt::format("{} {}", what, json::json_quote_text(first_characters(line, 200)))};
}

// Keeps to a few fixed words plus the number: EACCES, 13 on Linux, gives "PermissionDenied (os
// error 13)".
std::string unreadable_detail(std::optional<int> code) {
  if (!code) return "Other";
  const char* const kind = *code == ENOENT                     ? "NotFound"
                           : *code == EACCES || *code == EPERM ? "PermissionDenied"
                           : *code == EISDIR                   ? "IsADirectory"
                                                               : "Other";
  return fmt::format("{} (os error {})", kind, *code);
}

std::unique_ptr<ChildConversation> start_helper(const fs::path& pdf, const fs::path& scratch,
                                                const OcrJob& job) {
  try {
    return std::make_unique<ChildConversation>(
        ChildCommand{.words = {job.programs.raster, "--pdf-raster", pdf, scratch, job.programs.assets},
                     .memory_limit = kReaderMemory},
        job.run);
  } catch (const ChildStartError& error) {
    // A helper program that is not there counts the same as one that reports its library missing.
    if (error.code == ENOENT) throw no_helper();
    throw OcrError("raster_spawn_failed", "pdf raster helper spawn failed", error.code);
  }
}

}  // namespace

RasterSession::RasterSession(const fs::path& pdf, const OcrJob& job)
    : job_(job), helper_(start_helper(pdf, scratch_.path(), job)) {
  // An exception that leaves the constructor skips the destructor, so no "Q" is sent then; only
  // the members are destroyed.
  try {
    pages_ = read_handshake(pdf);
  } catch (const RasterTimeout&) {
    log_warn("pdf raster helper sent no handshake for {}; killed", pdf.native());
    throw OcrError("raster_handshake_timeout", "raster_handshake_timeout");
  } catch (const RasterCrash& crash) {
    log_warn("pdf raster helper crashed opening {} ({})", pdf.native(), crash.what());
    job.tallies.ocr_failure_code(job.context, crash.key);
    // The session still comes into being after this crash. The destructor finds no helper and has
    // nobody to take leave of.
    helper_.reset();
  }
}

RasterSession::~RasterSession() {
  if (!helper_) return;
  helper_->say("Q");
  helper_->answer(std::chrono::seconds(2));  // None comes: this waits for its end.
}

std::string RasterSession::next_line(const char* key_of_crash) {
  // Without a line the conversation is over, and ending() tells why. A stop and a timeout are
  // sorted out first, so that only an end of the helper's own counts as a crash.
  if (const auto line = helper_->answer(job_.programs.step_limit)) return std::string(trim(*line));
  const ChildResult& ending = helper_->ending();
  if (ending.end == ChildResult::End::kStopped) throw Stopped();
  if (ending.end == ChildResult::End::kOutOfTime) throw RasterTimeout();
  const char* const kind = ending.end == ChildResult::End::kExited ? "exit" : "sig";
  // Gives keys such as "raster_crash_page.sig9" or "raster_crash_open.exit1". The tallies group
  // them by the part before the dot.
  throw RasterCrash(fmt::format("{}.{}{}", key_of_crash, kind, ending.code),
                    "child exited: " + ending.exit_text());
}

uint64_t RasterSession::read_handshake(const fs::path& pdf) {
  const std::string line = next_line("raster_crash_open");
  if (line == "NOPDFIUM") throw no_helper();
  if (line == "BADPDF") {
    log_debug("pdfium could not open {}", pdf.native());
    // No pages means that ocr_pdf() never enters its loop: the file shows no text, and no failure
    // is counted.
    return 0;
  }
  if (line == "IOERR" || line.starts_with("IOERR ")) {
    // A bare "IOERR" is five characters long, so substr(5) is empty and gives no code; "IOERR 13"
    // gives 13.
    const auto code = parse_number<int>(trim(line.substr(5)));
    log_debug("pdf raster helper could not open {} (os error {})", pdf.native(),
              code ? std::to_string(*code) : "");
    throw job_.refusal("pdf_unreadable_io", unreadable_detail(code));
  }
  const auto pages = line.starts_with("PAGES ") ? parse_number<uint64_t>(line.substr(6)) : std::nullopt;
  if (!pages) throw misunderstanding("unexpected handshake", line);
  // The helper's number is capped, so a huge document counts only its first pages.
  return std::min(*pages, pdf_protocol::kMostRasterPages);
}

std::optional<fs::path> RasterSession::draw(uint64_t page) {
  helper_->say(fmt::format("R {}", page));
  const std::string line = next_line("raster_crash_page");
  // The answer must name the page that was asked for. After "R 3", "OK 3" gives page-3.png and
  // "SKIP 3" gives nothing, while "OK 2" throws, lest the picture of another page be taken for
  // this one.
  if (line == fmt::format("OK {}", page)) return scratch_.path() / fmt::format("page-{}.png", page);
  if (line == fmt::format("SKIP {}", page)) return std::nullopt;
  throw misunderstanding("protocol desync:", line);
}

}  // namespace quorva
