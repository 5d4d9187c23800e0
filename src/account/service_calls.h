// Calls to the service whose failures the person reads.
//
//   return call_service<json::Value>(
//       request_as(access_token, "GET", "/api/v2/users/me"),
//       {"No answer: {why}", "Refused ({status}): {why}", "Unreadable: {why}"});
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "account/failures.h"
#include "base/error.h"
#include "base/meaning.h"
#include "base/task.h"
#include "json/record.h"
#include "net/http.h"

namespace quorva {

// For logs and other programs: pages say the phrases of account/failures.h, or that of the service. Each can
// have a place for what went wrong, or what the service says; a refusal also for its status.
struct CallTexts {
  const char* no_answer;
  const char* refused;
  const char* unreadable;
};

// The answer was an error.
class ServiceRefusal : public Error {
 public:
  ServiceRefusal(Sentence sentence, int status, std::string reply)
      : Error(std::move(sentence)), status(status), reply(std::move(reply)) {}
  const int status;
  const std::string reply;  // As it came.

  bool ends_sign_in() const { return status == 401 || status == 403; }
};

// The address of a call of the service: service_url("/api/v2/users/me").
std::string service_url(std::string_view path);

// A call on behalf of the person who has this token. A body is JSON.
HttpRequest request_as(const std::string& access_token, std::string method, const std::string& path,
                       std::string body = "");

// Throws ServiceRefusal, another Error when there is no whole answer, or Stopped.
std::string call_service(HttpRequest request, const CallTexts& texts, const Run& run = Run());

// In a refusal that came as this reply.
Sentence said_by_service(const std::string& reply, int status);
std::string fill_in(const char* text, const std::string& why, int status = 0);
// The text at this place ("/error") of a reply, if it is JSON and has one.
std::optional<std::string> text_in(const std::string& reply, std::string_view path);

template <class Answer>
Answer call_service(HttpRequest request, const CallTexts& texts, const Run& run = Run()) {
  const std::string reply = call_service(std::move(request), texts, run);
  try {
    return json::from_json<Answer>(reply);
  } catch (const json::ReadError& error) {
    throw Error(meaning(kServiceUnreadable, fill_in(texts.unreadable, error.what())));
  }
}

}  // namespace quorva
