// The door of the service: takes requests, finds who answers them, and writes the answer.
//
//   server.get("/api/v2/teams/<id>/policy/", [&](const Request& request) {
//     return json_reply(policy_of(request.parts[0]));
//   });
//
// Who gets in at all is told in gate.h, and how slow a request may be in intake.h.
//
// In a shared service nobody waits for somebody else who asks for much:
//   - calls wait in lines, one for each account, or without a sign-in for each network (lines.h);
//   - a body has at most 1 MiB, unless the call says more where it is added, and an answer 16 MiB;
//   - what takes longer than a tenth of a second is answered in steps (steps.h).
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/task.h"
#include "json/record.h"
#include "service/http/refusal.h"
#include "service/http/sharing.h"
#include "texts/language.h"

typedef struct _SoupWebsocketConnection SoupWebsocketConnection;

namespace quorva::service {

using Fields = std::map<std::string, std::string, std::less<>>;
std::string value_of(const Fields& fields, std::string_view name);  // Empty when there is none.

struct Request {
  std::string path;
  std::vector<std::string> parts;  // What stands in the path where the route has "<...>".
  std::string query_text;          // As it stands behind the "?".
  Fields query;
  Fields headers;  // By their names in lower case.
  std::string body;
  std::string caller;  // Its network address. Empty for Quorva's own service, which has only one.

  std::string header(std::string_view name) const { return value_of(headers, name); }
  std::string cookie(std::string_view name) const;  // Empty when there is none.
  std::string bearer() const;                       // The token that the caller shows, or an empty text.
  // In which a page answers: what `lang` says here or has said before, or else what the browser asks for.
  const Language& language() const;

  // The body as the record that the call takes. Throws Refusal.
  template <class Record>
  Record read() const {
    expect_few_values(kMostValues);
    try {
      return json::from_json<Record>(std::string_view(body));
    } catch (const json::ReadError& error) {
      refuse_body(error);
    }
  }
  Fields form() const;  // The fields of a page's form.

  static constexpr size_t kMostValues = 500'000;  // Each takes some sixty bytes of memory, also "[]".
  void expect_few_values(size_t most) const;      // From somebody in a shared service. Throws Refusal.

 private:
  [[noreturn]] static void refuse_body(const json::ReadError& error);
};

struct Reply {
  unsigned status = 200;
  std::string type = "application/json";
  std::string body = {};
  std::vector<std::pair<std::string, std::string>> headers = {};
  std::string refusal = {};         // Its sentence, if it is one.
  std::filesystem::path file = {};  // In place of the body. It is mapped (mmap), never copied into memory.
};

template <class Record>
Reply json_reply(const Record& record) {
  return {.body = json::to_json_string(record)};
}

// Who asked for an answer in pieces.
struct EventStream {
  Run run;                                           // Stopped when the caller has hung up.
  std::function<void(std::string_view event)> send;  // What stands after "data: ".
};

template <class Result = Reply>
class Steps;

inline constexpr size_t kUsualBody = 1 << 20;

class Server {
 public:
  using Handler = std::function<Reply(const Request&)>;

  // Takes what comes in at this socket. In the folder Quorva leaves the address of pages that may call, too.
  // Throws Error.
  Server(int listening_socket, std::filesystem::path folder, std::optional<Sharing> sharing = std::nullopt);
  ~Server();

  std::string address() const;  // Every link begins with it: "http://127.0.0.1:41234"

  // Whose line a call waits in: the account that its caller is signed in to, or an empty text. Whatever
  // proves no account must count as none, or anybody could fill the line of somebody else.
  void tell_accounts_by(std::function<std::string(const Request&)> account_of);

  // A slash at the end of a path makes no difference. Handlers run one after another.
  void get(std::string route, Handler handler) { add("GET", std::move(route), std::move(handler)); }
  void post(std::string route, Handler handler) { add("POST", std::move(route), std::move(handler)); }
  void patch(std::string route, Handler handler) { add("PATCH", std::move(route), std::move(handler)); }
  void remove(std::string route, Handler handler) { add("DELETE", std::move(route), std::move(handler)); }
  // Others have their turn between two steps.
  using SteppedHandler = std::function<Steps<>(const Request&)>;
  void get_in_steps(std::string route, SteppedHandler handler) {
    add_in_steps("GET", std::move(route), std::move(handler), kUsualBody);
  }
  void post_in_steps(std::string route, SteppedHandler handler, size_t largest_body = kUsualBody) {
    add_in_steps("POST", std::move(route), std::move(handler), largest_body);
  }
  void remove_in_steps(std::string route, SteppedHandler handler) {
    add_in_steps("DELETE", std::move(route), std::move(handler), kUsualBody);
  }

  // These run beside the others. For what only computes, as checking a password does:
  void post_slow(std::string route, Handler handler);
  // For what waits, perhaps for minutes, for another service. The run is stopped when the caller has hung up.
  using WaitingHandler = std::function<Reply(const Request&, const Run& run)>;
  void post_waiting(std::string route, WaitingHandler handler, size_t largest_body = kUsualBody) {
    add_waiting("POST", std::move(route), std::move(handler), largest_body, false);
  }
  void get_waiting(std::string route, WaitingHandler handler) {
    add_waiting("GET", std::move(route), std::move(handler), kUsualBody, false);
  }
  void remove_waiting(std::string route, WaitingHandler handler) {
    add_waiting("DELETE", std::move(route), std::move(handler), kUsualBody, false);
  }
  // The same for what asks a language model. Each account does so twice at a time.
  void post_for_model(std::string route, WaitingHandler handler, size_t largest_body = kUsualBody) {
    add_waiting("POST", std::move(route), std::move(handler), largest_body, true);
  }
  // With an answer in pieces. What the handler returns counts only when there was none; what it throws after
  // the first one reaches the caller as an event with `error`.
  using StreamHandler = std::function<Reply(const Request&, const EventStream& events)>;
  void post_stream(std::string route, StreamHandler handler, size_t largest_body = kUsualBody);
  // For what waits for somebody else, and needs no thread for that. The handler throws, or sees to it that
  // `answer` is called once, now or later, on the thread of the server.
  using Answer = std::function<void(const Reply&)>;
  using LaterHandler = std::function<void(const Request&, const Answer& answer)>;
  void post_later(std::string route, LaterHandler handler);

  // Only whoever passes the gate gets a websocket. It closes unless the handler takes a reference to it.
  using WebsocketHandler = std::function<void(const Request&, SoupWebsocketConnection*)>;
  void websocket(const std::string& path, WebsocketHandler handler);

  struct Call {
    std::string method;
    std::string route;
    size_t largest_body;
  };
  std::vector<Call> calls() const;  // All that was added, but for websockets.
  void watch_turns(
      const std::function<void(const std::string& line, bool is_its_turn)>& watch);  // See lines.h.

  // Answers until SIGTERM or SIGINT, or until `is_needed` says no. That is asked every two seconds and told
  // when the last call came.
  void run(std::function<bool(SteadyTime last_call)> is_needed);
  // While the answer is held, `is_needed` is not asked. For work that must not be cut off; any thread may
  // call.
  [[nodiscard]] std::shared_ptr<void> stay_up();

 private:
  void add(const char* method, std::string route, Handler handler);
  void add_in_steps(const char* method, std::string route, SteppedHandler handler, size_t largest_body);
  void add_waiting(const char* method, std::string route, WaitingHandler handler, size_t largest_body,
                   bool asks_model);

  struct Door;
  std::unique_ptr<Door> door_;
};

}  // namespace quorva::service
