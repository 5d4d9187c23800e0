// Text recognition (OCR) for the whole program. It is the dearest step of reading a file, so results are
// cached, two files are recognised at a time, and all who ask for one file share one recognition. That goes
// on when they wait no longer, and fills the cache. Any thread may call.
//
//   if (ocr_enabled(database)) text = ocr.text_of(file, OcrLabel::kSortPrep, run);
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "documents/ocr/ocr_job.h"
#include "documents/ocr/ocr_tallies.h"

namespace quorva {

class OcrService {
 public:
  explicit OcrService(Database& database, OcrPrograms programs = {});
  ~OcrService();

  // The text without personal numbers, from the cache or by recognition, for which it waits up to 120 s.
  // Nothing when the file shows none, when recognition failed, which is logged and counted, or when it still
  // runs: ocr_cache_lookup_for_file() and the two below tell which. Throws Stopped.
  std::optional<std::string> text_of(const std::filesystem::path& file, OcrLabel label, const Run& run);

  bool ocr_in_flight_contains(const std::filesystem::path& file) const;  // It waits for its turn, or has it.
  bool is_ocr_queued(const std::filesystem::path& file) const;           // It waits for its turn.

  OcrTallies& tallies() { return tallies_; }

  // For the program's end: kills what runs and blames no file for it. Returns within a moment.
  void stop();

 private:
  struct Task;
  void work();
  std::optional<std::string> ocr_file_task(const Task& task);
  std::optional<std::string> recognise(const Task& task);
  std::shared_ptr<void> wake_on_stop(const Run& run);

  Database& database_;
  const OcrPrograms programs_;
  OcrTallies tallies_;
  const Run life_;

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  std::map<std::string, std::shared_ptr<Task>> in_flight_;  // By their paths.
  std::deque<std::shared_ptr<Task>> queue_;
  std::vector<std::thread> workers_;
};

}  // namespace quorva
