// The pages of one PDF as pictures, drawn one by one by quorva-pdf: see documents/pdf/protocol.h.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>

#include "documents/ocr/ocr_job.h"
#include "documents/ocr/scratch_folder.h"
#include "os/child_process.h"

namespace quorva {

// The helper died or talked nonsense; the text tells how.
class RasterCrash : public OcrError {
 public:
  using OcrError::OcrError;
};

class RasterTimeout : public OcrError {
 public:
  RasterTimeout() : OcrError("raster_page_timeout", "pdf render deadline exceeded") {}
};

class RasterSession {
 public:
  // A PDF that the helper refuses, or dies of, has no pages. Throws Stopped and
  // OcrError.
  RasterSession(const std::filesystem::path& pdf, const OcrJob& job);
  ~RasterSession();

  uint64_t page_count() const { return pages_; }

  // Nothing when this page can't be drawn. Throws RasterCrash, RasterTimeout and Stopped.
  std::optional<std::filesystem::path> draw(uint64_t page);

 private:
  std::string next_line(const char* key_of_crash);
  uint64_t read_handshake(const std::filesystem::path& pdf);

  const OcrJob& job_;
  const ScratchFolder scratch_;  // Before the helper, which has ended when this goes.
  std::unique_ptr<ChildConversation> helper_;
  uint64_t pages_ = 0;
};

}  // namespace quorva
