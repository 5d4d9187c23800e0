// The devices whose websocket is open now, and the tool calls that wait for them. relay/link/protocol.h shows
// what is said on a line.
//
// All of it runs on the thread of the server, and a waiting call takes no thread. Each line keeps its own
// calls, so no socket can answer what another was asked.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <string_view>

#include "db/engine/database.h"
#include "json/value.h"
#include "relay/link/protocol.h"
#include "service/relay/devices/socket.h"

namespace quorva::service {

struct ToolOutcome {
  bool is_error = false;
  std::string text;  // The result as JSON, or a sentence.
};

class Switchboard {
 public:
  using Answer = std::function<void(const ToolOutcome&)>;

  explicit Switchboard(std::shared_ptr<Database> database);
  ~Switchboard();

  // It has ten seconds to register. Of those that have not yet, each network address may have 100 open;
  // `caller` is that address.
  void take(const std::string& caller, SoupWebsocketConnection* connection);

  // Asks the account's device that connected last. Answers exactly once: at once when there is none or its
  // socket closes, and else within 30 seconds.
  void call_tool(const std::string& account, json::Value name, json::Value arguments, Answer answer);

  void hang_up_revoked(const std::string& account);

 private:
  struct Line;

  void hear(Line& line, std::string_view text);
  void register_device(Line& line, relay::DeviceProof device);
  void keep_pinging(Line& line);
  bool is_revoked(const Line& line) const;
  void hang_up(Line& line, int code);

  const std::shared_ptr<Database> database_;
  std::list<std::shared_ptr<Line>>
      lines_;  // Those that have registered stand in the order in which they did.
  uint64_t last_call_id_ = 0;
};

}  // namespace quorva::service
