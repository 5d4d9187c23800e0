// What a model has to know to write a rule: what day it is, what the files are called, and which folders
// there are.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"
#include "documents/ocr/ocr_service.h"

namespace quorva::rules {

// What a file begins with. Empty while the person lets no model see contents.
using FirstWords = std::function<std::string(const std::string& file)>;
FirstWords first_words_of(Database& db, OcrService& ocr, const Run& run);

// Of the folder that the rule is for, and of those of the person's own ("Documents") that the wish names.
std::string surroundings(const std::string& wish, const std::optional<std::string>& folder,
                         const FirstWords& first_words);

}  // namespace quorva::rules
