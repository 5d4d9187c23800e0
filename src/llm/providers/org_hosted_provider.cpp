/*
 * Turns a request into a chat completion for a server that speaks OpenAI's format, and the reply
 * into an LLMResponse. generate() copies the configuration under the lock, posts the body, posts
 * it once more without the JSON format if the server answers 400, and then turns bad statuses into
 * errors. The lock guards only the configuration, so settings can be replaced while a question is
 * under way.
 */
#include "llm/providers/org_hosted_provider.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "llm/protocol/chat_completion.h"
#include "llm/protocol/limits.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr HttpLimits kLimits = model_limits({.connect = 180s, .total = 180s});
constexpr const char* kServer = "LM Studio";
constexpr std::string_view kAnyKey = "lm-studio";  // Some servers want to see a key, but any will do.

// The try covers the whole body: a send that fails with HttpError leaves here as what
// no_response_error() makes of it. A bad status doesn't throw here, since generate() has to see
// the 400.
HttpResponse post(const OrgHostedConfig& config, const OpenAIChatRequest& body, const Run& run) try {
  HttpRequest post = json_post(config.endpoint, json::to_json_string(body));
  post.headers.push_back(bearer(config.api_key.empty() ? kAnyKey : config.api_key));
  post.limits = kLimits;
  return send(post, run);
} catch (const HttpError& error) {
  throw no_response_error(error, kServer);
}

// Slashes go first, because "host:1234/v1/" doesn't end in "/v1" until its slash is gone; then
// "host:1234" is left.
std::string server_address(std::string_view host) {
  while (host.ends_with('/')) host.remove_suffix(1);
  while (host.ends_with("/v1")) host.remove_suffix(3);
  return std::string(host);
}

}  // namespace

std::string chat_completions_url(std::string_view host) {
  return server_address(host) + "/v1/chat/completions";
}

std::string lm_studio_models_url(std::string_view host) {
  return server_address(host) + "/v1/models";
}

OrgHostedProvider::OrgHostedProvider(OrgHostedConfig config) : config_(std::move(config)) {}

bool OrgHostedProvider::is_available(const Run&) {
  return !config().endpoint.empty();
}

LLMResponse OrgHostedProvider::generate(const LLMRequest& request, const Run& run) {
  // One copy for the whole call, so that address, key and model belong together even if the
  // settings change between the two posts.
  const OrgHostedConfig config = this->config();
  if (config.request_format != "openai") {
    throw LLMError(LLMError::kProviderUnavailable,
                   fmt::format("Unsupported request format: {}. Only 'openai' is currently supported.",
                               config.request_format));
  }
  if (config.endpoint.empty()) throw LLMError(LLMError::kProviderUnavailable, "No endpoint configured");

  OpenAIChatRequest body{.model = config.model,
                         .messages = {{"system", request.system_prompt}, {"user", request.user_prompt}},
                         .max_tokens = std::min(request.max_tokens, config.max_tokens),
                         .temperature = request.temperature};
  if (request.wants_json()) body.response_format.emplace();

  HttpResponse response = post(config, body, run);
  // Only a question that wanted JSON is repeated, and only once. The checks below judge the last
  // response.
  if (response.status() == 400 && body.response_format) {
    body.response_format.reset();  // Not every server knows it.
    response = post(config, body, run);
  }
  if (response.status() == 429)
    throw too_many_requests_error(response.header("Retry-After"), response.text_if_readable());
  if (!response.ok())
    throw request_failed_error(response.status(), response.text_if_readable(), {kServer, config.model});

  // A reply without usage counts as zero tokens, and one without choices is no error.
  OpenAIChatResponse reply = read_reply<OpenAIChatResponse>(response);
  const OpenAIUsage usage = reply.usage.value_or(OpenAIUsage{});
  return {reply.choices.empty() ? "" : std::move(reply.choices[0].message.content),
          {usage.prompt_tokens, usage.completion_tokens},
          std::string(name())};
}

void OrgHostedProvider::set_org_hosted_config(OrgHostedConfig config) {
  std::lock_guard hold(lock_);
  config_ = std::move(config);
}

OrgHostedConfig OrgHostedProvider::config() const {
  std::lock_guard hold(lock_);
  return config_;
}

}  // namespace quorva
