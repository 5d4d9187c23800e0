// Events: what the core tells the pages without being asked.
//
//   inline constexpr Event<SortProgress> kSortProgress{"sort-progress"};
//   inline constexpr Event<void> kAuthExpired{"auth-expired"};   // Its name says it all.
//
//   events.send(kSortProgress, progress);            // to every window
//   events.send(kAuthExpired);
//   report(run, kSortProgress, progress, 100ms);     // as progress of a run
#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/task.h"
#include "json/record.h"

namespace quorva {

template <class Payload>
struct Event {
  std::string_view name;
};

// The way to the pages. Whoever draws the windows implements it; any thread may call it.
class Events {
 public:
  virtual ~Events() = default;
  virtual void send_text(std::string_view event, std::string payload_json) = 0;

  template <class Payload>
  void send(Event<Payload> event, const Payload& payload) {
    send_text(event.name, json::to_json_string(payload));
  }
  void send(Event<void> event) { send_text(event.name, "null"); }
};

template <class Payload>
void report(const Run& run, Event<Payload> event, std::type_identity_t<Payload> payload,
            std::chrono::milliseconds at_most_every = std::chrono::milliseconds{0}) {
  run.report(
      event.name, [payload = std::move(payload)] { return json::to_json_string(payload); }, at_most_every);
}

}  // namespace quorva
