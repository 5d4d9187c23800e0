// A call that is answered in steps, because others would wait too long for all of it at once. It is a
// coroutine:
//
//   server.post_in_steps("/api/many/", [&](const Request& request) -> Steps<> {
//     const auto many = request.read<std::vector<Thing>>();
//     for (auto next = many.begin(); take_some(database, next, many.end(), store);) co_await others_go_first;
//     co_return json_reply(co_await count_slowly(database));
//   });
//
//   Steps<int64_t> count_slowly(Database& database);
//
// Any function can be one; what it refers to must stay.
// Between two steps other callers have their turn, but never another call of the same one. So what a step
// leaves must be whole, and no Connection may be held there. For the thread of the server only.
#pragma once

#include <chrono>
#include <coroutine>
#include <exception>
#include <future>
#include <optional>
#include <type_traits>
#include <utility>

#include "base/clock.h"
#include "db/engine/database.h"
#include "service/http/server.h"

namespace quorva::service {

inline constexpr std::suspend_always others_go_first;

class Step {
 public:
  bool is_over() const { return steady_now() - begin_ >= std::chrono::milliseconds(1); }

 private:
  const SteadyTime begin_ = steady_now();
};

// One step of a long loop: calls `take(db, element)` from `next` on, in one transaction. False after the
// last.
template <class Iterator, class Take>
bool take_some(const Connection& db, Iterator& next, const Iterator end, Take take) {
  const Step step;
  if (next == end) return false;
  db.transaction([&] {
    while (next != end && !step.is_over()) take(db, *next++);
  });
  return next != end;
}

template <class Result>
class [[nodiscard]] Steps {
 public:
  struct promise_type;

  Steps(Steps&& other) noexcept : coroutine_(std::exchange(other.coroutine_, nullptr)) {}
  Steps& operator=(Steps&&) = delete;
  ~Steps() {
    if (coroutine_) coroutine_.destroy();
  }

  bool do_next() {  // True when it was the last one.
    promise_type& promise = coroutine_.promise();
    if (!promise.next) {
      promise.next_of_outermost = coroutine_;
      promise.next = &promise.next_of_outermost;
    }
    promise.next->resume();
    return coroutine_.done();
  }
  Result result() {  // After the last one. Throws what the coroutine has thrown.
    if (coroutine_.promise().failure) std::rethrow_exception(coroutine_.promise().failure);
    return std::move(*coroutine_.promise().result);
  }
  Result finish() && {  // Where nobody else waits.
    while (!do_next()) {
    }
    return result();
  }

  // With these another coroutine can await it: its steps are then steps of that one.
  bool await_ready() const { return false; }
  template <class Outer>
  std::coroutine_handle<> await_suspend(std::coroutine_handle<Outer> outer) {
    promise_type& promise = coroutine_.promise();
    promise.awaited_by = outer;
    promise.next = outer.promise().next;
    return *promise.next = coroutine_;
  }
  Result await_resume() { return result(); }

 private:
  explicit Steps(std::coroutine_handle<promise_type> coroutine) : coroutine_(coroutine) {}

  std::coroutine_handle<promise_type> coroutine_;
};

template <class Result>
struct Steps<Result>::promise_type {
  std::optional<Result> result;
  std::exception_ptr failure;
  std::coroutine_handle<> awaited_by = std::noop_coroutine();
  std::coroutine_handle<>* next =
      nullptr;  // Which coroutine does the next step: those that await each other share it.
  std::coroutine_handle<> next_of_outermost;

  struct GoBack {
    bool await_ready() const noexcept { return false; }
    std::coroutine_handle<> await_suspend(std::coroutine_handle<promise_type> ended) const noexcept {
      return *ended.promise().next = ended.promise().awaited_by;
    }
    void await_resume() const noexcept {}
  };

  Steps get_return_object() { return Steps(std::coroutine_handle<promise_type>::from_promise(*this)); }
  std::suspend_always initial_suspend() const noexcept { return {}; }
  GoBack final_suspend() const noexcept { return {}; }
  void return_value(Result value) { result.emplace(std::move(value)); }
  void unhandled_exception() { failure = std::current_exception(); }
};

// For what only computes, and can't be cut into steps: a thread does it meanwhile.
template <class Work>
Steps<std::invoke_result_t<Work>> beside(Work work) {
  auto result = std::async(std::launch::async, std::move(work));
  // Whoever comes waits for the end of such a look.
  while (result.wait_for(std::chrono::microseconds(100)) != std::future_status::ready)
    co_await others_go_first;
  co_return result.get();
}

// For calls that take large bodies.
template <class Read>
Steps<std::invoke_result_t<Read>> read_in_steps(const Request& request, Read read) {
  constexpr size_t kQuickBody = 64 << 10;
  if (request.body.size() <= kQuickBody) co_return read();
  co_return co_await beside(read);
}

}  // namespace quorva::service
