#include "llm/providers/ollama_provider.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "llm/protocol/limits.h"
#include "llm/protocol/streamed_lines.h"
#include "llm/providers/ollama_messages.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

// A large model may take its time, also to load.
constexpr HttpLimits kPatient = model_limits({.connect = 1800s, .total = 1800s});

// What a stream has said.
struct Streamed {
  std::string answer;
  std::string thinking;
  std::string failure;
  std::optional<json::Value> end;  // The line that ends it; nothing when it broke off.
};

Streamed read_stream(HttpResponse& response, const OnToken& on_token) try {
  Streamed said;
  StreamedLines lines(response);
  while (const auto text = lines.next_line()) {
    std::optional<json::Value> line = json::parse_if_json(*text);
    if (!line || !line->find("response")) lines.keep(*text);
    if (!line) continue;
    if (const std::string* piece = line->text_at("/response"); piece && !piece->empty()) {
      said.answer += *piece;
      on_token(*piece);
    }
    if (const std::string* thought = line->text_at("/thinking")) said.thinking += *thought;
    if (const std::string* failure = line->text_at("/error")) said.failure = *failure;
    if (const json::Value* done = line->find("done"); done && *done == json::Value(true)) {
      said.end = std::move(line);
      break;
    }
  }
  if (!said.end && said.answer.empty() && said.thinking.empty() && said.failure.empty())
    throw lines.no_answer();
  return said;
} catch (const HttpError& error) {
  throw no_response_error(error);
}

}  // namespace

uint32_t ollama_context_size(uint32_t max_tokens, size_t prompt_bytes) {
  const uint32_t need = max_tokens + static_cast<uint32_t>(prompt_bytes / 3) + 256;
  for (const uint32_t size : {4096u, 8192u, 16384u}) {
    if (need <= size) return size;
  }
  return 32768;
}

std::string pick_ollama_answer(std::string response, std::string_view thinking, bool json_mode) {
  if (!json_mode || !trim(response).empty()) return response;
  const std::string_view thought = trim(thinking);
  return thought.starts_with('{') || thought.starts_with('[') ? std::string(thought) : response;
}

OllamaProvider::OllamaProvider(std::string host, std::string model)
    : host_(std::move(host)), model_(std::move(model)) {}

bool OllamaProvider::is_available(const Run& run) {
  try {
    return send({.url = host_, .limits = {.connect = 5s, .total = 5s}}, run).ok();
  } catch (const HttpError&) {
    return false;
  }
}

LLMResponse OllamaProvider::generate(const LLMRequest& request, const Run& run) {
  HttpResponse response = ask(request, false, run);
  OllamaGenerateResponse reply = read_reply<OllamaGenerateResponse>(response);
  record_ollama_speed(reply.eval_count, reply.eval_duration);
  if (request.wants_json() && reply.done_reason == "length") {
    throw truncated_error(name(), request.max_tokens);
  }
  return {pick_ollama_answer(std::move(reply.response), reply.thinking.value_or(""), request.wants_json()),
          {reply.prompt_eval_count.value_or(0), reply.eval_count.value_or(0)},
          std::string(name())};
}

std::string OllamaProvider::stream(const LLMRequest& request, const OnToken& on_token, const Run& run) {
  HttpResponse response = ask(request, true, run);
  Streamed said = read_stream(response, on_token);
  if (said.end) {
    record_ollama_speed(said.end->count_at("/eval_count"), said.end->count_at("/eval_duration"));
    const std::string* reason = said.end->text_at("/done_reason");
    if (request.wants_json() && reason && *reason == "length") {
      throw truncated_error(name(), request.max_tokens);
    }
  }
  if (said.answer.empty()) {
    said.answer = pick_ollama_answer("", said.thinking, request.wants_json());
    if (!said.answer.empty()) {
      log_info("Ollama: the answer arrived in the thinking field ({} chars); using it", said.answer.size());
      on_token(said.answer);
    }
  }
  if (!said.failure.empty()) take_stream_failure(name(), said.failure, !said.answer.empty());
  if (said.end) on_token(kStreamEnd);
  return said.answer;
}

std::string OllamaProvider::model() const {
  std::lock_guard hold(lock_);
  return model_;
}

void OllamaProvider::set_ollama_model(std::string model) {
  std::lock_guard hold(lock_);
  model_ = std::move(model);
}

std::optional<std::vector<std::string>> OllamaProvider::installed_models(const Run& run) const try {
  HttpResponse response = send({.url = host_ + "/api/tags", .limits = kPatient}, run);
  if (!response.ok()) return std::nullopt;
  std::vector<std::string> names;
  for (TagEntry& model : read_reply<TagsResponse>(response).models) names.push_back(std::move(model.name));
  return names;
} catch (const HttpError& error) {
  if (error.kind != HttpError::Kind::kCannotConnect) throw no_response_error(error);
  throw LLMError(LLMError::kProviderUnavailable,
                 fmt::format("Cannot connect to Ollama at {}. Make sure Ollama is running.", host_),
                 {kNoModelServer, {{"server", "Ollama"}}});
}

std::optional<double> OllamaProvider::ollama_tokens_per_sec() const {
  std::lock_guard hold(lock_);
  return last_tokens_per_sec_;
}

HttpResponse OllamaProvider::ask(const LLMRequest& request, bool stream, const Run& run) const {
  OllamaGenerateRequest body;
  body.model = model();
  body.prompt = request.system_prompt + "\n\n" + request.user_prompt;
  body.stream = stream;
  if (request.wants_json()) body.format = "json";
  body.options = {request.max_tokens, ollama_context_size(request.max_tokens, body.prompt.size())};

  log_info("Ollama {}: model={} host={}", stream ? "stream" : "request", body.model, host_);
  HttpRequest post = json_post(host_ + "/api/generate", json::to_json_string(body));
  post.limits = kPatient;
  try {
    HttpResponse response = send(post, run);
    if (!response.ok())
      throw request_failed_error(response.status(), response.text_if_readable(), {"Ollama", body.model});
    return response;
  } catch (const HttpError& error) {
    switch (error.kind) {
      case HttpError::Kind::kCannotConnect:
        throw LLMError(LLMError::kProviderUnavailable,
                       fmt::format("Cannot connect to Ollama at {}: {}", host_, error.what()),
                       {kNoModelServer, {{"server", "Ollama"}}});
      case HttpError::Kind::kTimedOut:
        throw LLMError(LLMError::kTimedOut, fmt::format("Ollama request timed out: {}", error.what()),
                       {kModelTimedOut, {{"words", error.sentence()}}});
      default:
        throw no_response_error(error);
    }
  }
}

void OllamaProvider::record_ollama_speed(std::optional<uint64_t> tokens,
                                         std::optional<uint64_t> nanoseconds) {
  if (!tokens.value_or(0) || !nanoseconds.value_or(0)) return;
  const double speed = static_cast<double>(*tokens) / (static_cast<double>(*nanoseconds) / 1e9);
  log_info("Ollama performance: {:.1f} tokens/sec ({} tokens)", speed, *tokens);
  std::lock_guard hold(lock_);
  last_tokens_per_sec_ = speed;
}

}  // namespace quorva
