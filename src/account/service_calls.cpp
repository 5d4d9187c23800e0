#include "account/service_calls.h"

#include <fmt/format.h>

#include "json/sentence.h"
#include "json/value.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

constexpr std::chrono::seconds kTimeLimit{30};

// What the service says to the person, or what came instead.
std::string sentence_of(const std::string& reply, int status) {
  for (const char* path : {"/detail", "/message", "/error"}) {
    if (const auto sentence = text_in(reply, path)) return *sentence;
  }
  return reply.empty() ? http_status_text(status) : reply;
}

// An older service sends no phrase with its words, and a proxy in front of it sends a page.
Sentence phrase_of(const std::string& reply, const std::string& words, int status) {
  Sentence said(kServiceSays, {{"words", words.starts_with('<') ? http_status_text(status) : words}});
  const json::Value body = json::parse_if_json(reply).value_or(nullptr);
  if (const json::Value* phrase = body.find("phrase"); phrase && phrase->text_at("/code"))
    json::read_phrase(said, *phrase);
  return said;
}

}  // namespace

std::string service_url(std::string_view path) {
  return address_of(Endpoint::kService) + std::string(path);
}

Sentence said_by_service(const std::string& reply, int status) {
  return phrase_of(reply, sentence_of(reply, status), status);
}

std::string fill_in(const char* text, const std::string& why, int status) {
  return fmt::format(fmt::runtime(text), fmt::arg("why", why), fmt::arg("status", status));
}

std::optional<std::string> text_in(const std::string& reply, std::string_view path) {
  try {
    const json::Value value = json::parse(reply);
    if (const std::string* text = value.text_at(path)) return *text;
  } catch (const json::ReadError&) {
    // It is no JSON.
  }
  return std::nullopt;
}

HttpRequest request_as(const std::string& access_token, std::string method, const std::string& path,
                       std::string body) {
  HttpRequest request = json_post(service_url(path), std::move(body));
  request.method = std::move(method);
  request.headers.push_back(bearer(access_token));
  return request;
}

std::string call_service(HttpRequest request, const CallTexts& texts, const Run& run) {
  request.limits.total = kTimeLimit;
  std::string reply;
  int status = 0;
  try {
    HttpResponse response = send(request, run);
    status = response.status();
    if (response.ok()) return response.text();
    reply = response.text_if_readable();
  } catch (const HttpError& error) {
    throw Error(
        meaning({kServiceSilent, {{"cause", error.sentence()}}}, fill_in(texts.no_answer, error.what())));
  }
  const std::string words = sentence_of(reply, status);
  throw ServiceRefusal(meaning(phrase_of(reply, words, status), fill_in(texts.refused, words, status)),
                       status, reply);
}

}  // namespace quorva
