#include "service/http/server.h"

#include <fmt/format.h>
#include <glib-unix.h>
#include <libsoup/soup.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <set>

#include "base/log.h"
#include "base/panic.h"
#include "base/query.h"
#include "base/text.h"
#include "base/workers.h"
#include "json/sentence.h"
#include "net/refusals.h"
#include "service/http/gate.h"
#include "service/http/intake.h"
#include "service/http/lines.h"
#include "service/http/page.h"
#include "service/http/pending_reply.h"
#include "service/http/websocket_upgrade.h"

namespace quorva::service {
namespace {

constexpr size_t kSlowCallsAtOnce = 2;
constexpr size_t kWaitingCallsAtOnce = 32;
constexpr size_t kCallsOfOneLine = 2;  // When the service is shared.
constexpr unsigned kSecondsBetweenLooks = 2;
constexpr const char* kLanguageCookie = "quorva_language";

// Two slashes enclose an empty part: pages write their own path into links, and "//authorize" leads
// elsewhere.
std::vector<std::string_view> parts_of(std::string_view path) {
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
  if (request.header("accept").find("text/html") != std::string::npos) {
    // What only a program can do wrong says nothing to somebody who opened its address in a browser.
    const bool is_for_programs = refusal.sentence().code == kProgramError.code;
    Reply page = refusal_page(request.language(), "refused",
                              is_for_programs ? Refusal(refusal.status, refusals::kOnlyQuorva) : refusal);
    page.refusal = sentence;
    return page;
  }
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
  const Language* language = Language::named(value_of(request.query, "lang"));
  if (!language) return;
  soup_message_headers_append(
      soup_server_message_get_response_headers(message), "Set-Cookie",
      fmt::format("{}={}; Path=/; HttpOnly; SameSite=Lax", kLanguageCookie, language->code()).c_str());
}

// For what has just been caught.
Reply reply_of_failure(const Request& request) {
  try {
    throw;
  } catch (const Refusal& refusal) {
    return reply_of(refusal, request);
  } catch (const Stopped&) {
    return {};  // Nobody reads it.
  } catch (const std::exception&) {
    write_panic_log();
    return reply_of(Refusal(500, refusals::kServiceFault), request);
  }
}

Fields read_fields(std::string_view text) {
  Fields fields;
  for (auto& [name, value] : read_query(text)) fields[std::move(name)] = to_valid_utf8(value);
  return fields;
}

Request read_request(SoupServerMessage* message, const char* path) {
  Request request;
  request.path = path;
  const char* query = g_uri_get_query(soup_server_message_get_uri(message));
  request.query_text = query ? query : "";
  request.query = read_fields(request.query_text);
  soup_message_headers_foreach(
      soup_server_message_get_request_headers(message),
      [](const char* name, const char* value, gpointer headers) {
        (*static_cast<Fields*>(headers))[to_lower(name)] = value;
      },
      &request.headers);
  const SoupMessageBody* body = soup_server_message_get_request_body(message);
  if (body->data) request.body.assign(body->data, static_cast<size_t>(body->length));
  return request;
}

}  // namespace

std::string value_of(const Fields& fields, std::string_view name) {
  const auto found = fields.find(name);
  return found == fields.end() ? "" : found->second;
}

std::string Request::cookie(std::string_view name) const {
  const std::string all = header("cookie");
  for (const std::string_view part : split(all, ';')) {
    const std::string_view pair = trim(part);
    const size_t sign = pair.find('=');
    if (sign != pair.npos && pair.substr(0, sign) == name) return std::string(pair.substr(sign + 1));
  }
  return "";
}

std::string Request::bearer() const {
  const std::string value = header("authorization");
  constexpr std::string_view kScheme = "Bearer ";
  const bool has_token = equal_but_ascii_case(value.substr(0, kScheme.size()), kScheme);
  return has_token ? value.substr(kScheme.size()) : "";
}

const Language& Request::language() const {
  if (const Language* asked_for = Language::named(value_of(query, "lang"))) return *asked_for;
  if (const Language* before = Language::named(cookie(kLanguageCookie))) return *before;
  const Language* spoken = nullptr;
  GSList* const wanted = soup_header_parse_quality_list(header("accept-language").c_str(), nullptr);
  for (const GSList* each = wanted; each && !spoken; each = each->next) {
    spoken = Language::closest_to(static_cast<const char*>(each->data));
  }
  soup_header_free_list(wanted);
  return spoken ? *spoken : Language::english();
}

void Request::refuse_body(const json::ReadError& error) {
  throw Refusal(400, fmt::format("This request cannot be understood: {}", error.what()));
}

Fields Request::form() const {
  return read_fields(body);
}

struct Server::Door {
  enum class Kind { kAtOnce, kSlow, kWaiting, kStream, kLater };
  struct Route {
    std::string method;
    std::string path;
    Kind kind;
    StreamHandler handler;
    LineOf line_of = {};
    LaterHandler later = {};  // In place of `handler`.
  };

  Door(int listening_socket, std::filesystem::path folder, const std::optional<Sharing>& sharing)
      : intake(soup, listening_socket, sharing),
        gate(intake.port(), std::move(folder), sharing),
        lines("lined-calls", kWaitingCallsAtOnce, sharing ? kCallsOfOneLine : kWaitingCallsAtOnce) {}

  SoupServer* soup = soup_server_new(nullptr, nullptr);
  GMainLoop* loop = g_main_loop_new(nullptr, false);
  Intake intake;
  const Gate gate;
  std::vector<Route> routes;
  std::map<std::string, WebsocketHandler> websockets;  // By their paths.
  SteadyTime last_call = steady_now();
  std::function<bool(SteadyTime)> is_needed;
  std::atomic<int> works_to_finish = 0;

  const Run all_calls;
  std::set<std::shared_ptr<PendingReply>> pending_replies;  // That are being made beside this thread.
  Workers slow_calls{"slow-calls", kSlowCallsAtOnce};
  Workers waiting_calls{"waiting-calls", kWaitingCallsAtOnce};
  Lines lines;

  ~Door() {
    g_object_unref(soup);
    g_main_loop_unref(loop);
  }

  void add(const char* method, std::string path, Kind kind, Handler handler) {
    routes.push_back({method, std::move(path), kind,
                      [handler = std::move(handler)](const Request& request, const EventStream&) {
                        return handler(request);
                      }});
  }

  void add_waiting(const char* method, std::string path, WaitingHandler handler, LineOf line_of = {}) {
    routes.push_back({method, std::move(path), Kind::kWaiting,
                      [handler = std::move(handler)](const Request& request, const EventStream& events) {
                        return handler(request, events.run);
                      },
                      std::move(line_of)});
  }

  // Nothing when it was refused.
  std::optional<Request> admit(SoupServerMessage* message, const char* path) {
    last_call = steady_now();
    Request request = read_request(message, path);
    request.caller = gate.caller_of(message, request);
    try {
      gate.admit(message, request);
      keep_language(message, request);
      return request;
    } catch (const Refusal& refusal) {
      write(message, reply_of(refusal, request));
      return std::nullopt;
    }
  }

  void take(SoupServerMessage* message, const char* path) {
    auto request = admit(message, path);
    if (!request) return;
    const std::string method = soup_server_message_get_method(message);
    if (method == "OPTIONS" && request->headers.contains("origin")) return write(message, {.status = 204});
    if (const auto websocket = websockets.find(path); websocket != websockets.end()) {
      return upgrade_to_websocket(message, std::bind_front(websocket->second, std::move(*request)));
    }
    answer(message, method, std::move(*request));
  }

  void answer(SoupServerMessage* message, const std::string& method, Request request) {
    bool is_known_path = false;
    for (const Route& route : routes) {
      if (!matches(route.path, request)) continue;
      is_known_path = true;
      if (route.method != method) continue;
      if (route.kind == Kind::kAtOnce) return write(message, run(route.handler, request, {}));
      if (route.kind == Kind::kLater) return answer_later(message, route.later, request);
      return answer_beside(message, route, std::move(request));
    }
    write(message, reply_of(is_known_path ? Refusal(405, "This address takes other requests.")
                                          : Refusal(404, refusals::kNothingHere),
                            request));
  }

  static bool matches(std::string_view route, Request& request) {
    request.parts.clear();
    if (route == request.path) return true;
    const std::vector<std::string_view> wanted = parts_of(route);
    const std::vector<std::string_view> given = parts_of(request.path);
    if (wanted.size() != given.size()) return false;
    for (size_t i = 0; i < wanted.size(); ++i) {
      if (wanted[i].starts_with('<') && !given[i].empty()) {
        request.parts.emplace_back(given[i]);
      } else if (wanted[i] != given[i]) {
        return false;
      }
    }
    return true;
  }

  static Reply run(const StreamHandler& handler, const Request& request, const EventStream& events) {
    try {
      return handler(request, events);
    } catch (...) {
      return reply_of_failure(request);
    }
  }

  // The message waits, whether its caller does or not; whoever has hung up is noticed when it is written.
  void answer_beside(SoupServerMessage* message, const Route& route, Request request) {
    std::string line;
    try {
      if (route.line_of) line = route.line_of(request);
    } catch (...) {
      return write(message, reply_of_failure(request));
    }
    soup_server_message_pause(message);
    const auto answer =
        *pending_replies.insert(std::make_shared<PendingReply>(message, all_calls.child())).first;
    if (route.kind != Kind::kSlow) answer->watch_caller();
    if (route.kind == Kind::kStream) answer->give_signs_of_life();
    auto work = [this, &route, request = std::move(request), events = answer->stream(), key = answer.get()] {
      on_server_thread([this, key, reply = run(route.handler, request, events)] { end(key, reply); });
    };
    if (route.line_of) return lines.add(line, std::move(work));
    (route.kind == Kind::kSlow ? slow_calls : waiting_calls).add(std::move(work));
  }

  void answer_later(SoupServerMessage* message, const LaterHandler& handler, const Request& request) {
    soup_server_message_pause(message);
    const std::weak_ptr pending =
        *pending_replies.insert(std::make_shared<PendingReply>(message, Run())).first;
    const Answer answer = [this, pending](const Reply& reply) {
      if (const auto unanswered = pending.lock()) end(unanswered.get(), reply);
    };
    try {
      handler(request, answer);
    } catch (...) {
      answer(reply_of_failure(request));
    }
  }

  void end(PendingReply* answer, const Reply& reply) {
    if (!answer->has_begun()) {
      write(answer->message(), reply);
    } else if (!reply.refusal.empty()) {
      answer->send_event(json::to_json_string(json::Value(json::Value::Object{{"error", reply.refusal}})));
    }
    answer->end();
    pending_replies.erase(answer->shared_from_this());
  }

  static bool attach(SoupServerMessage* message, const std::filesystem::path& file) {
    GMappedFile* mapped = g_mapped_file_new(file.c_str(), false, nullptr);
    if (!mapped) return false;
    GBytes* bytes = g_mapped_file_get_bytes(mapped);
    soup_message_body_append_bytes(soup_server_message_get_response_body(message), bytes);
    g_bytes_unref(bytes);
    g_mapped_file_unref(mapped);
    return true;
  }

  static void write(SoupServerMessage* message, const Reply& reply) {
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
  soup_server_add_handler(
      door_->soup, nullptr,
      [](SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, gpointer door) {
        static_cast<Door*>(door)->take(message, path);
      },
      door_.get(), nullptr);
}

Server::~Server() = default;

std::string Server::address() const {
  return door_->gate.address();
}

void Server::add(const char* method, std::string route, Handler handler) {
  door_->add(method, std::move(route), Door::Kind::kAtOnce, std::move(handler));
}

void Server::post_slow(std::string route, Handler handler) {
  door_->add("POST", std::move(route), Door::Kind::kSlow, std::move(handler));
}

void Server::post_waiting(std::string route, WaitingHandler handler, LineOf line_of) {
  door_->add_waiting("POST", std::move(route), std::move(handler), std::move(line_of));
}

void Server::get_waiting(std::string route, WaitingHandler handler) {
  door_->add_waiting("GET", std::move(route), std::move(handler));
}

void Server::remove_waiting(std::string route, WaitingHandler handler) {
  door_->add_waiting("DELETE", std::move(route), std::move(handler));
}

void Server::post_stream(std::string route, StreamHandler handler, LineOf line_of) {
  door_->routes.push_back(
      {"POST", std::move(route), Door::Kind::kStream, std::move(handler), std::move(line_of)});
}

void Server::post_later(std::string route, LaterHandler handler) {
  door_->routes.push_back({"POST", std::move(route), Door::Kind::kLater, {}, {}, std::move(handler)});
}

void Server::websocket(const std::string& path, WebsocketHandler handler) {
  door_->websockets.emplace(path, std::move(handler));
}

std::vector<Server::Call> Server::calls() const {
  std::vector<Call> calls;
  for (const Door::Route& route : door_->routes) calls.push_back({route.method, route.path});
  return calls;
}

std::shared_ptr<void> Server::stay_up() {
  ++door_->works_to_finish;
  return {door_.get(), [](Door* door) { --door->works_to_finish; }};
}

void Server::run(std::function<bool(SteadyTime last_call)> is_needed) {
  door_->is_needed = std::move(is_needed);
  const guint look = g_timeout_add_seconds(
      kSecondsBetweenLooks,
      [](gpointer data) -> gboolean {
        Door& door = *static_cast<Door*>(data);
        if (door.works_to_finish == 0 && !door.is_needed(door.last_call)) g_main_loop_quit(door.loop);
        return G_SOURCE_CONTINUE;
      },
      door_.get());
  const GSourceFunc quit = [](gpointer loop) -> gboolean {
    g_main_loop_quit(static_cast<GMainLoop*>(loop));
    return G_SOURCE_CONTINUE;
  };
  const guint terminate = g_unix_signal_add(SIGTERM, quit, door_->loop);
  const guint interrupt = g_unix_signal_add(SIGINT, quit, door_->loop);
  g_main_loop_run(door_->loop);
  for (const guint source : {look, terminate, interrupt}) g_source_remove(source);
  door_->all_calls.stop("the service ends");
}

}  // namespace quorva::service
