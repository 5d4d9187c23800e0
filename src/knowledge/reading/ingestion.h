// The one door for reading files into the index. It sees to it that no two runs read one file at once, that
// no file of a run takes more than two minutes, and that all who read share their calls to the model.
// Any thread may call.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>

#include "knowledge/reading/file_reading.h"

namespace quorva {

inline constexpr std::chrono::seconds kPerFileBound{120};

// How a run of many files is steered. The two are never called at the same time.
struct ReadingSteps {
  enum Choice { kRead, kWordsOnly, kPassOver };
  std::function<Choice(size_t file)> starts;
  // Without an outcome for a file that was passed over.
  std::function<void(size_t file, const std::optional<IngestFileOutcome>&)> ends;
  bool are_cut_off = false;  // By a stop. Otherwise it lets files that have begun come to their end.
};

class Ingestion {
 public:
  Ingestion(Database& database, OcrService& ocr, AskModel ask);

  // Reads so many at once, beginning in their order, and returns when all have ended.
  void read_files(std::span<const std::string> paths, size_t at_once, const ReadingOrder& order,
                  const ReadingSteps& steps, const Run& run);

  // For a file that has just arrived: it waits for no batch to fill, and a stop cuts it off.
  IngestFileOutcome watcher_ingest_scope(const std::string& path, const ReadingOrder& order, const Run& run);

  // Asks no model: the card comes with the next run over its folder. Does nothing for a file that has one. A
  // stop cuts it off, too.
  IngestFileOutcome read_words(const std::string& path, const ReadingOrder& order, const Run& run);

  // Without a time limit. However many call, only a handful are read at once.
  IngestFileOutcome read_single_file(const std::string& path, const ReadingOrder& order, const Run& run);

  // Tells as usage events how text recognition went in a run that has ended. Answers what it refused.
  OcrTallies::Rejects track_reading(OcrLabel label, const ReadingTally& tally, const Run& run);

  Database& database() { return tools_.database; }
  OcrService& ocr() { return tools_.ocr; }
  LeftCards& left_cards() { return left_cards_; }

 private:
  IngestFileOutcome ingest_directory_file_task(const ReadingOrder& order, FileToRead file, const Run& run);
  IngestFileOutcome ingest_file_bounded(const ReadingOrder& order, FileToRead file, const Run& run);
  void tally_single_file(const std::string& path, const ReadingRecord& reading, const Run& run);

  CardPool cards_;
  JointWrites writes_;
  LeftCards left_cards_;
  const ReadingTools tools_;

  std::mutex mutex_;
  std::set<std::string> in_flight_;
  size_t single_files_ = 0;  // That are being read.
  std::condition_variable single_file_ended_;
  std::shared_ptr<void> single_files_report_;  // The timer that sends it.
};

}  // namespace quorva
