// Plans a sort by kind and date, for a computer on which no language model answers. Of what the person
// wishes it understands two presets only, and it never guesses what a file is about.
#pragma once

#include <string>

#include "json/value.h"
#include "service/built_in/sort_questions.h"
#include "sort/plan/plan.h"

namespace quorva::service {

SortingResult plan_by_kind_and_date(const PlaceQuestion& question);

// The text of an answer that no model has made. Its first key says so.
std::string built_in_answer(const json::Value::Object& answer);

}  // namespace quorva::service
