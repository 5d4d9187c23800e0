#include "service/models/models.h"

#include <algorithm>
#include <chrono>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text.h"
#include "llm/protocol/no_model.h"
#include "llm/providers/local_servers.h"
#include "llm/providers/ollama_provider.h"
#include "llm/providers/org_hosted_provider.h"
#include "llm/settings.h"
#include "net/endpoints.h"
#include "service/http/refusal.h"

namespace quorva::service {
namespace {

constexpr std::chrono::seconds kBetweenLooks{5};

// Such models turn texts into numbers and cannot answer.
bool is_for_embeddings(std::string_view name, std::string_view family) {
  return to_lower(name).find("embed") != std::string::npos || family.find("bert") != std::string_view::npos;
}

// "gpt-oss:120b-cloud". Quorva tells people that with the service on their computer no text leaves it.
bool is_elsewhere(std::string_view name) {
  return name.ends_with("-cloud") || name.ends_with(":cloud");
}

// The one that the program uses unless somebody chooses another, or else the first.
std::optional<FoundModel> find_ollama(const Run& run) {
  std::vector<OllamaModel> models = fetch_ollama_models(std::nullopt, run);
  std::erase_if(models, [](const OllamaModel& model) {
    return is_for_embeddings(model.name, model.family) || is_elsewhere(model.name);
  });
  if (models.empty()) return std::nullopt;
  const auto usual = std::ranges::find_if(models, [](const OllamaModel& model) {
    return std::string_view(model.name).substr(0, model.name.find(':')) == kUsualOllamaModel;
  });
  const OllamaModel& model = usual == models.end() ? models.front() : *usual;
  return FoundModel{{LocalModel::Server::kOllama, model.name},
                    std::make_shared<OllamaProvider>(address_of(Endpoint::kOllama), model.name)};
}

std::optional<FoundModel> find_lm_studio(const Run& run) {
  for (const LmStudioModel& model : fetch_lmstudio_models(std::nullopt, run)) {
    if (is_for_embeddings(model.name, "")) continue;
    OrgHostedConfig config;
    config.endpoint = chat_completions_url(address_of(Endpoint::kLmStudio));
    config.model = model.name;
    return FoundModel{{LocalModel::Server::kLmStudio, model.name},
                      std::make_shared<OrgHostedProvider>(std::move(config))};
  }
  return std::nullopt;
}

std::optional<FoundModel> find_model(const Run& run) {
  for (const auto find : {find_ollama, find_lm_studio}) {
    try {
      if (auto model = find(run)) return model;
    } catch (const Error&) {
      // It doesn't run.
    }
  }
  return std::nullopt;
}

}  // namespace

LLMResponse Models::generate(const LLMRequest& request, const Run& run) {
  if (const auto model = find(run)) {
    try {
      return model->provider->generate(request, run);
    } catch (const LLMError&) {
      if (!is_gone(run)) throw;
    }
  }
  throw Refusal::in_plain_text(503, kNoModelAnswers);
}

std::string Models::stream(const LLMRequest& request, const OnToken& on_token, const Run& run) {
  bool has_begun = false;
  const OnToken hand_on = [&](std::string_view piece) {
    has_begun = true;
    on_token(piece);
  };
  const auto model = find(run);
  if (auto* const streaming = model ? dynamic_cast<StreamingProvider*>(model->provider.get()) : nullptr) {
    try {
      return streaming->stream(request, hand_on, run);
    } catch (const LLMError&) {
      if (has_begun || !is_gone(run)) throw;
    }
  }
  std::string answer = generate(request, run).content;
  hand_on(answer);
  hand_on(kStreamEnd);
  return answer;
}

std::optional<LocalModel> Models::which(const Run& run) {
  const auto found = find(run);
  return found ? std::optional(found->model) : std::nullopt;
}

std::optional<FoundModel> Models::find(const Run& run) {
  {
    std::lock_guard hold(lock_);
    if (steady_now() < look_again_) return model_;
  }
  auto model = find_model(run);
  std::lock_guard hold(lock_);
  look_again_ = steady_now() + kBetweenLooks;
  return model_ = std::move(model);
}

bool Models::is_gone(const Run& run) {
  {
    std::lock_guard hold(lock_);
    look_again_ = {};
  }
  return !is_one_there(run);
}

}  // namespace quorva::service
