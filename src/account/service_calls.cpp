#include "account/service_calls.h"

#include <fmt/format.h>

#include "json/value.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

constexpr std::chrono::seconds kTimeLimit{30};

// What the service says to the person, or what came instead.
std::string sentence_of(const std::string& reply, int status) {
  try {
    const json::Value value = json::parse(reply);
    for (const char* key : {"detail", "message", "error"}) {
      const json::Value* sentence = value.find(key);
      if (sentence && sentence->get<std::string>()) return *sentence->get<std::string>();
    }
  } catch (const json::ReadError&) {
    // It is no JSON.
  }
  return reply.empty() ? http_status_text(status) : reply;
}

std::string refusal_text(std::string text, int status, const std::string& sentence) {
  const size_t place = text.find("({})");
  if (place != std::string::npos) text.replace(place + 1, 2, std::to_string(status));
  return fill_in(text, sentence);
}

}  // namespace

std::string service_url(const std::string& path) {
  return address_of(Endpoint::kService) + path;
}

std::string fill_in(const std::string& text, const std::string& what) {
  return fmt::format(fmt::runtime(text), what);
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
    throw Error(fill_in(texts.no_answer, error.what()));
  }
  throw ServiceRefusal(refusal_text(texts.refused, status, sentence_of(reply, status)), status, reply);
}

}  // namespace quorva
