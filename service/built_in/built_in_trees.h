// Trees of folders by kind and date, among which a person can choose without a language model.
#pragma once

#include <string>

#include "service/built_in/sort_questions.h"

namespace quorva::service {

// As a model would answer: only trees that have room for the files, and at most as many as were asked for.
std::string design_trees(const TreeQuestion& question);

}  // namespace quorva::service
