/*
 * Adds a model's work to a run in quarters of a token, so that estimates and a provider's counts
 * share one unit.
 */
#include "llm/protocol/usage.h"

#include <algorithm>

namespace quorva {
namespace {

constexpr uint64_t kToken = 4;  // Quarters.

}  // namespace

void meter_add_text(const Run& run, std::string_view text) {
  const auto count = [&](auto fits) { return static_cast<uint64_t>(std::ranges::count_if(text, fits)); };
  const uint64_t ascii = count([](unsigned char byte) { return byte < 0x80; });
  // Bytes from 0x80 to 0xBF only continue a UTF-8 character. "aé" counts 1 + 4 = 5 quarters.
  const uint64_t others = count([](unsigned char byte) { return byte >= 0xC0; });  // The first of its bytes.
  run.add_usage(ascii + kToken * others);
}

void meter_add_prompts(const Run& run, const LLMRequest& request) {
  meter_add_text(run, request.system_prompt);
  meter_add_text(run, request.user_prompt);
}

void meter_add_reply(const Run& run, const LLMRequest& request, const LLMResponse& response) {
  // Widened before adding, so two 32-bit counts can't overflow. A sum of 0 leads to the estimate.
  const uint64_t tokens = uint64_t{response.tokens_used.input} + response.tokens_used.output;
  if (tokens > 0) return run.add_usage(kToken * tokens);
  meter_add_prompts(run, request);
  meter_add_text(run, response.content);
}

}  // namespace quorva
