// An answer that is made beside the thread of the server, and may come piece by piece as server-sent events.
//
// Whoever asked for a stream is told something every 15 seconds, because a line that stays silent counts as
// dead. So the stream begins with the first event or after that time; until then it can still be a refusal.
#pragma once

#include <fmt/format.h>
#include <libsoup/soup.h>

#include <functional>
#include <memory>
#include <string_view>

#include "base/task.h"
#include "service/http/server.h"

namespace quorva::service {

// Made, used and let go by the thread of the server only.
class PendingReply : public std::enable_shared_from_this<PendingReply> {
 public:
  PendingReply(SoupServerMessage* message, Run run);
  ~PendingReply();
  PendingReply(const PendingReply&) = delete;

  void watch_caller();  // Stops the run when it hangs up.
  void give_signs_of_life();
  EventStream stream();  // What the other thread has of it.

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
