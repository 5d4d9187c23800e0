// The line to the service for one sync: its calls carry the person's token, renewed when it has run out.
#pragma once

#include <string>

#include "account/renewal.h"
#include "base/query.h"
#include "base/task.h"

namespace quorva::sync {

struct ServiceLine {
  Tokens& tokens;
  std::string token;
  Run run;
  std::string team_id = {};  // Empty for calls about the person's own account.

  // These throw Error with one of the texts, or Stopped.
  template <class Answer>
  Answer get(const std::string& path, const CallTexts& texts) const {
    return call<Answer>("GET", path, "", texts);
  }
  template <class Answer, class Body>
  Answer post(const std::string& path, const Body& body, const CallTexts& texts) const {
    return call<Answer>("POST", path, json::to_json_string(body), texts);
  }

 private:
  template <class Answer>
  Answer call(const char* method, const std::string& path, const std::string& body,
              const CallTexts& texts) const {
    return with_renewal(tokens, token, run, [&](const std::string& good_token) {
      HttpRequest request = request_as(good_token, method, path, body);
      if (!team_id.empty()) request.headers.push_back("X-Team-ID: " + encode_query_value(team_id));
      return call_service<Answer>(std::move(request), texts, run);
    });
  }
};

}  // namespace quorva::sync
