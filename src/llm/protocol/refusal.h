// What the server of a model says when it refuses. Vendors have codes for their reasons; only what has none
// is known by its words, and only here.
#pragma once

#include <string>
#include <string_view>

#include "base/phrase.h"

namespace quorva {

struct AskedModel {
  std::string provider;  // As people know it: "OpenAI".
  std::string model;
};

// For people, in a phrase of failures.h. The body may be anything, also a web page.
Sentence meaning_of_refusal(const AskedModel& asked, int status, std::string_view body);

// What a server says in a refusal: the sentence in its JSON, or its own words when these are short. Nothing
// for a web page.
std::string sentence_in(std::string_view body);

}  // namespace quorva
