// One file's way into the index: its text is taken out or recognised, scrubbed and cut, a model writes its
// card, and all of it is stored in one transaction. The words are stored also when no card comes, so that the
// search needs no model; such a file is read again until one does.
#pragma once

#include <optional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"
#include "db/engine/joint_writes.h"
#include "documents/ocr/ocr_service.h"
#include "knowledge/cards/card_pool.h"
#include "knowledge/reading/left_cards.h"
#include "knowledge/reading/outcome.h"

namespace quorva {

struct ReadingTools {
  Database& database;
  OcrService& ocr;
  CardPool& cards;
  JointWrites& writes;
  LeftCards& left_cards;
};

// What all files of a run have in common.
struct ReadingOrder {
  OcrLabel label = OcrLabel::kOther;
  std::string device_id;
  CustomKinds custom_kinds;
};

struct FileToRead {
  std::string path;
  bool wants_card = true;
  const CardPool::Crew* crew = nullptr;
  std::optional<SteadyTime> deadline;  // When its run will be stopped.
  bool trusts_index = false;           // Words that are stored and only lack a card are not read again.
};

// Blocks, and never throws. A run that is stopped gives TimedOut.
IngestFileOutcome ingest_file_into_graph(const ReadingTools& tools, const ReadingOrder& order,
                                         const FileToRead& file, const Run& run);

}  // namespace quorva
