// Errors whose text a person may read.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#include "base/phrase.h"

namespace quorva {

// What a command throws to refuse or to report a failure. Pages say its phrase in the person's language;
// what() is its fixed text. Whoever must know what has happened asks is(), never the text:
//
//   throw Error(kFolderGone, {{"folder", path}});
//   if (error.is(kFolderGone)) …
//
// Words of others stand in a phrase that quotes them. A text that no person reads may stand alone:
// Error(Sentence(text)).
//
// Anything else that is thrown out of a command or a thread is a fault of the program (see base/panic.h).
class Error : public std::runtime_error {
 public:
  explicit Error(Sentence sentence)
      : std::runtime_error(sentence.text), sentence_(std::make_shared<Sentence>(std::move(sentence))) {}
  explicit Error(const Phrase& phrase, Sentence::Facts facts = {})
      : Error(Sentence(phrase, std::move(facts))) {}

  const Sentence& sentence() const { return *sentence_; }  // To be the `cause` in another one, or a reason.
  bool is(const Phrase& phrase) const { return sentence_->code == phrase.code; }

 private:
  std::shared_ptr<const Sentence> sentence_;  // Shared, because copies of an exception must not throw.
};

// What only a programmer can cause or mend, such as wrong arguments. Pages say that Quorva has made a
// mistake, and show the text as a detail.
inline constexpr Phrase kProgramError{
    "program.error", "Something went wrong inside Quorva. Details: {details}", Fixed("{details}")};
class ProgramError : public Error {
 public:
  explicit ProgramError(const std::string& text) : Error(kProgramError, {{"details", text}}) {}
};

}  // namespace quorva
