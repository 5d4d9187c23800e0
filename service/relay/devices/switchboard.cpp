/*
 * Carries tool calls to the devices' websockets and the results back. take() makes a Line for each
 * connection, hear() lets it register, and call_tool() sends to the account's line that registered
 * last; the device's result, a time limit or hang_up() then ends the call. lines_ owns the lines,
 * while timers hold them weakly. There are no locks: timers come back to the server's thread, and
 * callers must be on it too. After hang_up() a line may be gone, so the caller must not touch it
 * again.
 */
#include "service/relay/devices/switchboard.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>
#include <ranges>
#include <utility>

#include "base/clock.h"
#include "base/log.h"
#include "base/timer.h"
#include "json/members.h"
#include "relay/link/protocol.h"
#include "service/http/pending_reply.h"
#include "service/relay/devices/devices.h"

namespace quorva::service {
namespace {

constexpr std::chrono::seconds kRegisterTime{10};
constexpr std::chrono::seconds kAnswerTime{30};
constexpr size_t kLongestRegistration = 4096;
constexpr std::ptrdiff_t kMostUnregistered = 100;

// Close codes of RFC 6455. After them a device connects anew.
constexpr int kGoingAway = 1001;
constexpr int kPolicyViolation = 1008;

ToolOutcome not_running() {
  return {true, "Quorva is not running on the connected computer."};
}

}  // namespace

struct Switchboard::Line : std::enable_shared_from_this<Line> {
  struct Call {
    Answer answer;
    // Lives in the call, so that ending the call drops its timer too.
    std::shared_ptr<void> time_limit;
  };

  std::string caller;
  // Optional because the listeners need the line's address before the socket can be made.
  std::optional<Socket> socket;
  relay::DeviceProof device;
  std::string account;  // Empty until the device has registered.
  SteadyTime last_heard;
  std::shared_ptr<void> next_look;  // At whether it has registered, and then at whether it still answers.
  std::map<uint64_t, Call> calls;

  // On the thread of the server, unless the line or the returned handle has gone by then.
  [[nodiscard]] std::shared_ptr<void> later(std::chrono::seconds time, std::function<void()> what) {
    return call_later(time, [line = weak_from_this(), what = std::move(what)] {
      on_server_thread([line, what] {
        try {
          if (const auto alive = line.lock()) what();
        } catch (const DatabaseError& error) {
          log_warn("A device's line was not looked after: {}", error.what());
        }
      });
    });
  }

  void end_call(uint64_t id, const ToolOutcome& outcome) {
    // The call leaves the map before its answer runs, so a result that comes after the time limit
    // finds nothing, and no call is answered twice.
    if (auto call = calls.extract(id)) call.mapped().answer(outcome);
  }
};

Switchboard::Switchboard(std::shared_ptr<Database> database) : database_(std::move(database)) {}

Switchboard::~Switchboard() = default;

void Switchboard::take(const std::string& caller, SoupWebsocketConnection* connection) {
  // Registered lines do not count: the limit is on connections of one caller that still wait to
  // register.
  const auto unregistered = std::ranges::count_if(
      lines_, [&](const auto& line) { return line->account.empty() && line->caller == caller; });
  if (unregistered >= kMostUnregistered) return;  // Then it closes.
  Line& line = *lines_.emplace_back(std::make_shared<Line>());
  line.caller = caller;
  line.socket.emplace(connection,
                      Socket::Listener{.heard = [this, &line](std::string_view text) { hear(line, text); },
                                       .closed = [this, &line] { hang_up(line, kGoingAway); }});
  line.socket->limit_messages(kLongestRegistration);
  // When the device registers, the ping timer takes the place of this one.
  line.next_look = line.later(kRegisterTime, [this, &line] {
    if (line.account.empty()) hang_up(line, kPolicyViolation);
  });
}

void Switchboard::call_tool(const std::string& account, json::Value name, json::Value arguments,
                            Answer answer) {
  // A new password deletes devices by a trigger in the database, which tells this object nothing,
  // so it asks before each call.
  hang_up_revoked(account);
  const auto newest = std::ranges::find(lines_ | std::views::reverse, account, &Line::account);
  if (newest == lines_.rend()) return answer(not_running());

  Line& line = **newest;
  const uint64_t id = ++last_call_id_;
  line.calls[id] = {std::move(answer),
                    line.later(kAnswerTime, [&line, id] { line.end_call(id, not_running()); })};
  // If the socket is no longer open, send() drops the message and the time limit gives the answer.
  line.socket->send(json::to_json_string(json::Value(json::Value::Object{
      {"type", "tool_call"}, {"id", id}, {"name", std::move(name)}, {"arguments", std::move(arguments)}})));
}

void Switchboard::hang_up_revoked(const std::string& account) {
  for (auto next = lines_.begin(); next != lines_.end();) {
    // Steps on first, since hang_up() takes this line out of the list.
    Line& line = **next++;
    if (line.account == account && is_revoked(line)) hang_up(line, relay::kRevoked);
  }
}

void Switchboard::hear(Line& line, std::string_view text) {
  // Any message counts as a sign of life, even one that is ignored below.
  line.last_heard = steady_now();
  try {
    const json::Members message(text);
    const std::string type = message.read<std::string>("type");
    if (line.account.empty()) {
      type == "register" ? register_device(line, json::from_json<relay::DeviceProof>(text))
                         : hang_up(line, kPolicyViolation);
    } else if (type == "tool_result") {
      // A result is passed on as it stands.
      const bool is_ok = message.read<bool>("ok");
      // The first member says whether it failed: "ok" true with the result {"a":1} becomes false
      // and that JSON text, "ok" false becomes true and the error's text.
      line.end_call(message.read<uint64_t>("id"), {!is_ok, is_ok ? std::string(message.text_of("result"))
                                                                 : message.read<std::string>("error")});
    }
  } catch (const json::ReadError&) {
    hang_up(line, kPolicyViolation);
  }
}

void Switchboard::register_device(Line& line, relay::DeviceProof device) {
  const std::optional<std::string> account = account_of_device(database_, device);
  if (!account) return hang_up(line, relay::kRevoked);
  line.device = std::move(device);
  line.account = *account;
  // Moves the line to the back, where call_tool() looks first. With A registered and B and C
  // waiting, B's registration makes the order A, C, B, and B gets the calls if both are of one
  // account.
  lines_.splice(lines_.end(), lines_, std::ranges::find(lines_, line.shared_from_this()));
  line.socket->limit_messages(relay::kLongestResult);
  keep_pinging(line);
  line.socket->send(R"({"type":"registered"})");
}

// The socket of a computer that has gone to sleep stays open, and would swallow the calls for another.
void Switchboard::keep_pinging(Line& line) {
  // The next look is set before the checks, because hang_up() may end the line, and because a
  // DatabaseError from is_revoked() would otherwise stop the pings for good.
  line.next_look = line.later(relay::kPingPause, [this, &line] {
    keep_pinging(line);
    if (steady_now() - line.last_heard >= relay::kLongestSilence) return hang_up(line, kGoingAway);
    if (is_revoked(line)) return hang_up(line, relay::kRevoked);
    line.socket->send(R"({"type":"ping"})");
  });
}

bool Switchboard::is_revoked(const Line& line) const {
  return !account_of_device(database_, line.device);
}

void Switchboard::hang_up(Line& line, int code) {
  // The list may hold the last reference, so this one keeps the line until its calls are answered.
  // The line leaves the list before that, so that an answer which calls a tool at once cannot pick
  // it again.
  const std::shared_ptr<Line> until_done = line.shared_from_this();
  lines_.remove(until_done);
  line.socket->close(code);
  while (!line.calls.empty()) line.end_call(line.calls.begin()->first, not_running());
}

}  // namespace quorva::service
