// How a question to a model ends without an answer, in words for people. Logs and other programs get a text
// of their own, see errors.h. That no model answers at all is told by no_model.h.
#pragma once

#include "base/phrase.h"

namespace quorva {

// The person can mend these. `provider` and `server` are names: "OpenAI", "Quorva Cloud", "Ollama".
inline constexpr Phrase kNoModelServer{"llm.no_server", "{server} doesn’t answer. Is it running?"};
inline constexpr Phrase kNoModelKey{"llm.no_key", "Please enter an API key for {provider} first."};
inline constexpr Phrase kWrongModelKey{"llm.wrong_key", "{provider} doesn’t accept this API key."};
inline constexpr Phrase kSignInForModel{"llm.sign_in", "Please sign in, so that {provider} can answer."};
inline constexpr Phrase kNoModelCredit{"llm.no_credit", "Your credit is used up: {words}"};
inline constexpr Phrase kNoSuchModel{
    "llm.no_such_model", "{provider} has no model named {model}. Choose another one in Settings."};
inline constexpr Phrase kModelChoiceUnreadable{"llm.choice_unreadable",
                                               "Quorva can’t read any more which AI model you have chosen, "
                                               "so none is asked. Choose it again in Settings."};
inline constexpr Phrase kTooMuchForModel{"llm.too_much", "That is more than the model can take at once."};

// The model's server answers, but not with what was asked for. `words` are its own, `status` is that of HTTP.
inline constexpr Phrase kModelRefuses{"llm.refuses", "The provider says: “{words}”",
                                      Fixed("Request failed: {words}")};
inline constexpr Phrase kModelFails{"llm.failed", "The language model failed to answer ({status}).",
                                    Fixed("The language model failed to answer ({status}).")};
inline constexpr Phrase kModelUnreadable{"llm.unreadable", "The model's answer can't be read.",
                                         Fixed("Invalid response: {words}")};
inline constexpr Phrase kModelCutShort{"llm.cut_short", "The model's answer was cut short.",
                                       Fixed("Response truncated: {words}")};
inline constexpr Phrase kModelIsBusy{"llm.busy",
                                     "The model was asked too often. Please try again in {count} minute.",
                                     "The model was asked too often. Please try again in {count} minutes."};

// It doesn't answer now:
inline constexpr Phrase kModelUnavailable{"llm.unavailable", "The model can’t be asked: {words}"};
inline constexpr Phrase kModelOutOfReach{"llm.out_of_reach", "The model can’t be reached: {words}"};
inline constexpr Phrase kModelTimedOut{"llm.timed_out", "The model took too long to answer.",
                                       Fixed("No answer in time: {words}")};

}  // namespace quorva
