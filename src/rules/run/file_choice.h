// Which of the given files a rule takes. Runs and previews both ask here.
//
// Looking is not opening: a file is opened only when the rule asks for what is inside, and for its text only
// when no other condition has turned it down.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "base/task.h"
#include "documents/facts/file_metadata.h"
#include "rules/language/pattern_budget.h"
#include "rules/language/rule.h"
#include "rules/run/file_text.h"
#include "rules/run/own_output.h"
#include "rules/run/planned_disk.h"

namespace quorva::rules {

// With the name and the folder by which the rule judges it.
struct ChosenFile : FileMetadata {
  std::string given;
  std::string on_disk;  // Where it lies today.
};

struct FileChoice {
  // In the given order, with all that the actions need, but without their texts.
  std::vector<ChosenFile> matched;

  struct Untaken {
    std::string path;
    Sentence reason;
    bool is_missing;  // Or it is no regular file, or doesn't tell what the rule has to know.
  };
  std::vector<Untaken> untaken;

  int32_t given = 0;  // A path that is given twice counts once.
  int32_t out_of_scope = 0;
  int32_t evaluated = 0;
  int32_t read_for_text = 0;
  int32_t without_text = 0;  // Of those.
};

// The rule has to know something that stands in the file, and nobody lets us read it.
void leave_unread_file(const std::string& path, FileChoice& choice);

// Hears for each file and condition whether it held. Conditions are numbered depth first.
using ConditionListener = std::function<void(size_t condition, const FileMetadata& file, bool held)>;

// `own` and `disk` tell what the rule and earlier ones have made of the files. Throws SlowPattern and
// Stopped.
FileChoice choose_files(const Rule& rule, const std::vector<std::string>& paths, PatternBudget& budget,
                        const Run& run, const ConditionListener& listener = {}, const OwnOutputs& own = {},
                        const PlannedDisk& disk = {}, const ReadScan& read_scan = {});

}  // namespace quorva::rules
