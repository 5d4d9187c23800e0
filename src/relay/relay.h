// The relay lets assistants from outside search this device's knowledge graph. They speak the Model Context
// Protocol (MCP) with the service (service/relay), which passes each tool call on over a websocket that this
// device has opened: no port is opened here.
//
//   tools/   what assistants may ask, and what they never get to see
//   link/    the enrolment, and the agent that holds the websocket
//
// This object sees to it that an agent runs exactly while the device is enrolled. Any thread may call it.
#pragma once

#include <mutex>
#include <optional>

#include "account/tokens.h"
#include "base/task.h"
#include "base/workers.h"
#include "relay/link/enrolment.h"
#include "relay/tools/tool_calls.h"

namespace quorva::relay {

class Relay {
 public:
  Relay(ToolSources sources, Tokens& tokens, Run::Tracker tracker);
  ~Relay();

  void resume();  // At the start: goes on with the stored enrolment, if there is one. Never fails.

  // Replaces an earlier enrolment. Throws Error with a text for the person; nothing has changed then.
  RelayStatus enroll(const Run& run);

  // Assistants are cut off before the service is told, and whatever it answers. One that is out of reach is
  // told at the next start, or before the next enrolment. They throw DatabaseError.
  void disconnect(const Run& run);
  void disconnect_without_waiting();

 private:
  void spawn_relay_agent(const EnrollResp& enrolment);  // Under the lock.
  void end_enrolment();
  void say_farewell(const Run& run);  // If one is stored. It stays stored until the service has heard it.
  void say_farewell_in_background();
  void forget_revoked(const Run& agent);

  const ToolSources sources_;
  Tokens& tokens_;
  const Run life_;

  std::mutex mutex_;  // Guards what follows, and the stored enrolment. Nobody waits for the service under it.
  Run agent_;
  Run enrolling_ = life_.child();  // Stopped by a disconnect, for enrolments that are under way then.

  Workers background_;  // Last: its threads use all of the above until they end.
};

}  // namespace quorva::relay
