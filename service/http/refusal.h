// What a handler throws to refuse. The caller gets the sentence as `detail` and `message`, its phrase as
// `phrase`, and with a `code` the sentence also as `error`: then nothing but a new sign-in helps. Whoever
// asks with a browser gets a page.
//
//   throw Refusal(404, refusals::kTeamNotFound);
#pragma once

#include <string>
#include <utility>

#include "base/error.h"

namespace quorva::service {

class Refusal : public Error {
 public:
  Refusal(unsigned status, const Phrase& phrase, Sentence::Facts facts = {})
      : Refusal(status, Sentence(phrase, std::move(facts))) {}
  Refusal(unsigned status, Sentence sentence) : Error(std::move(sentence)), status(status) {}
  // For what only the program that calls can do wrong, as ProgramError.
  Refusal(unsigned status, const std::string& details, std::string code = "")
      : Refusal(status, ProgramError(details).sentence()) {
    this->code = std::move(code);
  }
  static Refusal ends_sign_in(const Phrase& phrase, std::string code) {
    Refusal refusal(401, phrase);
    refusal.code = std::move(code);
    return refusal;
  }
  // For callers that show people the whole body as it comes. Whoever accepts only JSON gets that.
  static Refusal in_plain_text(unsigned status, Sentence sentence) {
    Refusal refusal(status, std::move(sentence));
    refusal.is_plain_text = true;
    return refusal;
  }
  // For callers that show only `error`, where a new sign-in would not help.
  static Refusal as_error(unsigned status, const Phrase& phrase, Sentence::Facts facts = {}) {
    return as_error(status, Sentence(phrase, std::move(facts)));
  }
  static Refusal as_error(unsigned status, Sentence sentence) {
    Refusal refusal(status, std::move(sentence));
    refusal.is_in_error = true;
    return refusal;
  }
  unsigned status;
  std::string code;
  bool is_in_error = false;
  bool is_plain_text = false;
};

}  // namespace quorva::service
