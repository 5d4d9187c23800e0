/*
 * Takes requests from libsoup, decides who answers them and when, and writes the answers.
 * `Door::take` lets the gate admit a request, finds its websocket or route, pauses the message and
 * puts the work into one of several `Lines`: on the server's own thread, or on a pool of workers.
 * Whatever comes out, a thrown refusal included, becomes a `Reply` and reaches `Door::end` on the
 * server's thread, which writes it and lets the message go. Queued work refers to its route, so
 * routes have to be added before `run`.
 */
#include "service/http/server.h"

#include <fmt/format.h>
#include <glib-unix.h>
#include <libsoup/soup.h>
#include <sqlite3.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <set>

#include "base/held_connections.h"
#include "base/log.h"
#include "base/panic.h"
#include "base/query.h"
#include "base/text.h"
#include "base/workers.h"
#include "db/engine/database.h"
#include "json/sentence.h"
#include "net/refusals.h"
#include "os/system_error.h"
#include "service/http/gate.h"
#include "service/http/intake.h"
#include "service/http/lines.h"
#include "service/http/page.h"
#include "service/http/pending_reply.h"
#include "service/http/steps.h"
#include "service/http/websocket_upgrade.h"

namespace quorva::service {
namespace {

constexpr size_t kSlowCallsAtOnce = 2;
constexpr size_t kWaitingCallsAtOnce = 32;
constexpr int kLooksBetweenTurns = 5;
// A longer step is logged, not cut short.
constexpr std::chrono::milliseconds kLongestStep{100};
// When the service is shared:
constexpr size_t kSlowCallsOfOneLine = 1;
constexpr size_t kWaitingCallsOfOneLine = 8;
constexpr size_t kModelCallsOfOneLine = 2;
constexpr size_t kLargestAnswer = 16 << 20;
constexpr size_t kMostValuesAtOnce = 20'000;  // In a body that is read while others wait.
constexpr unsigned kSecondsBetweenLooks = 2;
constexpr const char* kLanguageCookie = "quorva_language";

// Two slashes enclose an empty part: pages write their own path into links, and "//authorize" leads
// elsewhere.
std::vector<std::string_view> parts_of(std::string_view path) {
  // "/a//b/" loses its last slash and gives "a", "" and "b"; "/" gives no parts at all. The first
  // character is dropped unseen, so a path has to begin with a slash.
  if (path.ends_with('/')) path.remove_suffix(1);
  std::vector<std::string_view> parts;
  while (!path.empty()) {
    path.remove_prefix(1);
    parts.push_back(path.substr(0, path.find('/')));
    path.remove_prefix(parts.back().size());
  }
  return parts;
}

// Programs read JSON, and people a page.
Reply reply_of(const Refusal& refusal, const Request& request) {
  const std::string sentence = refusal.what();
  // Browsers name text/html among what they accept.
  if (request.header("accept").find("text/html") != std::string::npos) {
    // What only a program can do wrong says nothing to somebody who opened its address in a browser.
    const bool is_for_programs = refusal.sentence().code == kProgramError.code;
    Reply page = refusal_page(request.language(), "refused",
                              is_for_programs ? Refusal(refusal.status, refusals::kOnlyQuorva) : refusal);
    // The reply keeps the real sentence even where the page shows the general one.
    page.refusal = sentence;
    return page;
  }
  // Compared as a whole: "application/json, text/plain" still gets the plain sentence.
  if (refusal.is_plain_text && request.header("accept") != "application/json") {
    return {
        .status = refusal.status, .type = "text/plain; charset=utf-8", .body = sentence, .refusal = sentence};
  }
  json::Value::Object body{{"detail", sentence}, {"message", sentence}};
  if (auto phrase = json::phrase_value(refusal.sentence()); !phrase.is_null())
    body["phrase"] = std::move(phrase);
  if (!refusal.code.empty()) body["code"] = refusal.code;
  if (!refusal.code.empty() || refusal.is_in_error) body["error"] = sentence;
  return {.status = refusal.status,
          .body = json::to_json_string(json::Value(std::move(body))),
          .refusal = sentence};
}

// Links and redirects from page to page need not carry it on.
void keep_language(SoupServerMessage* message, const Request& request) {
  // Only a language named in the address is remembered, and an unknown one leaves an earlier
  // cookie alone. Without an expiry the cookie lasts as long as the browser's session.
  const Language* language = Language::named(value_of(request.query, "lang"));
  if (!language) return;
  soup_message_headers_append(
      soup_server_message_get_response_headers(message), "Set-Cookie",
      fmt::format("{}={}; Path=/; HttpOnly; SameSite=Lax", kLanguageCookie, language->code()).c_str());
}

// For what has just been caught.
Reply reply_of_failure(const Request& request) {
  try {
    // Throws the current exception again to sort it by type, so this may be called only from
    // within a catch block; elsewhere it would end the program. The general case has to stay last,
    // or it would catch what the others are for.
    throw;
  } catch (const Refusal& refusal) {
    return reply_of(refusal, request);
  } catch (const Stopped&) {
    return {};  // Nobody reads it.
  } catch (const DatabaseError& error) {
    if (error.code == SQLITE_CONSTRAINT_TRIGGER) {  // See accounts/room.h: no other trigger fails.
      return reply_of(Refusal(413, refusals::kNoRoom), request);
    }
    if (const Sentence why = error.for_people(); why.code == kDiskFull.code) {
      return reply_of(Refusal(507, why), request);
    }
    // The cause goes no further than the log; the caller gets a general sentence.
    write_panic_log();
    return reply_of(Refusal(500, refusals::kServiceFault), request);
  } catch (const std::exception&) {
    write_panic_log();
    return reply_of(Refusal(500, refusals::kServiceFault), request);
  }
}

Fields read_fields(std::string_view text) {
  Fields fields;
  // When a name comes twice the last value wins: "a=1&a=2" gives "2".
  for (auto& [name, value] : read_query(text)) fields[std::move(name)] = to_valid_utf8(value);
  return fields;
}

Request read_request(SoupServerMessage* message, const char* path) {
  Request request;
  request.path = path;
  const char* query = g_uri_get_query(soup_server_message_get_uri(message));
  request.query_text = query ? query : "";
  request.query = read_fields(request.query_text);
  // Names are put in lower case, so look-ups have to use that, as `header("accept")` does. A
  // header that is repeated leaves its last value.
  soup_message_headers_foreach(
      soup_server_message_get_request_headers(message),
      [](const char* name, const char* value, gpointer headers) {
        (*static_cast<Fields*>(headers))[to_lower(name)] = value;
      },
      &request.headers);
  const SoupMessageBody* body = soup_server_message_get_request_body(message);
  // `expect` asks before anything of the body has been read; the request then has an empty one.
  if (body->data) request.body.assign(body->data, static_cast<size_t>(body->length));
  return request;
}

}  // namespace

// A field that is missing and one that is empty look the same to the caller.
std::string value_of(const Fields& fields, std::string_view name) {
  const auto found = fields.find(name);
  return found == fields.end() ? "" : found->second;
}

std::string Request::cookie(std::string_view name) const {
  const std::string all = header("cookie");
  for (const std::string_view part : split(all, ';')) {
    const std::string_view pair = trim(part);
    const size_t sign = pair.find('=');
    // The first cookie of that name counts, and its value may itself have equals signs: "a=b=c"
    // gives "b=c".
    if (sign != pair.npos && pair.substr(0, sign) == name) return std::string(pair.substr(sign + 1));
  }
  return "";
}

std::string Request::bearer() const {
  const std::string value = header("authorization");
  constexpr std::string_view kScheme = "Bearer ";
  // The scheme may be written in any case, so "bearer abc" gives "abc". `substr` takes what there
  // is of a shorter header.
  const bool has_token = equal_but_ascii_case(value.substr(0, kScheme.size()), kScheme);
  return has_token ? value.substr(kScheme.size()) : "";
}

const Language& Request::language() const {
  // What the address asks for goes before what was chosen earlier, and both go before the
  // browser's own list. English is left when nothing fits.
  if (const Language* asked_for = Language::named(value_of(query, "lang"))) return *asked_for;
  if (const Language* before = Language::named(cookie(kLanguageCookie))) return *before;
  const Language* spoken = nullptr;
  // The library sorts the list by preference and leaves out what has quality 0, so the first
  // language that we have is the best one. The list is ours to free.
  GSList* const wanted = soup_header_parse_quality_list(header("accept-language").c_str(), nullptr);
  for (const GSList* each = wanted; each && !spoken; each = each->next) {
    spoken = Language::closest_to(static_cast<const char*>(each->data));
  }
  soup_header_free_list(wanted);
  return spoken ? *spoken : Language::english();
}

void Request::expect_few_values(size_t most) const {
  // Each separator takes a byte, so a body of no more than `most` bytes cannot hold too many and
  // needn't be looked through. A request without a caller isn't limited.
  if (caller.empty() || body.size() <= most) return;
  size_t count = 0;
  bool is_quoted = false;
  for (size_t i = 0; i < body.size(); ++i) {
    if (body[i] == '\\') {
      // In "a\"b" the inner quote is skipped here; taken for the end of the text, it would turn
      // inside and outside around for all that follows.
      ++i;  // What follows ends no text.
    } else if (body[i] == '"') {
      is_quoted = !is_quoted;
    } else {
      // Counts separators, one fewer than the values of a plain list. {"a":"x,y","b":1} counts 1,
      // since the comma in the text is no separator.
      count += body[i] == '&' || (body[i] == ',' && !is_quoted);  // Of a form, or of JSON.
    }
  }
  if (count > most) throw Refusal(413, "This request holds too much.");
}

void Request::refuse_body(const json::ReadError& error) {
  throw Refusal(400, fmt::format("This request cannot be understood: {}", error.what()));
}

Fields Request::form() const {
  return read_fields(body);
}

// All the state of the server. Members are made in the order they are declared, not in that of the
// constructor's list: `intake` needs `soup`, and `gate` needs the port of `intake`.
struct Server::Door {
  // Where the call is answered: on the thread of the server, or beside it.
  enum class Kind { kAtOnce, kLater, kSlow, kWaiting, kForModel, kStream };
  // `kind` tells which handler is set: `in_steps` for kAtOnce, `later` for kLater, and `beside`
  // for all others. Queued work holds references to routes, which a growing vector would break.
  struct Route {
    std::string method;
    std::string path;
    Kind kind;
    size_t largest_body = kUsualBody;
    // One of these:
    SteppedHandler in_steps = {};
    LaterHandler later = {};
    StreamHandler beside = {};
  };

  Door(int listening_socket, std::filesystem::path folder, const std::optional<Sharing>& sharing)
      : is_shared(sharing.has_value()),
        intake(
            soup, listening_socket, sharing, [this](SoupServerMessage* message) { return expect(message); },
            [this](const std::string& line, std::function<void()> read_piece) {
              // Each piece is a work of its own and done after one turn, so the next piece has to
              // queue again.
              bodies.add(line, [read_piece = std::move(read_piece)] {
                read_piece();
                return true;
              });
            }),
        gate(intake.port(), std::move(folder), sharing) {}

  const bool is_shared;
  SoupServer* soup = soup_server_new(nullptr, nullptr);
  GMainLoop* loop = g_main_loop_new(nullptr, false);
  Intake intake;
  const Gate gate;
  std::function<std::string(const Request&)> account_of;
  std::vector<Route> routes;
  std::map<std::string, WebsocketHandler> websockets;  // By their paths.
  SteadyTime last_call = steady_now();
  std::function<bool(SteadyTime)> is_needed;
  // Atomic, because a handle from `stay_up` may be let go by another thread.
  std::atomic<int> works_to_finish = 0;

  // Each pending reply gets a child of this run, and `Server::run` stops it at the end.
  const Run all_calls;
  // Owns the replies. Queued work has just their address or a weak pointer, which is good until
  // `end` takes the reply out of here.
  std::set<std::shared_ptr<PendingReply>> pending_replies;
  // Work waiting in the loop holds this weakly and does nothing once the door is gone.
  const std::shared_ptr<Door*> self = std::make_shared<Door*>(this);
  const Lines::Start between_looks = [self = std::weak_ptr(self)](std::function<void()> work) {
    look_around(kLooksBetweenTurns, [self, work = std::move(work)] {
      if (self.lock()) work();
    });
  };
  // One at a time, as these and `calls` run on the single thread of the server.
  Lines bodies{1, 1, between_looks};  // Pieces of large ones.
  Lines calls{1, 1, between_looks};
  // The pools are made further down. Until the first work is added, the lines merely hold
  // references to them.
  Lines slow_calls = lines_of(slow_workers, kSlowCallsAtOnce, kSlowCallsOfOneLine);
  Lines waiting_calls = lines_of(waiting_workers, kWaitingCallsAtOnce, kWaitingCallsOfOneLine);
  // Apart from `waiting_calls`, so that slow answers of a model don't take up the places of other
  // calls.
  Lines model_calls = lines_of(model_workers, kWaitingCallsAtOnce, kModelCallsOfOneLine);
  // The last, since their end waits for work that uses the others.
  Workers slow_workers{"slow-calls", kSlowCallsAtOnce};
  Workers waiting_workers{"waiting-calls", kWaitingCallsAtOnce};
  Workers model_workers{"model-calls", kWaitingCallsAtOnce};

  ~Door() {
    g_object_unref(soup);
    g_main_loop_unref(loop);
  }

  // Takes in what comes meanwhile: a call passes the loop several times until it stands in its line.
  static void look_around(int times, std::function<void()> then) {
    // With 5 the work runs on the fifth pass, since each pass but the last just orders the next.
    on_server_thread([times, then = std::move(then)]() mutable {
      times > 1 ? look_around(times - 1, std::move(then)) : then();
    });
  }

  Lines lines_of(Workers& workers, size_t at_once, size_t of_one_line) const {
    // Unshared, all calls stand in one line, which may therefore use every worker. With two slow
    // workers, one caller gets both; in a shared service a line gets one and leaves the other to
    // somebody else.
    return {at_once, is_shared ? of_one_line : at_once,
            [&workers](std::function<void()> work) { workers.add(std::move(work)); }};
  }

  struct Found {
    const Route* route = nullptr;
    std::vector<std::string> parts;
    bool is_known_path = false;  // Perhaps only for other methods.
  };
  // The first route that fits both path and method wins, so where two fit, the one that was added
  // first answers.
  Found find(std::string_view method, std::string_view path) const {
    Found found;
    for (const Route& route : routes) {
      auto parts = match(route.path, path);
      if (!parts) continue;
      found.is_known_path = true;
      if (route.method == method) return {&route, std::move(*parts), true};
    }
    return found;
  }

  // What stands in the path where the route has "<...>".
  static std::optional<std::vector<std::string>> match(std::string_view route, std::string_view path) {
    std::vector<std::string> parts;
    if (route == path) return parts;
    const std::vector<std::string_view> wanted = parts_of(route);
    const std::vector<std::string_view> given = parts_of(path);
    if (wanted.size() != given.size()) return std::nullopt;
    for (size_t i = 0; i < wanted.size(); ++i) {
      // An empty part fills no placeholder: "/teams//" gives "teams" and "", which "/teams/<id>"
      // doesn't match, while "/teams/7/" matches with "7".
      if (wanted[i].starts_with('<') && !given[i].empty()) {
        parts.emplace_back(given[i]);
      } else if (wanted[i] != given[i]) {
        return std::nullopt;
      }
    }
    return parts;
  }

  // Whoever has a service of their own may import much at once.
  Intake::Expected expect(SoupServerMessage* message) const {
    if (!is_shared) return {kLargestBody, ""};
    const char* path = g_uri_get_path(soup_server_message_get_uri(message));
    const Route* route = find(soup_server_message_get_method(message), path).route;
    // A path that no route knows still gets a limit, as its body may arrive before the refusal.
    Intake::Expected expected{route ? route->largest_body : kUsualBody, ""};
    Request request = read_request(message, path);
    request.caller = gate.caller_of(message, request);
    try {
      // The same line is worked out again in `answer_in_turn`, where an error becomes the reply.
      // Here it merely leaves the name empty.
      expected.line = line_of(request);
    } catch (const Error&) {  // The answer will tell.
    }
    return expected;
  }

  // Nothing when it was refused.
  std::optional<Request> admit(SoupServerMessage* message, const char* path) {
    // Refused requests count as well, so they put off the end of a service that nobody needs.
    last_call = steady_now();
    Request request = read_request(message, path);
    request.caller = gate.caller_of(message, request);
    try {
      // The gate comes first, so a request that it refuses leaves no language cookie.
      gate.admit(message, request);
      keep_language(message, request);
      return request;
    } catch (const Refusal& refusal) {
      write(message, reply_of(refusal, request));
      return std::nullopt;
    }
  }

  void take(SoupServerMessage* message, const char* path) {
    // On a refusal the answer has been written already, and nothing more may be done with the
    // message.
    auto request = admit(message, path);
    if (!request) return;
    const std::string method = soup_server_message_get_method(message);
    // With this question a browser asks whether it may call from another origin. It needs no
    // route.
    if (method == "OPTIONS" && request->headers.contains("origin")) return write(message, {.status = 204});
    // Looked up before the routes and whatever the method, so a websocket hides a route with the
    // same path.
    if (const auto websocket = websockets.find(path); websocket != websockets.end()) {
      return upgrade_to_websocket(message, std::bind_front(websocket->second, std::move(*request)));
    }
    Found found = find(method, path);
    if (found.route) {
      request->parts = std::move(found.parts);
      return answer_in_turn(message, *found.route, std::move(*request));
    }
    write(message, reply_of(found.is_known_path ? Refusal(405, "This address takes other requests.")
                                                : Refusal(404, refusals::kNothingHere),
                            *request));
  }

  // The message waits, whether its caller does or not; whoever has hung up is noticed when it is written.
  void answer_in_turn(SoupServerMessage* message, const Route& route, Request request) {
    std::string line;
    try {
      // Before the pause, since a message that isn't paused goes out as soon as the handler
      // returns. After it, only `PendingReply::end` would send the answer.
      line = line_of(request);
    } catch (...) {
      return write(message, reply_of_failure(request));
    }
    // Without the pause the library would send an empty response when this returns.
    soup_server_message_pause(message);
    const auto& reply =
        *pending_replies.insert(std::make_shared<PendingReply>(message, all_calls.child())).first;
    switch (route.kind) {
      case Kind::kAtOnce:
        return calls.add(line, steps_for(route, std::move(request), reply));
      case Kind::kLater:
        // Done for the line as soon as the handler has been called, so others go on while the
        // answer is outstanding.
        return calls.add(line, [this, &route, request = std::move(request), reply = std::weak_ptr(reply)] {
          answer_later(route, request, reply);
          return true;
        });
      case Kind::kSlow:
        // Its caller isn't watched: handlers from `post_slow` don't get the run and couldn't be
        // stopped by it.
        return slow_calls.add(line, work_beside(route, std::move(request), *reply));
      case Kind::kStream:
        // Only streams get signs of life, since the first one sends status 200 and a refusal would
        // come too late for a plain answer.
        reply->give_signs_of_life();
        [[fallthrough]];
      case Kind::kForModel:
        reply->watch_caller();
        return model_calls.add(line, work_beside(route, std::move(request), *reply));
      case Kind::kWaiting:
        reply->watch_caller();
        return waiting_calls.add(line, work_beside(route, std::move(request), *reply));
    }
  }

  // Behind a proxy a whole office may have one address, so whoever is signed in never counts by that.
  std::string line_of(const Request& request) const {
    // The words in front keep the two kinds apart: an account that is named like an address
    // doesn't share that network's line.
    if (!is_shared) return "";
    const std::string account = account_of ? account_of(request) : "";
    return account.empty() ? "network " + request.caller : "account " + account;
  }

  Lines::Work steps_for(const Route& route, Request request, const std::shared_ptr<PendingReply>& reply) {
    struct Call {
      Request request;  // The coroutine refers to it.
      std::optional<Steps<>> steps;
    };
    // The lines call this once for each step. The request and the coroutine live in a shared
    // `Call`, so copies of the function go on with the same one.
    return [this, &route, reply = reply.get(),
            call = std::make_shared<Call>(Call{std::move(request), std::nullopt})] {
      const SteadyTime begin = steady_now();
      // The coroutine begins at its first turn, not when the call is queued, so a waiting call
      // costs little more than its request.
      if (!call->steps) call->steps.emplace(route.in_steps(call->request));
      const bool is_done = call->steps->do_next();
      if (const auto time = steady_now() - begin; time > kLongestStep) {
        log_warn("{} {} has kept the others waiting for {} ms", route.method, route.path,
                 std::chrono::duration_cast<std::chrono::milliseconds>(time).count());
      }
      if (!is_done) expect_no_connection();
      // `result` may throw, and within `run` that becomes a reply. `end` frees the reply, so
      // nothing may use it afterwards.
      if (is_done) end(reply, run([&] { return call->steps->result(); }, call->request));
      return is_done;
    };
  }

  void answer_later(const Route& route, const Request& request, const std::weak_ptr<PendingReply>& reply) {
    // The first answer takes the reply out of the set, and a second one finds nothing to lock. So
    // a handler that throws after it has answered does no harm. `end` runs right here, so the
    // answer has to be given on the server's thread.
    const Answer answer = [this, reply](const Reply& given) {
      if (const auto unanswered = reply.lock()) end(unanswered.get(), given);
    };
    try {
      route.later(request, answer);
    } catch (...) {
      answer(reply_of_failure(request));
    }
  }

  // Runs on a worker. `key` is just carried there and is used again on the server's thread; the
  // reply still exists then, as no one else ends it.
  Lines::Work work_beside(const Route& route, Request request, PendingReply& reply) {
    return [this, &route, request = std::move(request), events = reply.stream(), key = &reply] {
      Reply given = run([&] { return route.beside(request, events); }, request);
      on_server_thread([this, key, given = std::move(given)] { end(key, given); });
      return true;
    };
  }

  // Turns what a handler throws into a reply, for work in `Lines` must not throw.
  template <class Handle>
  static Reply run(Handle handle, const Request& request) {
    try {
      return handle();
    } catch (...) {
      return reply_of_failure(request);
    }
  }

  void end(PendingReply* answer, const Reply& reply) {
    if (is_shared && reply.body.size() > kLargestAnswer) {
      // Replaced by a short refusal, so this calls itself just once. The empty request names
      // nothing that it accepts and therefore gets JSON.
      return end(answer, reply_of(Refusal(413, "The answer to this request would be too large."), {}));
    }
    // Before the first event the status is still open. Afterwards 200 has gone out, so a refusal
    // can only follow as an event, and a reply without one adds nothing.
    if (!answer->has_begun()) {
      write(answer->message(), reply);
    } else if (!reply.refusal.empty()) {
      answer->send_event(json::to_json_string(json::Value(json::Value::Object{{"error", reply.refusal}})));
    }
    answer->end();
    // The set goes by the shared pointer, not the bare address. With this the set lets go of the
    // reply, so it is the last step.
    pending_replies.erase(answer->shared_from_this());
  }

  static bool attach(SoupServerMessage* message, const std::filesystem::path& file) {
    GMappedFile* mapped = g_mapped_file_new(file.c_str(), false, nullptr);
    if (!mapped) return false;
    GBytes* bytes = g_mapped_file_get_bytes(mapped);
    soup_message_body_append_bytes(soup_server_message_get_response_body(message), bytes);
    // The body holds the bytes, and they hold the mapping, so both references of ours can go
    // before anything is sent.
    g_bytes_unref(bytes);
    g_mapped_file_unref(mapped);
    return true;
  }

  static void write(SoupServerMessage* message, const Reply& reply) {
    // The file comes before any header: if it cannot be opened, a different reply is written, and
    // headers added by then would be there twice.
    if (!reply.file.empty() && !attach(message, reply.file)) {
      return write(message, reply_of(Refusal(404, refusals::kNothingHere), {}));
    }
    SoupMessageHeaders* headers = soup_server_message_get_response_headers(message);
    soup_message_headers_append(headers, "Cache-Control", "no-store");
    // The library keeps a connection for ever when its caller closes it first, and we would run out of files.
    soup_message_headers_append(headers, "Connection", "close");
    for (const auto& [name, value] : reply.headers) {
      soup_message_headers_append(headers, name.c_str(), value.c_str());
    }
    if (!reply.file.empty()) {
      // The contents are attached already, so only their type is left to set. A 204 gets neither
      // type nor body.
      soup_message_headers_replace(headers, "Content-Type", reply.type.c_str());
    } else if (reply.status != 204) {
      soup_server_message_set_response(message, reply.type.c_str(), SOUP_MEMORY_COPY, reply.body.data(),
                                       reply.body.size());
    }
    soup_server_message_set_status(message, reply.status, nullptr);
  }
};

Server::Server(int listening_socket, std::filesystem::path folder, std::optional<Sharing> sharing)
    : door_(std::make_unique<Door>(listening_socket, std::move(folder), sharing)) {
  // No path means every path: the door does the routing itself. It gets the bare address of the
  // door, which stays the same however the server's pointer is held.
  soup_server_add_handler(
      door_->soup, nullptr,
      [](SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, gpointer door) {
        static_cast<Door*>(door)->take(message, path);
      },
      door_.get(), nullptr);
}

// Written here, where `Door` is a complete type; its owner cannot delete it elsewhere.
Server::~Server() = default;

std::string Server::address() const {
  return door_->gate.address();
}

void Server::tell_accounts_by(std::function<std::string(const Request&)> account_of) {
  door_->account_of = std::move(account_of);
}

void Server::add(const char* method, std::string route, Handler handler) {
  // A plain handler becomes a coroutine with a single step. The coroutine uses the captured
  // handler in place without copying it, and that lives as long as the route.
  door_->routes.push_back({.method = method,
                           .path = std::move(route),
                           .kind = Door::Kind::kAtOnce,
                           .in_steps = [handler = std::move(handler)](const Request& request) -> Steps<> {
                             // Checked before the handler reads the body, since it keeps everybody
                             // waiting until it returns.
                             request.expect_few_values(kMostValuesAtOnce);
                             co_return handler(request);
                           }});
}

// The handler has to hand back the thread at short intervals by itself; between its steps other
// calls get their turn.
void Server::add_in_steps(const char* method, std::string route, SteppedHandler handler,
                          size_t largest_body) {
  door_->routes.push_back({.method = method,
                           .path = std::move(route),
                           .kind = Door::Kind::kAtOnce,
                           .largest_body = largest_body,
                           .in_steps = std::move(handler)});
}

void Server::post_slow(std::string route, Handler handler) {
  door_->routes.push_back(
      {.method = "POST",
       .path = std::move(route),
       .kind = Door::Kind::kSlow,
       .beside = [handler = std::move(handler)](const Request& request, const EventStream&) {
         return handler(request);
       }});
}

void Server::add_waiting(const char* method, std::string route, WaitingHandler handler, size_t largest_body,
                         bool asks_model) {
  door_->routes.push_back(
      {.method = method,
       .path = std::move(route),
       .kind = asks_model ? Door::Kind::kForModel : Door::Kind::kWaiting,
       .largest_body = largest_body,
       .beside = [handler = std::move(handler)](const Request& request, const EventStream& events) {
         return handler(request, events.run);
       }});
}

void Server::post_stream(std::string route, StreamHandler handler, size_t largest_body) {
  door_->routes.push_back({.method = "POST",
                           .path = std::move(route),
                           .kind = Door::Kind::kStream,
                           .largest_body = largest_body,
                           .beside = std::move(handler)});
}

// The handler runs on the server's thread, so it must return soon and give its answer when it has
// one.
void Server::post_later(std::string route, LaterHandler handler) {
  door_->routes.push_back(
      {.method = "POST", .path = std::move(route), .kind = Door::Kind::kLater, .later = std::move(handler)});
}

void Server::websocket(const std::string& path, WebsocketHandler handler) {
  // `emplace` keeps the first handler when a path is added twice.
  door_->websockets.emplace(path, std::move(handler));
}

std::vector<Server::Call> Server::calls() const {
  std::vector<Call> calls;
  for (const Door::Route& route : door_->routes)
    calls.push_back({route.method, route.path, route.largest_body});
  return calls;
}

void Server::watch_turns(const std::function<void(const std::string& line, bool is_its_turn)>& watch) {
  // The pieces of large bodies have a line of their own, which isn't reported.
  for (Lines* lines : {&door_->calls, &door_->slow_calls, &door_->waiting_calls, &door_->model_calls}) {
    lines->watch(watch);
  }
}

std::shared_ptr<void> Server::stay_up() {
  ++door_->works_to_finish;
  // The pointer doesn't own the door: letting go of its last copy counts down instead of deleting.
  // It must not outlive the server.
  return {door_.get(), [](Door* door) { --door->works_to_finish; }};
}

// Blocks until a signal comes or a look finds that nobody needs the service.
void Server::run(std::function<bool(SteadyTime last_call)> is_needed) {
  door_->is_needed = std::move(is_needed);
  const guint look = g_timeout_add_seconds(
      kSecondsBetweenLooks,
      [](gpointer data) -> gboolean {
        Door& door = *static_cast<Door*>(data);
        // While work from `stay_up` is unfinished, `is_needed` isn't even asked.
        if (door.works_to_finish == 0 && !door.is_needed(door.last_call)) g_main_loop_quit(door.loop);
        return G_SOURCE_CONTINUE;
      },
      door_.get());
  const GSourceFunc quit = [](gpointer loop) -> gboolean {
    g_main_loop_quit(static_cast<GMainLoop*>(loop));
    // The source has to stay after a signal, because it is removed by its number below, and GLib
    // complains about numbers that it doesn't know.
    return G_SOURCE_CONTINUE;
  };
  const guint terminate = g_unix_signal_add(SIGTERM, quit, door_->loop);
  const guint interrupt = g_unix_signal_add(SIGINT, quit, door_->loop);
  g_main_loop_run(door_->loop);
  for (const guint source : {look, terminate, interrupt}) g_source_remove(source);
  // Tells calls that still run to stop, before the end of the door waits for its workers.
  door_->all_calls.stop("the service ends");
}

}  // namespace quorva::service
