#include "service/integrations/grants/outside.h"

#include <utility>

namespace quorva::service::integrations {

std::string Answer::text_at(std::string_view path) const {
  const std::string* text = body.text_at(path);
  return text ? *text : "";
}

Answer ask_outside(const Integration& integration, HttpRequest request, const Run& run) {
  request.limits.total = std::chrono::seconds(60);
  try {
    HttpResponse response = send(request, run);
    json::Value body = json::parse_if_json(response.text()).value_or(nullptr);
    return {&integration, std::move(response), std::move(body)};
  } catch (const HttpError& error) {
    throw NoAnswer(integration, error.sentence());
  }
}

HttpRequest form_post(std::string url, const std::vector<QueryPair>& fields) {
  return {.url = std::move(url),
          .method = "POST",
          .headers = {"Content-Type: application/x-www-form-urlencoded"},
          .body = write_query(fields)};
}

}  // namespace quorva::service::integrations
