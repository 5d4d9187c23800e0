// An answer that takes its time, and may come piece by piece as a stream of events.
//
// Whoever asked is told something every 15 seconds, because a line that stays silent counts as dead. So the
// answer begins with the first event or after that time; until then it can still be a refusal.
#pragma once

#include <fmt/format.h>
#include <libsoup/soup.h>

#include <functional>
#include <memory>
#include <string_view>

#include "base/task.h"

namespace quorva::service {

// What the thread that answers has of it.
struct EventStream {
  Run run;                                           // Stopped when the caller has hung up.
  std::function<void(std::string_view event)> send;  // What stands after "data: ".
};

// The other end of it. It is made, used and let go by the server's own thread only.
class OpenAnswer : public std::enable_shared_from_this<OpenAnswer> {
 public:
  OpenAnswer(SoupServerMessage* message, Run run);
  ~OpenAnswer();
  OpenAnswer(const OpenAnswer&) = delete;

  void watch_caller();  // Stops the run when it hangs up.
  void give_signs_of_life();
  EventStream stream();

  SoupServerMessage* message() const { return message_; }
  bool has_begun() const { return has_begun_; }
  void send_event(std::string_view event) { send(fmt::format("data: {}\n\n", event)); }
  void end();

 private:
  void send(std::string_view text);

  SoupServerMessage* const message_;
  const Run run_;
  GSource* hang_up_ = nullptr;
  std::shared_ptr<void> next_sign_;
  bool has_begun_ = false;
};

// Does it soon, on the thread of the server.
void on_server_thread(std::function<void()> what);

}  // namespace quorva::service
