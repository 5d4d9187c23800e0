// In-flight markers: a small file for each PDF that is being read. One that is still there at the next start
// names a PDF that was being read when Quorva died. Nothing here throws; without markers reading goes on.
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <vector>

#include "db/index/pdf_crashes.h"

namespace quorva {

class PdfMarkers {
 public:
  explicit PdfMarkers(std::filesystem::path folder);  // Makes it.

  struct Suspect {
    PdfVersion pdf;
    int64_t deaths = 0;  // How many processes left a marker for it.
  };
  std::vector<Suspect> take_left_markers() const;

  [[nodiscard]] std::shared_ptr<void> mark(const PdfVersion& pdf);  // Until the returned handle goes.

  // At a clean end, which is no file's fault: removes this process's markers, and writes none any more.
  void sweep();
  bool is_swept() const { return exiting_; }

 private:
  const std::filesystem::path folder_;
  std::atomic<uint64_t> counter_ = 0;
  std::atomic<bool> exiting_ = false;
};

}  // namespace quorva
