/*
 * Gathers the requests of blocked threads into batches and deals the outcomes of each call back to
 * them. A thread queues a member and sleeps until it has an outcome, its run stops, or it may
 * lead. A leader takes members off the queue under the mutex, calls the model without it, then
 * stores the outcomes under it again and wakes everyone. When a leader's run stops during the
 * call, its members get LeaderInterrupted and may queue again.
 */
#include "knowledge/cards/card_pool.h"

#include <algorithm>
#include <set>

#include "base/meaning.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr size_t kBatchSize = 5;
constexpr auto kBatchWindow = 300ms;
constexpr int kMostRejoins = 2;
constexpr auto kRejoinMargin = 15s;
constexpr auto kStallThreshold = 60s;

std::vector<ExtractionCard> ask_for_cards(const AskModel& ask, const LLMRequest& request, const Run& run) {
  try {
    return parse_card_batch_reply(ask(request, run));
  } catch (const json::ReadError&) {
    return parse_card_batch_reply(ask(request, run));  // Once more; a second slip is final.
  }
}

std::vector<CardOutcome> match_cards(std::span<const CardFile> files, std::vector<ExtractionCard> cards) {
  std::vector<std::string> names;
  for (const CardFile& file : files) names.push_back(file.name);
  // Cards may come in any order. A file that no card names keeps NoCard, a card that names no file
  // is dropped, and of two cards for one file the later stays.
  std::vector<CardOutcome> outcomes(files.size(), NoCard());
  for (ExtractionCard& card : cards) {
    if (const auto file = file_meant(card.file, names)) outcomes[*file] = std::move(card);
  }
  return outcomes;
}

// One outcome for each file.
std::vector<CardOutcome> card_batch_call(const AskModel& ask, std::span<const CardFile> files,
                                         const CustomKinds& kinds, uint64_t batch, const Run& run) {
  CardFailure failure;
  try {
    return match_cards(files, ask_for_cards(ask, card_request(files, kinds), run));
  } catch (const json::ReadError& error) {
    failure = {CardFailure::kUnparseable,
               meaning({kModelUnreadable, {{"words", error.what()}}}, error.what()), batch,
               LlmFailureClass::kParse};
  } catch (const LLMError& error) {
    failure = {error.kind == LLMError::kRateLimited ? CardFailure::kRateLimited : CardFailure::kFailed,
               error.sentence(), batch, classify_llm_error(error)};
  }
  return std::vector<CardOutcome>(files.size(), failure);
}

}  // namespace

// Shared with its leader, who may still hold it when its own thread has given up.
struct CardPool::Member {
  Wish wish;
  std::optional<SteadyTime> called_at;  // None while it is queued.
  uint64_t batch = 0;
  std::optional<CardOutcome> outcome;
};

// With fewer threads, those already waiting may now be the whole crew: of three, two wait and one
// leaves. They must wake to see it.
void CardPool::Crew::leave() {
  std::lock_guard lock(pool_.mutex_);
  --threads_;
  pool_.changed_.notify_all();
}

CardOutcome CardPool::await_card(const Wish& wish, const Run& run) {
  for (int rejoins = 0;; ++rejoins) {
    CardOutcome outcome = join(wish, run);
    const bool has_time = !wish.deadline || *wish.deadline - steady_now() >= kRejoinMargin;
    if (!std::holds_alternative<LeaderInterrupted>(outcome) || rejoins == kMostRejoins || !has_time) {
      return outcome;
    }
  }
}

CardOutcome CardPool::join(const Wish& wish, const Run& run) {
  const auto member = std::make_shared<Member>();
  member->wish = wish;
  {
    std::lock_guard lock(mutex_);
    queue_.push_back(member);
  }
  // A batch that it leads may be without it: then it is still queued, and waits again.
  for (Members batch; !(batch = wait_for_turn(*member, run)).empty();) lead(batch, run);

  std::lock_guard lock(mutex_);
  // It is still queued only when the run stopped before a call took it. Left there, it would take
  // a place in a later batch though nobody waits for it.
  std::erase(queue_, member);
  const bool is_answered = member->outcome && !std::holds_alternative<LeaderInterrupted>(*member->outcome);
  // The loop ends on an outcome or a stopped run, so without a stop there is an outcome to move.
  // One that came in spite of a stop is still handed on, except LeaderInterrupted.
  if (is_answered || !run.stopped()) return std::move(*member->outcome);
  const bool has_stalled = member->called_at && steady_now() - *member->called_at >= kStallThreshold;
  return CardStopped{has_stalled ? std::optional(member->batch) : std::nullopt};
}

// Answers a batch to lead; an empty one when the member has its outcome or its run is stopped.
CardPool::Members CardPool::wait_for_turn(const Member& member, const Run& run) {
  // Taking the mutex keeps the notice from falling between a waiter's check and its sleep, where
  // it would be lost.
  const auto wake = [this] {
    std::lock_guard lock(mutex_);
    changed_.notify_all();
  };
  const Run window = run.child(kBatchWindow);
  // Set up before the lock is taken, as wake locks the same mutex.
  const auto wakes = {run.on_stop(wake), window.on_stop(wake)};

  std::unique_lock lock(mutex_);
  const auto is_over = [&] { return member.outcome || run.stopped(); };
  changed_.wait(lock, [&] {
    // Once called, a member no longer leads; it waits for its outcome or its own stop.
    return is_over() || (!member.called_at && (window.stopped() || should_lead_now(member)));
  });
  return is_over() ? Members() : take_card_batch(member.wish.custom_kinds);
}

// Needs the mutex. The member stands in the queue itself and so counts too. The crew is counted
// whatever kinds its files ask for: three threads with three different kinds would otherwise wait
// out the window.
bool CardPool::should_lead_now(const Member& member) const {
  const Wish& wish = member.wish;
  size_t alike = 0, of_its_crew = 0;
  for (const auto& other : queue_) {
    alike += other->wish.custom_kinds == wish.custom_kinds;
    of_its_crew += other->wish.crew == wish.crew;
  }
  return alike >= kBatchSize || (wish.crew && of_its_crew >= wish.crew->threads_);
}

CardPool::Members CardPool::take_card_batch(const CustomKinds& custom_kinds) {
  Members batch;
  std::set<std::string> names;
  const SteadyTime now = steady_now();
  for (const auto& member : queue_) {
    if (batch.size() == kBatchSize) break;
    if (member->wish.custom_kinds != custom_kinds) continue;
    // A second file with the same key stays queued, uncalled, for a later batch, even when it is
    // the leader's own.
    if (!names.insert(card_file_key(member->wish.file.name)).second) continue;
    member->called_at = now;
    member->batch = next_batch_;
    batch.push_back(member);
  }
  ++next_batch_;
  std::erase_if(queue_, [](const auto& member) { return member->called_at.has_value(); });
  return batch;
}

// However the call ends, every member hears of it: those of a leader that ran out of time join again.
void CardPool::lead(const Members& batch, const Run& run) {
  std::vector<CardFile> files;
  for (const auto& member : batch) files.push_back(member->wish.file);
  // The batch isn't empty: the leader's own file was queued, so at least one file with its kinds
  // was found.
  const Member& first = *batch.front();
  std::vector<CardOutcome> outcomes(batch.size(), LeaderInterrupted());
  try {
    outcomes = card_batch_call(ask_, files, first.wish.custom_kinds, first.batch, run);
  } catch (const Stopped&) {
    // The caller sees that its run is stopped.
  } catch (const Error& error) {
    outcomes.assign(batch.size(), CardFailure{CardFailure::kFailed, error.sentence(), first.batch});
  } catch (const std::exception& fault) {
    outcomes.assign(batch.size(),
                    CardFailure{CardFailure::kFailed, ProgramError(fault.what()).sentence(), first.batch});
  }
  deliver(batch, std::move(outcomes));
}

void CardPool::deliver(const Members& batch, std::vector<CardOutcome> outcomes) {
  std::lock_guard lock(mutex_);
  for (size_t i = 0; i < batch.size(); ++i) batch[i]->outcome = std::move(outcomes[i]);
  changed_.notify_all();
}

}  // namespace quorva
