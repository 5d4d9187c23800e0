// The refusal of Quorva's service on a computer where no model server runs. Features that can do without a
// model tell it from other failures: asking again is of no use.
#pragma once

#include <string_view>

namespace quorva {

inline constexpr const char* kNoModelAnswers =
    "No language model answers on this computer. Choose a provider in Settings.";

// The sentence is all that the service sends, and providers put their own words in front of it.
inline bool says_no_model_answers(std::string_view error) {
  return error.find(kNoModelAnswers) != std::string_view::npos;
}

}  // namespace quorva
