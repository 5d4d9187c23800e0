// The one door to language models. Whoever needs an answer asks here; which model gives it is the person's
// choice, and may change at any moment: calls under way keep the model they began with.
//
//   LLMResponse answer = service.llm_generate(request, run);
//   std::string text = service.stream_llm_generate(request, [&](std::string_view piece) { ... }, run);
//
// These throw LLMError, or Stopped as soon as the run is stopped.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "account/tokens.h"
#include "base/clock.h"
#include "json/type.h"
#include "llm/protocol/provider.h"
#include "llm/providers/byok_provider.h"
#include "llm/providers/cloud_provider.h"
#include "llm/providers/ollama_provider.h"
#include "llm/providers/org_hosted_provider.h"

namespace quorva {

// While the choice can't be read, no model is asked: it may have been one on this computer.
enum class LLMStrategy { kCloud, kLocalOllama, kLmStudio, kByok, kUnreadable };
template <>
inline constexpr auto json::names_of<LLMStrategy> =
    json::names<LLMStrategy>({{LLMStrategy::kCloud, "cloud"},
                              {LLMStrategy::kLocalOllama, "ollama"},
                              {LLMStrategy::kLocalOllama, "local"},
                              {LLMStrategy::kLmStudio, "lmstudio"},
                              {LLMStrategy::kLmStudio, "org_hosted"},
                              {LLMStrategy::kByok, "byok"},
                              {LLMStrategy::kUnreadable, "unreadable"}});

LLMStrategy parse_llm_strategy(std::string_view setting);  // What is none of these is the cloud.

class LLMService {
 public:
  explicit LLMService(Tokens& tokens);  // It knows no choice yet, see llm/settings.h.

  LLMStrategy current_llm_strategy() const { return strategy_; }
  void set_llm_strategy(LLMStrategy strategy);

  // The whole answer. When the model wants to be asked later, waits and asks again, up to three times. Where
  // it wants a pause of more than 90 seconds, this fails at once; and so do the questions of the next minute,
  // without being asked: a sort has several.
  LLMResponse llm_generate(const LLMRequest& request, const Run& run);

  // The same, handing on each piece as it arrives. Never asks twice. LM Studio answers in one
  // piece, which is only returned.
  std::string stream_llm_generate(const LLMRequest& request, const OnToken& on_token, const Run& run);

  // One try with a strategy that the caller has read before. It isn't metered.
  LLMResponse generate_with_strategy(const LLMRequest& request, LLMStrategy strategy, const Run& run);

  // The English name of the language for `is_for_people`. Set before the first question; without it they are
  // answered in English.
  std::function<std::string()> language;
  std::function<std::string()> pages;  // Their language, see with_controls_of_pages().
  std::string language_line() const;   // What ends such a prompt: nothing for English.

  std::string model_for(TaskType task) const;  // Of the present choice; empty when the service chooses it.

  // For their settings. Questions go through the functions above.
  CloudProvider cloud;
  OllamaProvider ollama;
  OrgHostedProvider lm_studio;
  ByokProvider byok;

 private:
  LLMRequest in_their_language(LLMRequest request) const;
  LLMProvider& provider_for_strategy(LLMStrategy strategy);

  template <class Ask>
  std::invoke_result_t<Ask> unless_paused(const LLMProvider& provider, const Ask& ask);

  struct Pause {
    const LLMProvider* provider;
    SteadyTime begin;
    LLMError error;
  };
  std::mutex pause_lock_;
  std::optional<Pause> pause_;  // The last long one that was asked for.
  std::atomic<LLMStrategy> strategy_ = LLMStrategy::kCloud;
};

}  // namespace quorva
