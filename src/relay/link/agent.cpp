#include "relay/link/agent.h"

#include <algorithm>
#include <chrono>

#include "base/log.h"
#include "net/websocket.h"
#include "relay/link/messages.h"
#include "relay/link/relay_service.h"

namespace quorva::relay {
namespace {

constexpr std::chrono::seconds kShortestPause{1};
constexpr std::chrono::seconds kLongestPause{30};
constexpr std::chrono::seconds kConnectTime{15};

std::string register_message(const EnrollResp& enrolment) {
  return json::to_json_string(json::Value(json::Value::Object{{"type", "register"},
                                                              {"relay_device_id", enrolment.relay_device_id},
                                                              {"device_secret", enrolment.device_secret},
                                                              {"secret_version", enrolment.secret_version}}));
}

// Ends only by throwing: an Error, or Stopped when the run is stopped or the relay has been silent too long.
void relay_connect_and_serve(const EnrollResp& enrolment, const ToolSources& sources, const Run& run,
                             std::chrono::seconds& pause) {
  WebSocket socket(present_relay_url(enrolment), run.child(kConnectTime));
  socket.send(register_message(enrolment));
  Run until_next_ping = run.child(kLongestSilence);
  while (true) {
    const json::Value message = json::parse_if_json(socket.receive(until_next_ping)).value_or(nullptr);
    if (has_type(message, "ping")) until_next_ping = run.child(kLongestSilence);
    if (has_type(message, "registered")) {
      log_info("[relay] connected");
      pause = kShortestPause;
    }
    const std::optional<std::string> answer = handle_relay_message(message, sources, run);
    if (answer && !run.stopped()) socket.send(*answer);
  }
}

}  // namespace

AgentEnd relay_agent_loop(const EnrollResp& enrolment, const ToolSources& sources, const Run& run) {
  for (std::chrono::seconds pause = kShortestPause;; pause = std::min(pause * 2, kLongestPause)) {
    try {
      relay_connect_and_serve(enrolment, sources, run, pause);
    } catch (const Stopped&) {
      if (!run.stopped()) log_warn("[relay] the relay does not answer");
    } catch (const WebSocketError& error) {
      if (error.close_code == kRevoked) return AgentEnd::kRevoked;
      log_warn("[relay] no connection: {}", error.what());
    } catch (const Error& error) {
      log_warn("[relay] cannot connect: {}", error.what());
    }
    if (!run.wait_for(pause)) return AgentEnd::kStopped;
  }
}

}  // namespace quorva::relay
