/*
 * Asks LM Studio, Ollama and the cloud service whether they run, and the first two which models
 * they have. The fetch functions go through fetch_list and throw an Error worded for people. The
 * check functions go through check, which puts a failed request into the ServerStatus instead, so
 * a page can show it. Both ways send through get.
 */
#include "llm/local_servers.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "json/value.h"
#include "llm/org_hosted_provider.h"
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

// A server that runs is reported without "error", and the cloud service without "host".
const json::Record ServerStatus::record{
    "ServerStatus",
    json::field("error", &ServerStatus::error).omit_empty(),
    json::field("host", &ServerStatus::host).omit_empty(),
    json::field("running", &ServerStatus::running),
};

namespace {

using namespace std::chrono_literals;
using json::Value;

std::string or_usual(const Host& host, Endpoint endpoint) {
  return host ? *host : address_of(endpoint);
}

// Connecting counts towards the same limit as the whole exchange, so a slow connection leaves less
// time for the answer.
HttpResponse get(std::string url, HttpLimits::Time limit, const Run& run) {
  return send({.url = std::move(url), .limits = {.connect = limit, .total = limit}}, run);
}

// The list that the server's answer has under `key`; empty when there is none.
Value::Array fetch_list(std::string url, const char* key, const char* server, const char* not_running,
                        const Run& run) {
  // Call it once, because it moves url away. A refused connection gets the caller's hint on how to
  // start the server; other failures quote the HTTP error.
  const auto ask = [&] {
    try {
      return get(std::move(url), 10s, run);
    } catch (const HttpError& error) {
      if (error.kind == HttpError::Kind::kCannotConnect) throw Error(not_running);
      throw Error(fmt::format("Failed to connect to {}: {}", server, error.what()));
    }
  };
  HttpResponse response = ask();
  if (!response.ok()) throw Error(fmt::format("{} returned status {}", server, response.status_text()));
  try {
    Value reply = json::parse(response.text());
    auto* const members = reply.get<Value::Object>();
    // JSON of another shape is no error: {"models": null}, a missing key or a bare number all give
    // an empty list.
    auto* const list = members ? (*members)[key].get<Value::Array>() : nullptr;
    return list ? std::move(*list) : Value::Array{};
  } catch (const Error& error) {
    throw Error(fmt::format("Failed to parse response: {}", error.what()));
  }
}

// Running means that the server answered with a status of success. With another status it counts
// as not running, and the error names the status.
ServerStatus check(const std::string& url, const char* server, Host host, const Run& run) {
  ServerStatus status;
  status.host = std::move(host);
  try {
    const HttpResponse response = get(url, 5s, run);
    status.running = response.ok();
    if (!status.running) status.error = fmt::format("{} returned status {}", server, response.status_text());
  } catch (const HttpError& error) {
    status.error = fmt::format("Cannot connect: {}", error.what());
  }
  return status;
}

}  // namespace

std::vector<LmStudioModel> fetch_lmstudio_models(const Host& host, const Run& run) {
  std::vector<LmStudioModel> models;
  for (const Value& model :
       fetch_list(lm_studio_models_url(or_usual(host, Endpoint::kLmStudio)), "data", "LM Studio",
                  "LM Studio is not running. Start its local server from the Developer tab.", run)) {
    // A model without an id is left out, whereas fetch_ollama_models lists one without a name as
    // "unknown".
    if (const std::string* id = model.text_at("/id")) models.push_back({*id});
  }
  return models;
}

std::vector<OllamaModel> fetch_ollama_models(const Host& host, const Run& run) {
  std::vector<OllamaModel> models;
  for (const Value& model :
       fetch_list(or_usual(host, Endpoint::kOllama) + "/api/tags", "models", "Ollama",
                  "Ollama is not running. Install it from https://ollama.com/download", run)) {
    const auto text = [&](const char* path, const char* otherwise) {
      const std::string* const found = model.text_at(path);
      return found ? *found : otherwise;
    };
    // A missing size becomes 0 and missing details become empty, so an incomplete entry still
    // shows up.
    models.push_back({.family = text("/details/family", ""),
                      .name = text("/name", "unknown"),
                      .parameter_size = text("/details/parameter_size", ""),
                      .size = model.count_at("/size").value_or(0)});
  }
  return models;
}

ServerStatus check_lmstudio_status(const Host& host, const Run& run) {
  const std::string address = or_usual(host, Endpoint::kLmStudio);
  // Asks the same address as fetch_lmstudio_models, while the check of Ollama asks the bare
  // address and not its list of models.
  return check(lm_studio_models_url(address), "LM Studio", address, run);
}

ServerStatus check_ollama_status(const Host& host, const Run& run) {
  const std::string address = or_usual(host, Endpoint::kOllama);
  return check(address, "Ollama", address, run);
}

ServerStatus check_cloud_status(const Run& run) {
  return check(address_of(Endpoint::kService) + "/health", "API", std::nullopt, run);
}

}  // namespace quorva
