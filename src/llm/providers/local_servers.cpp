#include "llm/providers/local_servers.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "base/meaning.h"
#include "json/value.h"
#include "llm/protocol/errors.h"
#include "llm/providers/org_hosted_provider.h"
#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {

const json::Record LmStudioModel::record{"LmStudioModel", json::field("name", &LmStudioModel::name)};

const json::Record OllamaModel::record{
    "OllamaModel",
    json::field("family", &OllamaModel::family),
    json::field("name", &OllamaModel::name),
    json::field("parameterSize", &OllamaModel::parameter_size),
    json::field("size", &OllamaModel::size),
};

const json::Record ServerStatus::record{
    "ServerStatus",
    json::field("error", &ServerStatus::error).omit_empty(),
    json::field("host", &ServerStatus::host).omit_empty(),
    json::field("running", &ServerStatus::running),
};

namespace {

using namespace std::chrono_literals;
using json::Value;

struct Server {
  Endpoint usual_address;
  const char* name;
  const char* list_key;  // Where its models stand in its answer.
  const Phrase& not_running;
};
constexpr Server kLmStudio{Endpoint::kLmStudio, "LM Studio", "data", kLmStudioNotRunning};
constexpr Server kOllama{Endpoint::kOllama, "Ollama", "models", kOllamaNotRunning};

std::string address_or_usual(const std::optional<std::string>& host, const Server& server) {
  return host ? *host : address_of(server.usual_address);
}

HttpResponse get(std::string url, HttpLimits::Time limit, const Run& run) {
  return send({.url = std::move(url), .limits = {.connect = limit, .total = limit}}, run);
}

HttpResponse ask_for_models(const std::string& url, const Server& server, const Run& run) try {
  return get(url, 10s, run);
} catch (const HttpError& error) {
  if (error.kind == HttpError::Kind::kCannotConnect) throw Error(server.not_running);
  throw Error(meaning(no_response_error(error).sentence(),
                      fmt::format("Failed to connect to {}: {}", server.name, error.what())));
}

// As the server tells them; none when its answer has no list.
Value::Array fetch_models(const std::string& url, const Server& server, const Run& run) {
  HttpResponse response = ask_for_models(url, server, run);
  if (!response.ok()) {
    throw Error(meaning({kModelFails, {{"status", response.status_text()}}},
                        fmt::format("{} returned status {}", server.name, response.status_text())));
  }
  try {
    const Value reply = json::parse(response.text());
    const Value* const models = reply.find(server.list_key);
    const auto* const list = models ? models->get<Value::Array>() : nullptr;
    return list ? *list : Value::Array{};
  } catch (const Error& error) {
    throw Error(meaning({kModelUnreadable, {{"words", error.what()}}},
                        fmt::format("Failed to parse response: {}", error.what())));
  }
}

ServerStatus check(const std::string& url, const char* name, const Run& run) {
  ServerStatus status;
  try {
    const HttpResponse response = get(url, 5s, run);
    status.running = response.ok();
    if (!status.running) status.error = fmt::format("{} returned status {}", name, response.status_text());
  } catch (const HttpError& error) {
    status.error = fmt::format("Cannot connect: {}", error.what());
  }
  return status;
}

}  // namespace

std::vector<LmStudioModel> fetch_lmstudio_models(const std::optional<std::string>& host, const Run& run) {
  const std::string url = lm_studio_models_url(address_or_usual(host, kLmStudio));
  std::vector<LmStudioModel> models;
  for (const Value& model : fetch_models(url, kLmStudio, run)) {
    if (const std::string* id = model.text_at("/id")) models.push_back({*id});
  }
  return models;
}

std::vector<OllamaModel> fetch_ollama_models(const std::optional<std::string>& host, const Run& run) {
  std::vector<OllamaModel> models;
  for (const Value& model : fetch_models(address_or_usual(host, kOllama) + "/api/tags", kOllama, run)) {
    const auto text = [&](const char* path, const char* otherwise) {
      const std::string* const found = model.text_at(path);
      return found ? *found : otherwise;
    };
    models.push_back({.family = text("/details/family", ""),
                      .name = text("/name", "unknown"),
                      .parameter_size = text("/details/parameter_size", ""),
                      .size = model.count_at("/size").value_or(0)});
  }
  return models;
}

ServerStatus check_lmstudio_status(const std::optional<std::string>& host, const Run& run) {
  const std::string address = address_or_usual(host, kLmStudio);
  ServerStatus status = check(lm_studio_models_url(address), kLmStudio.name, run);
  status.host = address;
  return status;
}

ServerStatus check_ollama_status(const std::optional<std::string>& host, const Run& run) {
  const std::string address = address_or_usual(host, kOllama);
  ServerStatus status = check(address, kOllama.name, run);
  status.host = address;
  return status;
}

ServerStatus check_cloud_status(const Run& run) {
  return check(address_of(Endpoint::kService) + "/health", "API", run);
}

}  // namespace quorva
