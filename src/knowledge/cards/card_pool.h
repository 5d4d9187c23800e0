// The pool in which files wait for their cards, so that up to five share one call to the model. It has no
// thread of its own: one of the waiting threads leads, makes the call, and hands each of the others its card.
// A thread leads when five files wait, when all of its crew wait, or when it has waited 300 ms.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/clock.h"
#include "knowledge/cards/ask_model.h"
#include "knowledge/cards/card.h"
#include "knowledge/cards/card_prompt.h"
#include "llm/protocol/errors.h"

namespace quorva {

struct NoCard {};  // The model answered, but not about this file.
struct CardFailure {
  enum Kind { kRateLimited, kUnparseable, kFailed };
  Kind kind = kFailed;
  Sentence message;
  uint64_t batch = 0;  // All files of one call fail with the same number.
  LlmFailureClass failure_class = LlmFailureClass::kOther;
};
struct LeaderInterrupted {};              // Again and again, or too late to ask anew.
struct CardStopped {                      // The file's own run was stopped.
  std::optional<uint64_t> stalled_batch;  // Its call had then been silent for a minute.
};
using CardOutcome = std::variant<ExtractionCard, NoCard, CardFailure, LeaderInterrupted, CardStopped>;

class CardPool {
 public:
  // The threads that read the files of one run. When they all wait, nobody else of them can come, and
  // waiting for a full batch is of no use.
  class Crew {
   public:
    Crew(CardPool& pool, size_t threads) : pool_(pool), threads_(threads) {}
    void leave();  // One of them has no more files to read.

   private:
    friend CardPool;
    CardPool& pool_;
    size_t threads_;  // Guarded by the pool.
  };

  struct Wish {
    CardFile file;
    CustomKinds custom_kinds;  // Only files with the same ones share a call.
    const Crew* crew = nullptr;
    std::optional<SteadyTime> deadline;  // When its run will be stopped.
  };

  explicit CardPool(AskModel ask) : ask_(std::move(ask)) {}

  // Blocks. Any thread may call it.
  CardOutcome await_card(const Wish& wish, const Run& run);

 private:
  struct Member;
  using Members = std::vector<std::shared_ptr<Member>>;

  CardOutcome join(const Wish& wish, const Run& run);
  Members wait_for_turn(const Member& member, const Run& run);
  bool should_lead_now(const Member& member) const;
  Members take_card_batch(const CustomKinds& custom_kinds);
  void lead(const Members& batch, const Run& run);
  void deliver(const Members& batch, std::vector<CardOutcome> outcomes);

  const AskModel ask_;
  std::mutex mutex_;  // Guards all below, and the members. Never held during a call.
  std::condition_variable changed_;
  Members queue_;
  uint64_t next_batch_ = 0;
};

}  // namespace quorva
