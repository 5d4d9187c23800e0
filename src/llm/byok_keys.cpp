/*
 * Tries out a key for one of the three services with a tiny chat request, or asks the service for
 * its models. Both entry points turn the name into a vendor, prefer the typed key to the stored
 * one, and send through `ask`, which translates network failures. Replies with an error status
 * come back as ordinary responses, and each entry point decides what they mean. The model list has
 * the catalog to fall back on, the key test has not.
 */
#include "llm/byok_keys.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/log.h"
#include "base/meaning.h"
#include "llm/catalog.h"
#include "llm/providers/byok_messages.h"
#include "llm/settings.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

using json::Value;

// Stricter than byok_vendor_of, which takes unknown text for OpenAI: here that would send a key to
// the wrong service.
ByokVendor require_vendor(const std::string& service) {
  const auto vendor = find_byok_vendor(service);
  if (!vendor) throw ProgramError("Unknown provider: " + service);
  return *vendor;
}

std::optional<std::string> typed_or_stored_key(Database& database, const std::string& service,
                                               const std::optional<std::string>& typed) {
  // An emptied input field counts as nothing typed, so the stored key is used then, too.
  return typed && !typed->empty() ? typed : read_api_key(database, service);
}

// Takes the request by value, because it sets the time limit on its own copy. Only HttpError is
// translated here; the callers must look at the status themselves.
HttpResponse ask(HttpRequest request, const Run& run) {
  request.limits.total = std::chrono::seconds(30);
  try {
    return send(request, run);
  } catch (const HttpError& error) {
    throw Error(meaning(no_response_error(error).sentence(), fmt::format("Network error: {}", error.what())));
  }
}

Error no_key(ByokVendor vendor) {
  return Error(meaning({kNoModelKey, {{"provider", std::string(title_of(vendor))}}},
                       "No API key configured. Enter and save a key first."));
}

Error wrong_key(ByokVendor vendor, const std::string& text) {
  return Error(meaning({kWrongModelKey, {{"provider", std::string(title_of(vendor))}}}, text));
}

Error refusal(ByokVendor vendor, HttpResponse& response, const std::string& model = "") {
  // The body serves twice: as a whole to classify the refusal, and for the sentence that is quoted
  // after the colon. Without such a sentence the colon is left out as well.
  const std::string body = response.text_if_readable(), sentence = sentence_in(body);
  return Error(meaning(meaning_of_refusal({std::string(title_of(vendor)), model}, response.status(), body),
                       fmt::format("{} returned {}{}{}", title_of(vendor), response.status_text(),
                                   sentence.empty() ? "" : ": ", sentence)));
}

HttpRequest model_list_request(ByokVendor vendor, const std::string& key) {
  switch (vendor) {
    case ByokVendor::kAnthropic:
      // The service answers in pages, and only this one is requested, so at most 100 models are
      // read.
      return {.url = address_of(Endpoint::kAnthropic) + "/v1/models?limit=100",
              .headers = byok_key_headers(vendor, key)};
    case ByokVendor::kOpenRouter:
      // An empty key reaches this function only for OpenRouter, whose list can be had without one.
      // No key header is sent then, rather than one with an empty key.
      return {.url = address_of(Endpoint::kOpenRouter) + "/api/v1/models",
              .headers = key.empty() ? std::vector<std::string>{} : byok_key_headers(vendor, key)};
    default:
      return {.url = address_of(Endpoint::kOpenAi) + "/v1/models", .headers = byok_key_headers(vendor, key)};
  }
}

// OpenAI's list also has models that read aloud, paint or measure texts.
bool is_openai_chat_model_id(std::string_view id) {
  // Only the beginning is compared: "gpt-4o" and "o3-mini" pass, "whisper-1" and
  // "text-embedding-3-small" don't. A family with a new beginning stays hidden until it is added
  // here.
  return std::ranges::any_of(std::to_array<std::string_view>({"gpt-", "o1", "o3", "o4", "chatgpt-"}),
                             [&](std::string_view beginning) { return id.starts_with(beginning); });
}

// The try block spans the whole function, so reading the text is covered as well as parsing it. A
// reply without an array in `data` is no error but gives an empty list, and entries without an id
// are passed over.
std::vector<std::string> read_model_ids(HttpResponse& response, ByokVendor vendor) try {
  const Value reply = json::parse(response.text());
  const Value* const data = reply.find("data");
  const auto* const models = data ? data->get<Value::Array>() : nullptr;
  std::vector<std::string> ids;
  if (!models) return ids;
  for (const Value& model : *models) {
    const std::string* const id = model.text_at("/id");
    if (id && (vendor != ByokVendor::kOpenAi || is_openai_chat_model_id(*id))) ids.push_back(*id);
  }
  return ids;
} catch (const Error& error) {
  throw Error(meaning({kModelUnreadable, {{"words", error.what()}}},
                      fmt::format("Failed to parse response: {}", error.what())));
}

std::vector<std::string> tidy_model_list(const ModelCatalog& catalog, const std::string& service,
                                         std::vector<std::string> ids) {
  // Goes before the check for emptiness, so that a list of nothing but retired models falls back
  // on the catalog, too.
  std::erase_if(ids, [&](const std::string& id) { return catalog.retired.contains(id); });
  if (ids.empty()) return provider_model_list(catalog, service);
  // `unique` drops only neighbours that are equal, so the sorting has to come first.
  std::ranges::sort(ids);
  const auto repeats = std::ranges::unique(ids);
  ids.erase(repeats.begin(), repeats.end());
  return ids;
}

}  // namespace

std::string test_byok_key(Database& database, const std::string& service,
                          const std::optional<std::string>& api_key, const Run& run) {
  log_info("Testing BYOK key for provider: {}", service);
  const ByokVendor vendor = require_vendor(service);
  const auto key = typed_or_stored_key(database, service, api_key);
  if (!key) throw no_key(vendor);

  const std::string model = resolve_retired_model(load_model_catalog(database), service).nano;
  const Value question = Value::Object{{"role", "user"}, {"content", "Say hi"}};
  // OpenAI's reasoning models take the limit only under the newer name.
  const char* const budget = vendor == ByokVendor::kOpenAi ? "max_completion_tokens" : "max_tokens";
  const Value body = Value::Object{{"model", model}, {budget, 5}, {"messages", Value::Array{question}}};

  HttpResponse response = ask(byok_chat_request(vendor, *key, body), run);
  if (response.ok()) {
    // A proxy's page and "Insufficient credits" come with the status 200, too.
    const std::string text = response.text_if_readable();
    const auto reply = json::parse_if_json(text);
    // "choices" is what OpenAI and OpenRouter answer with, "content" is Anthropic's. The presence
    // of the field is enough; its text isn't looked at, as five tokens may well cut it off.
    if (!reply || !(reply->find("choices") || reply->find("content"))) throw no_answer_error(text);
    return fmt::format("{} key is valid", title_of(vendor));
  }
  if (response.status() == 401) throw wrong_key(vendor, fmt::format("Invalid {} API key", title_of(vendor)));
  // Any status but 401 may have causes other than the key, so the model that was asked goes into
  // the message.
  throw refusal(vendor, response, model);
}

std::vector<std::string> fetch_byok_models(Database& database, const std::string& service,
                                           const std::optional<std::string>& api_key, const Run& run) {
  log_info("Fetching models for BYOK provider: {}", service);
  const ByokVendor vendor = require_vendor(service);
  const std::string key = typed_or_stored_key(database, service, api_key).value_or("");
  if (key.empty() && vendor != ByokVendor::kOpenRouter) throw no_key(vendor);

  const ModelCatalog catalog = load_model_catalog(database);
  HttpResponse response = ask(model_list_request(vendor, key), run);
  if (response.ok()) return tidy_model_list(catalog, service, read_model_ids(response, vendor));
  // Comes before the check for 401, since the request may have carried no key that could be called
  // wrong.
  if (vendor == ByokVendor::kOpenRouter) throw refusal(vendor, response);
  if (response.status() == 401) throw wrong_key(vendor, "Invalid API key");
  if (vendor == ByokVendor::kOpenAi) throw refusal(vendor, response);
  // Only Anthropic gets here, with a status that is neither a success nor 401. The caller gets the
  // catalog's models and learns of the failure only from the log.
  log_warn("Anthropic model list returned {}; using catalog defaults", response.status_text());
  return provider_model_list(catalog, service);
}

}  // namespace quorva
