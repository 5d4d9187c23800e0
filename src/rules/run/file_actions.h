// The actions of a rule on one file, while they are carried out.
//
// All its MOVEs and RENAMEs together are one move, so the file lies at its old place or at its final one
// whenever the program dies, and an undo has one step to take back. The log still has an entry for each
// action. TAGs in front of them are set right before that move, the others after it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "history/ledger/ledger_run.h"
#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

inline constexpr Phrase kNotMoved{"rules.not_moved", "{name} could not be moved: {cause}"};
inline constexpr Phrase kNotRenamed{"rules.not_renamed", "{name} could not be renamed: {cause}"};
inline constexpr Phrase kFolderNotMade{"rules.folder_not_made",
                                       "The folder {name} could not be made: {cause}"};

class FileActions {
 public:
  // `owner`: to which the file belongs, if it moves behind that one.
  FileActions(const RulePlan& plan, const PlannedFile& file, const FileActions* owner = nullptr);

  const std::string& place() const { return place_; }  // Where the file lies now.
  bool has_moved() const;
  bool is_done() const { return is_done_; }

  // The move that is still to be made. It refers to this object.
  std::optional<LedgerMove> wanted_move();
  // After a failure that the rule lets pass, another move may be wanted: the same without that action.
  void take_result(const LedgerMoveResult& result);
  void finish_in_place();  // For a file that wants no move.

  void add_to(RuleRunResult& result);  // What has been done so far: entries, counts and the move.

 private:
  // Of the MOVEs and RENAMEs that have not failed.
  std::vector<PlannedStep> open_steps(const std::optional<std::string>& real_place = {}) const;
  std::string place_beside_owner() const;
  void log_steps(const std::string& real_place);
  void log_failed_move(const LedgerMoveResult& result);

  bool has(ActionStatus status) const;  // In the log so far.
  bool set_leading_tags();              // False when one fails and ends the file's actions.
  bool set_tags_before(size_t end);
  void set_tags(size_t action);

  void log(size_t action, std::string path, ActionStatus status, json::Value::Object details);
  void log_failure(size_t action, const Sentence& error);

  const RulePlan& plan_;
  const std::vector<ReadyAction>& actions_;
  const PlannedFile& file_;
  const FileActions* const owner_;
  std::string place_;
  std::vector<std::optional<RuleActionLog>> logs_;  // Of each action that is over.
  bool is_done_ = false;
  bool is_gone_ = false;
};

}  // namespace quorva::rules
