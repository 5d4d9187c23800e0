// Runs a Space's rules on a file that has arrived or changed. Most files must not be touched, so a chain of
// tests comes first, the cheapest in front. For one thread, which may have to wait for an undo or for another
// run of rules.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "documents/ocr/ocr_service.h"
#include "os/folder_listings.h"
#include "rules/run/automation_guard.h"
#include "spaces/list/space_state.h"
#include "spaces/on_change/bursts.h"
#include "spaces/on_change/leftovers.h"
#include "spaces/on_change/loop_table.h"
#include "spaces/on_change/memos.h"
#include "spaces/on_change/notices.h"
#include "spaces/on_change/reports.h"
#include "spaces/on_change/unfinished_files.h"

namespace quorva::spaces {

struct ChangedFile {
  Space space;  // As it was when the file's turn came.
  std::string path;
  FileFacts facts;
  bool is_new = false;  // Whatever lay there before has left, and was another file.
};

// Whether the program has put that very file there. It may have gone by the path without symlinks.
bool is_own_placing(const std::string& path, const FileFacts& facts);
// Whether the program has moved that very file there, or away from there before: then an undo or the person
// has put it back. By History, which also knows it after a restart.
bool was_put_back(Database& db, const std::string& path);

class OnChangeAutomations {
 public:
  OnChangeAutomations(Database& db, OcrService& ocr, const SpaceState& spaces,
                      rules::AutomationGuards& guards, Events& events, WatcherNotices& notices);

  void hand_leftovers_to(LeftoverTaker taker) { ai_step_ = std::move(taker); }

  enum class Outcome {
    kDone,
    kPutOff,      // Nothing was done, and it shall come again.
    kTargetAway,  // It stays, and the person sends the rules to it once more.
  };
  // Afterwards `file` tells where it lies now.
  [[nodiscard]] Outcome automations_after_event(ChangedFile& file, const Run& run);
  // Whether they would work with what a model finds in this file.
  bool need_reading(const ChangedFile& file, const Run& run);

  // Whether the Space's rules would run on it, had it just come. From any thread.
  bool may_run_on(const ChangedFile& file) const { return !reason_to_skip(file, false); }

  std::vector<AutomationRan> early_news() { return reports_.early_news(); }  // From any thread.

 private:
  Outcome run_on_change_automations(ChangedFile& file, const Run& run);
  std::optional<SkipReason> reason_to_skip(const ChangedFile& file, bool has_ai_step) const;
  bool keeps_returning(const ChangedFile& file, const PlacedFileIdentity& identity, const Run& run);
  std::optional<rules::RulesRunResult> run_guarded(const ChangedFile& file,
                                                   const std::vector<std::string>& rule_ids, const Run& run);
  bool is_as_it_was(const ChangedFile& file, const Run& run);
  uint32_t note_moves(const rules::RulesRunResult& ran, const std::optional<PlacedFileIdentity>& identity);
  void give_first_notice(const ChangedFile& file, const rules::RulesRunResult& ran, const Run& run);

  Database& db_;
  OcrService& ocr_;
  const SpaceState& spaces_;
  rules::AutomationGuards& guards_;
  WatcherNotices& notices_;
  LeftoverTaker ai_step_;
  OnChangeReports reports_;
  Bursts bursts_;
  UnfinishedFiles unfinished_;
  FolderListings listings_;
  RulesRanMemo rules_ran_;
  AutomationLoopTable loops_;
};

}  // namespace quorva::spaces
