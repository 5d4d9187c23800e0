// How a model is asked for the cards of several files at once.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "knowledge/cards/card.h"
#include "llm/protocol/request.h"

namespace quorva {

// All that the model sees of a file.
struct CardFile {
  std::string name;
  std::string type;     // Its extension.
  std::string excerpt;  // Scrubbed of personal numbers.
  uint64_t size = 0;
};

// The first 2,400 and the last 1,600 bytes, cut between words, with "[...]" for the rest. Letters are signed
// at their end.
std::string head_tail_excerpt(std::string_view text);

// With spaces for control characters: a line break in a file's name could begin another file's block.
std::string on_one_line(std::string_view name);

// Hints are a JSON list of kinds. Anything else counts as none.
CustomKinds parse_extraction_hints(const std::optional<std::string>& hints);

LLMRequest card_request(std::span<const CardFile> files, const CustomKinds& kinds);

}  // namespace quorva
