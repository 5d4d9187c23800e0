/*
 * Builds the errors that calls to Clio end with, and sorts them for callers. The factories pair a
 * sentence for pages with a text for logs; is_passing, is_refusal and clio_error_code then read
 * the kind, status and reply that were stored. Status and reply are filled in after construction,
 * since the constructor takes only a kind and a sentence.
 */
#include "clio/api/clio_error.h"

#include <fmt/format.h>

#include "base/text.h"

namespace quorva::clio {
namespace {

constexpr size_t kMostShownCharacters = 1000;  // A proxy may answer with a whole web page.

// A 422 becomes "api_other" and a 503 "server_error". The four exact tests must come first,
// because their numbers are below 500 too.
std::string_view code_of_status(int status) {
  if (status == 401) return "unauthorized";
  if (status == 403) return "forbidden";
  if (status == 404) return "not_found";
  if (status == 429) return "rate_limited";
  return status < 500 ? "api_other" : "server_error";
}

// Its own sentence, or what the status means.
std::string words_in(const std::string& reply, int status) {
  // The nested message wins over the one at the top level; with neither, the status supplies the
  // words.
  for (const char* path : {"/error/message", "/message"}) {
    if (const auto words = text_in(reply, path)) return *words;
  }
  return http_status_text(status);
}

}  // namespace

ClioError ClioError::not_connected(Sentence why) {
  return {Kind::kNotConnected, std::move(why)};
}

ClioError ClioError::reauth_required() {
  return {Kind::kReauthRequired, kReconnect};
}

ClioError ClioError::api(int status, const std::string& reply) {
  return api(status, reply, {kClioSays, {{"words", words_in(reply, status)}}});
}

ClioError ClioError::api(int status, const std::string& reply, Sentence said) {
  // Only the log text is cut to 1000 characters; the whole reply is kept below for is_refusal to
  // search.
  ClioError error(Kind::kApi,
                  meaning(std::move(said), fmt::format("clio API error {}: {}", status,
                                                       first_characters(reply, kMostShownCharacters))));
  error.status = status;
  error.reply = reply;
  return error;
}

ClioError ClioError::network(const HttpError& error, const Phrase& silent) {
  return {error.kind == HttpError::Kind::kTimedOut ? Kind::kTimedOut : Kind::kNetwork,
          caused_by(error.sentence(), silent, "network")};
}

ClioError ClioError::unreadable(std::string_view why) {
  return {Kind::kNetwork, meaning(kClioUnreadable, fmt::format("network: {}", why))};
}

ClioError ClioError::local(Sentence message) {
  std::string text = fmt::format("local: {}", message.text);
  return {Kind::kLocal, meaning(std::move(message), std::move(text))};
}

bool ClioError::is_passing() const {
  // A 503 or 429 may pass, a 404 or 422 will not. Of the other kinds only kLocal counts as
  // lasting.
  if (kind == Kind::kApi) return status >= 500 || status == 401 || status == 408 || status == 429;
  return kind != Kind::kLocal;
}

ClioError ClioError::during(std::string_view step) const {
  ClioError told(kind, meaning(sentence(), fmt::format("{}: {}", step, what())));
  // A field added to the class has to be copied here too, or in_step loses it.
  told.status = status;
  told.reply = reply;
  told.may_have_arrived = may_have_arrived;
  return told;
}

bool ClioError::is_refusal(std::string_view type) const {
  return reply.find(type) != std::string::npos;
}

std::string_view clio_error_code(const ClioError& error) {
  switch (error.kind) {
    case ClioError::Kind::kNotConnected:
      return "not_connected";
    case ClioError::Kind::kReauthRequired:
      return "reauth_required";
    case ClioError::Kind::kApi:
      return code_of_status(error.status);
    case ClioError::Kind::kTimedOut:
      return "timeout";
    case ClioError::Kind::kNetwork:
      return "network";
    case ClioError::Kind::kLocal:
      return "local";
  }
  return {};
}

}  // namespace quorva::clio
