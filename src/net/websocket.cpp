/*
 * Runs libsoup's asynchronous websocket client behind calls that block. The constructor opens a
 * session, connects and then listens; texts that arrive go into a queue, from which receive()
 * takes them in order. The callbacks run on the thread that waits, inside a main loop that turns
 * during connect() and receive(), and a last time when the line is taken down. A stop of the run
 * wakes that loop, so that the wait can end.
 */
#include "net/websocket.h"

#include <fmt/format.h>
#include <libsoup/soup.h>

#include <deque>
#include <functional>
#include <utility>

#include "net/certificates.h"
#include "net/http.h"

namespace quorva {
namespace {

constexpr guint64 kLongestText = 1024 * 1024;

template <class Object>
using Owned = std::unique_ptr<Object, decltype([](Object* object) { g_object_unref(object); })>;

// Takes over the error and frees it, so the message is copied first.
WebSocketError failure_of(GError* error) {
  const WebSocketError failure(error->message);
  g_error_free(error);
  return failure;
}

void trust_chosen_certificates(SoupSession* session) {
  const std::optional<std::string> file = trusted_certificates_file();
  if (!file) return;
  GError* error = nullptr;
  const Owned<GTlsDatabase> certificates(g_tls_file_database_new(file->c_str(), &error));
  if (!certificates) throw failure_of(error);
  soup_session_set_tls_database(session, certificates.get());
}

// The library works through the main loop (GMainContext) that its thread has. This one is the line's own, and
// turns only while somebody waits.
class Loop {
 public:
  // Has to come before the session is made, and on the same thread as the destructor, which takes
  // the context off again.
  Loop() { g_main_context_push_thread_default(context_); }
  ~Loop() {
    while (g_main_context_iteration(context_, false)) {  // What was closed is let go here.
    }
    g_main_context_pop_thread_default(context_);
    g_main_context_unref(context_);
  }
  Loop(const Loop&) = delete;

  // The condition is checked before each sleep. A wake() that comes between the check and the
  // sleep is not lost: the next iteration then returns without blocking.
  void turn_until(const std::function<bool()>& is_done) {
    while (!is_done()) g_main_context_iteration(context_, true);
  }
  void wake() { g_main_context_wakeup(context_); }  // From any thread.

 private:
  GMainContext* const context_ = g_main_context_new();
};

}  // namespace

std::string websocket_url(const std::string& http_url) {
  // The "s" of "https" stays where it is and so gives "wss".
  return http_url.starts_with("http") ? std::string(http_url).replace(0, 4, "ws") : http_url;
}

std::string http_url(const std::string& websocket_url) {
  return websocket_url.starts_with("ws") ? std::string(websocket_url).replace(0, 2, "http") : websocket_url;
}

struct WebSocket::Line {
  Loop loop;  // First: it outlives all that works through it.
  Owned<SoupSession> session;
  Owned<SoupWebsocketConnection> connection;
  std::deque<std::string> received;

  ~Line() {
    if (!connection) return;
    // The handler holds a bare pointer to this Line, and the loop still turns after the Line's
    // other members are gone.
    g_signal_handlers_disconnect_by_data(connection.get(), this);
    if (is_open()) soup_websocket_connection_close(connection.get(), SOUP_WEBSOCKET_CLOSE_NORMAL, nullptr);
  }

  bool is_open() const {
    return soup_websocket_connection_get_state(connection.get()) == SOUP_WEBSOCKET_STATE_OPEN;
  }

  void open_session(const std::string& url) {
    session.reset(is_on_this_computer(url) ? soup_session_new_with_options("proxy-resolver", nullptr, nullptr)
                                           : soup_session_new());
    if (!url.starts_with("http:")) trust_chosen_certificates(session.get());
  }

  // The callback writes into `result` on this stack frame, so there is no way out before it has
  // run, not even after a stop.
  void connect(const std::string& url, const Run& run) {
    const Owned<SoupMessage> message(soup_message_new("GET", url.c_str()));
    if (!message) throw WebSocketError("The address of the websocket cannot be read");
    soup_message_add_flags(message.get(), SOUP_MESSAGE_NO_REDIRECT);

    const Owned<GCancellable> cancellable(g_cancellable_new());
    Owned<GAsyncResult> result;
    soup_session_websocket_connect_async(
        session.get(), message.get(), nullptr, nullptr, G_PRIORITY_DEFAULT, cancellable.get(),
        [](GObject*, GAsyncResult* given, gpointer result) {
          // The caller keeps its reference only for the callback; ours keeps the result for the
          // finish below.
          static_cast<Owned<GAsyncResult>*>(result)->reset(g_object_ref(given));
        },
        &result);
    wait_until([&] { return result != nullptr; }, run);
    if (!result) g_cancellable_cancel(cancellable.get());
    loop.turn_until([&] { return result != nullptr; });  // The library answers also what was called off.

    GError* error = nullptr;
    connection.reset(soup_session_websocket_connect_finish(session.get(), result.get(), &error));
    if (connection) return;
    const WebSocketError failure = failure_of(error);
    // A stop shows up here as a failed connect, and is told as what it is.
    if (run.stopped()) throw Stopped();
    throw failure;
  }

  void listen() {
    soup_websocket_connection_set_max_incoming_payload_size(connection.get(), kLongestText);
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast.
    const auto take = +[](SoupWebsocketConnection*, gint, GBytes* bytes, Line* line) {
      gsize size = 0;
      const void* data = g_bytes_get_data(bytes, &size);
      line->received.emplace_back(std::string_view(static_cast<const char*>(data), size));
    };
    g_signal_connect(connection.get(), "message", G_CALLBACK(take), this);
  }

  // Or until the run is stopped.
  void wait_until(const std::function<bool()>& is_done, const Run& run) {
    // Without this a stop from another thread would go unnoticed until the connection itself had
    // news.
    const auto waking = run.on_stop([this] { loop.wake(); });
    loop.turn_until([&] { return is_done() || run.stopped(); });
  }
};

WebSocket::WebSocket(const std::string& url, const Run& run) : line_(std::make_unique<Line>()) {
  line_->open_session(http_url(url));
  line_->connect(url, run);
  line_->listen();
}

WebSocket::~WebSocket() = default;

void WebSocket::send(const std::string& text) {
  // On a closed line the text is dropped without an error.
  if (line_->is_open()) soup_websocket_connection_send_text(line_->connection.get(), text.c_str());
}

std::string WebSocket::receive(const Run& run) {
  // Texts that came before the close are still handed out: with two in the queue, two calls return
  // them and the third throws. A stop goes before both, and leaves the queue as it is.
  line_->wait_until([&] { return !line_->received.empty() || !line_->is_open(); }, run);
  if (run.stopped()) throw Stopped();
  if (line_->received.empty()) {
    const int code = soup_websocket_connection_get_close_code(line_->connection.get());
    throw WebSocketError(fmt::format("The connection was closed ({})", code), code);
  }
  std::string text = std::move(line_->received.front());
  line_->received.pop_front();
  return text;
}

}  // namespace quorva
