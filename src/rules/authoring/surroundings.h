// What a model has to know to write a rule: what day it is, what the files are called, and which folders
// there are.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "documents/ocr/ocr_service.h"

namespace quorva::rules {

struct KnownFiles {
  // What a file begins with. Empty while the person lets no model see contents.
  std::function<std::string(const std::string& file)> first_words;
  // The newest that Quorva has read, wherever they lie: they tell the languages of the person's papers.
  std::vector<std::string> read;
};
KnownFiles known_files(Database& db, OcrService& ocr, const Run& run);

// Of the folder that the rule is for, and of those of the person's own ("Documents") that the wish names.
std::string surroundings(const std::string& wish, const std::optional<std::string>& folder,
                         const KnownFiles& known);

}  // namespace quorva::rules
