// Reads the files that arrive or change into the index, unless a cheaper test says that there is no need.
// Only one thread reads; any may call the others.
#pragma once

#include <string>
#include <vector>

#include "knowledge/reading/ingestion.h"
#include "spaces/on_change/automations.h"
#include "spaces/watching/index_changes.h"

namespace quorva::spaces {

class FileIndexing {
 public:
  FileIndexing(Ingestion& ingestion, const SpaceState& spaces, std::string device_id)
      : ingestion_(ingestion), db_(ingestion.database()), spaces_(spaces), device_id_(std::move(device_id)) {}

  enum class Outcome {
    kIndexed,  // Without a model only its words.
    kNotIndexed,
    kOnlyTouched,  // It has a new time and the old contents, so it has not changed.
  };
  // Nothing for a file that is to be read.
  std::optional<Outcome> index_without_reading(const ChangedFile& file);
  // Of a file in the index: its words are known, and a model has yet to say what they are about.
  bool lacks_card(const ChangedFile& file);
  Outcome read(const ChangedFile& file, const Run& run);  // Takes at most two minutes.
  // Also of what can't be read, such as songs.
  void learn_names(const Space& space, const std::vector<std::string>& paths);
  void forget(const std::string& path) { forget_file(ingestion_, path); }

  void watcher_outcome_analytics(const Run& run);  // Tells how reading has gone since the last call.

 private:
  std::optional<Outcome> outcome_without_reading(const ChangedFile& file);
  bool is_indexable(const ChangedFile& file);
  bool adopt_time_of_same_content(const ChangedFile& file);
  bool wants_reading(const ChangedFile& file);
  bool read_whole(const ChangedFile& file, const Run& run);
  bool give_row_its_space(const ChangedFile& file, bool has_no_words);

  Ingestion& ingestion_;
  Database& db_;
  const SpaceState& spaces_;
  const std::string device_id_;
  ReadingTally tally_;
};

}  // namespace quorva::spaces
