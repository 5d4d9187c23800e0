// A request to an outside service, and its answer as JSON. It may take a minute, so only waiting handlers
// ask.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

#include "base/query.h"
#include "json/record.h"
#include "net/http.h"
#include "service/http/refusal.h"
#include "service/integrations/grants/catalog.h"

namespace quorva::service::integrations {

// Nothing is known of what became of the request.
class NoAnswer : public Refusal {
 public:
  NoAnswer(const Integration& integration, Sentence why)
      : Refusal(502, refusals::kOutsideSilent, {{"name", integration.name}, {"cause", std::move(why)}}) {}
};

struct Answer {
  const Integration* from;
  HttpResponse head;
  json::Value body;  // Null when it is no JSON.

  int status() const { return head.status(); }
  std::string text_at(std::string_view path) const;  // Empty when there is none.

  // Throws NoAnswer unless it is a success, and such a record.
  template <class Record>
  Record read() const {
    if (!head.ok()) throw NoAnswer(*from, Sentence(head.status_text()));
    try {
      return json::from_json<Record>(body);
    } catch (const json::ReadError&) {
      throw NoAnswer(*from, refusals::kOutsideUnreadable);  // The error's own text may quote a token.
    }
  }
};

inline Refusal refusal_of(const Answer& answer) {
  const std::string words = answer.text_at("/error/message");
  return {502,
          refusals::kOutsideRefuses,
          {{"name", answer.from->name}, {"words", words.empty() ? answer.head.status_text() : words}}};
}

Answer ask_outside(const Integration& integration, HttpRequest request, const Run& run);  // Throws NoAnswer.

HttpRequest form_post(std::string url, const std::vector<QueryPair>& fields);

}  // namespace quorva::service::integrations
