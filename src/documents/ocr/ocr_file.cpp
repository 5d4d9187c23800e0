/*
 * Decides whether a file is worth recognising, and does it. A picture goes straight to Tesseract;
 * a PDF goes page by page through a helper that draws a picture, which Tesseract reads and which
 * is then removed. The loop ends early once there is enough text or the time is used up.
 */
#include "documents/ocr/ocr_file.h"

#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "documents/ocr/failure_codes.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/ocr/raster_session.h"
#include "documents/ocr/tesseract.h"
#include "documents/pdf/stamped_scan.h"
#include "documents/text/readable_types.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// The first pages tell what a document is about.
constexpr size_t kEnoughText = 4096;
// Looked at between pages only: a page that has begun is not cut short by it.
constexpr std::chrono::seconds kEnoughTime{100};

// Cuts the blank end of a page but keeps its beginning, so the first line stays indented: "  a \n"
// adds "  a".
void append_page(std::string& text, std::string_view page) {
  if (!text.empty()) text += '\f';
  const std::string_view words = trim(page);
  text.append(page.data(), words.data() + words.size());
}

// When the helper fails midway, the pages before it stay.
std::optional<std::string> ocr_pdf(const fs::path& pdf, const std::string& languages, const OcrJob& job) {
  RasterSession session(pdf, job);
  const SteadyTime begin = steady_now();
  std::string text;
  uint64_t page = 0;
  try {
    for (bool has_read = false; page < session.page_count(); ++page) {
      // Pages that could not be drawn do not count as read, so neither limit ends the loop before
      // one page went to Tesseract.
      if (has_read && (text.size() >= kEnoughText || steady_now() - begin >= kEnoughTime)) break;
      const auto picture = session.draw(page);
      if (!picture) continue;
      if (const auto found = run_tesseract(*picture, languages, job)) append_page(text, *found);
      std::error_code goes_with_its_folder;
      fs::remove(*picture, goes_with_its_folder);
      has_read = true;
    }
  } catch (const RasterTimeout&) {
    log_warn("pdf raster page {} deadline exceeded for {}", page, pdf.native());
    // Pages already read outweigh the timeout, so it reaches the caller only when there is no
    // text.
    if (text.empty()) throw;
  } catch (const RasterCrash& crash) {
    log_warn("pdf raster helper crashed on page {} of {} ({}) — keeping {} harvested bytes", page,
             pdf.native(), crash.what(), text.size());
    // The crash goes no further than this, so it has to be counted here.
    job.tallies.ocr_failure_code(job.context, crash.key);
  }
  return non_blank_text(std::move(text));
}

}  // namespace

bool needs_recognition(const fs::path& file, const std::optional<std::string>& text) {
  return is_ocr_candidate(file.native()) &&
         (!text || text->size() < kLeastText || is_stamped_scan(file, *text));
}

std::optional<std::string> ocr_file(const fs::path& file, const std::vector<std::string>& languages,
                                    const OcrJob& job) {
  if (!is_ocr_candidate(file.native())) return std::nullopt;
  const std::string codes = tesseract_languages(languages, job.programs.assets);
  return extension_key(file) == "pdf" ? ocr_pdf(file, codes, job) : run_tesseract(file, codes, job);
}

}  // namespace quorva
