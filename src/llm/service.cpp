/*
 * Sends a question to the provider of the present strategy and deals with rate limits around it.
 * llm_generate() picks the provider, unless_paused() refuses at once while a long pause is
 * remembered for it, and ask_patiently() sits out shorter waits and meters the answer. Streaming
 * takes the same path, but without retries where the provider can stream. The provider is picked
 * once per call, so a change of strategy doesn't touch a call under way.
 */
#include "llm/service.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "base/log.h"
#include "llm/language.h"
#include "llm/protocol/usage.h"
#include "net/endpoints.h"
#include "net/retry_after.h"

namespace quorva {
namespace {

constexpr uint32_t kMostRetries = 3;
constexpr uint32_t kLongestWait = 30;  // Seconds, times the number of the try.
constexpr std::chrono::minutes kPauseIsRemembered{1};

bool wants_long_pause(const LLMError& error) {
  return error.kind == LLMError::kRateLimited && RetryAfter{error.retry_after}.is_too_long();
}

// Asks up to four times: once, and then kMostRetries more. A wait that was told is kept as it is;
// otherwise it is capped and grows with each try, so 40 seconds become 30, 60 and 90. Other errors
// and too long pauses go straight to the caller.
LLMResponse ask_patiently(LLMProvider& provider, const LLMRequest& request, const Run& run) {
  for (uint32_t attempt = 1;; ++attempt) {
    uint32_t wait = 0;
    try {
      LLMResponse response = provider.generate(request, run);
      meter_add_reply(run, request, response);
      return response;
    } catch (const LLMError& error) {
      if (error.kind != LLMError::kRateLimited || attempt > kMostRetries || wants_long_pause(error)) throw;
      wait = error.is_wait_told ? error.retry_after : std::min(error.retry_after, kLongestWait) * attempt;
    }
    log_warn("Rate limited, retrying in {}s (attempt {}/{})", wait, attempt, kMostRetries);
    if (!run.wait_for(std::chrono::seconds(wait))) throw Stopped();
  }
}

}  // namespace

LLMStrategy parse_llm_strategy(std::string_view setting) {
  const json::Name* const name = json::type_of<LLMStrategy>.find(setting);
  return name ? static_cast<LLMStrategy>(name->value) : LLMStrategy::kCloud;
}

LLMService::LLMService(Tokens& tokens)
    : cloud(tokens), ollama(address_of(Endpoint::kOllama), ""), lm_studio({}), byok({}) {}

// Forgets the pause even when the strategy stays the same, so the next question is really sent.
void LLMService::set_llm_strategy(LLMStrategy strategy) {
  const std::lock_guard hold(pause_lock_);
  strategy_ = strategy;
  pause_.reset();
}

LLMResponse LLMService::llm_generate(const LLMRequest& request, const Run& run) {
  LLMProvider& provider = provider_for_strategy(strategy_);
  return unless_paused(provider, [&] { return ask_patiently(provider, in_their_language(request), run); });
}

std::string LLMService::stream_llm_generate(const LLMRequest& question, const OnToken& on_token,
                                            const Run& run) {
  const LLMRequest request = in_their_language(question);
  LLMProvider& provider = provider_for_strategy(strategy_);
  auto* const streaming = dynamic_cast<StreamingProvider*>(&provider);
  // This has to come before meter_add_prompts(): ask_patiently() meters the request together with
  // its answer.
  if (!streaming)
    return unless_paused(provider, [&] { return ask_patiently(provider, request, run).content; });

  meter_add_prompts(run, request);
  const auto hand_on = [&](std::string_view piece) {
    meter_add_text(run, piece);
    on_token(piece);
  };
  return unless_paused(provider, [&] { return streaming->stream(request, hand_on, run); });
}

// Remembers a long pause for one minute: after one at second 0, a question at second 59 fails with
// a copy of that error, and one at second 60 is asked. Refusals are thrown outside the try, so
// they don't renew the minute.
template <class Ask>
std::invoke_result_t<Ask> LLMService::unless_paused(const LLMProvider& provider, const Ask& ask) {
  {
    // Released before ask() runs: the handler below locks the same mutex, and set_llm_strategy()
    // would otherwise wait for the whole answer.
    const std::lock_guard hold(pause_lock_);
    if (pause_ && pause_->provider == &provider && steady_now() - pause_->begin < kPauseIsRemembered)
      throw LLMError(pause_->error);
  }
  try {
    return ask();
  } catch (const LLMError& error) {
    if (wants_long_pause(error)) {
      const std::lock_guard hold(pause_lock_);
      pause_.emplace(Pause{&provider, steady_now(), error});
    }
    throw;
  }
}

LLMResponse LLMService::generate_with_strategy(const LLMRequest& request, LLMStrategy strategy,
                                               const Run& run) {
  return provider_for_strategy(strategy).generate(request, run);
}

std::string LLMService::language_line() const {
  const std::string name = language ? language() : "English";
  if (name == "English") return "";
  return fmt::format(
      "\n\nWrite all texts that the user reads, also the names of new folders, in {}. Field names, "
      "placeholders and names from the question stay as they are.",
      name);
}

// Works on its own copy. The language line is added first, so that it passes through
// with_controls_of_pages() too.
LLMRequest LLMService::in_their_language(LLMRequest request) const {
  if (request.is_for_people) request.system_prompt += language_line();
  for (std::string* prompt : {&request.system_prompt, &request.user_prompt})
    if (pages) *prompt = with_controls_of_pages(std::move(*prompt), pages());
  return request;
}

std::string LLMService::model_for(TaskType task) const {
  switch (strategy_) {
    case LLMStrategy::kLocalOllama:
      return ollama.model();
    case LLMStrategy::kLmStudio:
      return lm_studio.config().model;
    case LLMStrategy::kByok: {
      const ByokConfig config = byok.config();
      return std::string(name_of(config.provider)) + "/" + byok_model_for_task(config, task);
    }
    default:
      return "";
  }
}

// Without a default, a compiler can warn when a new strategy has no case.
LLMProvider& LLMService::provider_for_strategy(LLMStrategy strategy) {
  switch (strategy) {
    case LLMStrategy::kLocalOllama:
      return ollama;
    case LLMStrategy::kLmStudio:
      return lm_studio;
    case LLMStrategy::kByok:
      return byok;
    case LLMStrategy::kUnreadable:
      throw LLMError(LLMError::kProviderUnavailable, "the choice can't be read", kModelChoiceUnreadable);
    case LLMStrategy::kCloud:
      break;
  }
  return cloud;
}

}  // namespace quorva
