#include "llm/protocol/refusal.h"

#include <algorithm>
#include <array>
#include <span>

#include "base/text.h"
#include "json/value.h"
#include "llm/protocol/failures.h"
#include "net/http.h"

namespace quorva {
namespace {

using Words = std::span<const std::string_view>;

constexpr auto kCreditCodes =
    std::to_array<std::string_view>({"insufficient_quota", "billing_not_active", "billing_error"});
constexpr auto kCreditWords = std::to_array<std::string_view>(
    {"insufficient_quota", "insufficient credit", "out of credit", "credit balance is too low"});

constexpr auto kLengthCodes = std::to_array<std::string_view>(
    {"context_length_exceeded", "request_too_large", "exceed_context_size_error"});
constexpr auto kLengthWords = std::to_array<std::string_view>({"context length", "prompt is too long"});

constexpr auto kNameCodes = std::to_array<std::string_view>({"model_not_found"});

bool has_code(std::string_view body, Words codes) {
  const json::Value reply = json::parse_if_json(trim(body)).value_or(nullptr);
  return std::ranges::any_of(std::to_array({"/error/code", "/error/type"}), [&](const char* place) {
    const std::string* const code = reply.text_at(place);
    return code && std::ranges::find(codes, *code) != codes.end();
  });
}

bool says_one_of(const std::string& sentence, Words words) {
  const std::string text = to_lower(sentence);
  return std::ranges::any_of(words, [&](auto some) { return text.find(some) != std::string::npos; });
}

}  // namespace

Sentence meaning_of_refusal(const AskedModel& asked, int status, std::string_view body) {
  const std::string sentence = sentence_in(body);
  const std::string words = sentence.empty() ? http_status_text(status) : sentence;
  if (status == 402 || has_code(body, kCreditCodes) || says_one_of(sentence, kCreditWords))
    return {kNoModelCredit, {{"words", words}}};
  if (status == 413 || has_code(body, kLengthCodes) || says_one_of(sentence, kLengthWords))
    return kTooMuchForModel;
  if (status == 429) return {kModelIsBusy, {{"count", 1}}};
  // Where nothing is said, it may be no server of models at all.
  const bool is_unknown = has_code(body, kNameCodes) || (status == 404 && !sentence.empty());
  if (is_unknown && !asked.model.empty())
    return {kNoSuchModel, {{"provider", asked.provider}, {"model", asked.model}}};
  if (sentence.empty()) return {kModelFails, {{"status", words}}};
  return {kModelRefuses, {{"words", words}}};
}

std::string sentence_in(std::string_view body) {
  constexpr size_t kLongest = 400;  // Characters.
  body = trim(body);
  if (const auto json = json::parse_if_json(body)) {
    for (const char* place : {"/error/message", "/error", "/message", "/detail", "/detail/0/msg"}) {
      if (const std::string* text = json->text_at(place); text && !trim(*text).empty())
        return std::string(first_characters(trim(*text), kLongest));
    }
    return "";
  }
  return body.starts_with('<') || first_characters(body, kLongest) != body ? "" : std::string(body);
}

}  // namespace quorva
