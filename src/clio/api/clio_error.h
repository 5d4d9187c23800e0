// How a call to Clio fails. A call that was stopped is no failure: it ends with Stopped, see base/task.h.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "base/error.h"
#include "clio/api/failures.h"
#include "net/http.h"

namespace quorva::clio {

// Its text is for logs and stored rows: "clio API error 429: slow down".
class ClioError : public Error {
 public:
  enum class Kind { kNotConnected, kReauthRequired, kApi, kTimedOut, kNetwork, kLocal };

  static ClioError not_connected(Sentence why = kNotConnected);
  static ClioError reauth_required();
  static ClioError api(int status, const std::string& reply);  // Pages quote what Clio says in it.
  static ClioError api(int status, const std::string& reply, Sentence said);
  static ClioError network(const HttpError& error, const Phrase& silent = kClioSilent);
  static ClioError unreadable(std::string_view why);  // An answer came, but not the one that was expected.
  static ClioError local(Sentence message);

  // Nothing is wrong with what was sent: there is no way to Clio now, or somebody must sign in again.
  bool is_passing() const;
  ClioError during(std::string_view step) const;  // The same, whose text for logs names the step.

  // Clio names the kind of a refusal in its reply: "UploadTimeoutError".
  bool is_refusal(std::string_view type) const;

  Kind kind;
  int status = 0;  // Of a kApi, as is the reply.
  std::string reply;
  bool may_have_arrived =
      false;  // Of an upload: Clio was asked to show the document, and has not said that it does.

 private:
  ClioError(Kind kind, Sentence sentence) : Error(std::move(sentence)), kind(kind) {}
};

std::string_view clio_error_code(const ClioError& error);  // For usage events: "rate_limited".

// Says in logs which step has failed: a Failure of `step` is thrown as "list matters: network: ...". To pages
// it stays what it was.
template <class Failure = ClioError, class Step>
auto in_step(std::string_view name, Step step) {
  try {
    return step();
  } catch (const Failure& error) {
    if constexpr (std::is_same_v<Failure, ClioError>) {
      throw error.during(name);
    } else {
      throw Error(meaning(error.sentence(), std::string(name) + ": " + error.what()));
    }
  }
}

}  // namespace quorva::clio
