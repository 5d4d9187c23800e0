#include "service/http/intake.h"

#include <fmt/format.h>
#include <netinet/in.h>
#include <netinet/tcp.h>

#include <chrono>
#include <utility>

#include "base/timer.h"
#include "service/http/gate.h"
#include "service/http/pending_reply.h"

namespace quorva::service {
namespace {

constexpr goffset kLargestBody = 16 << 20;
constexpr std::chrono::seconds kLongestSilence{30};  // Also the time for the TLS handshake and all headers.
constexpr int kMillisToTakeAnswer = 60'000;
constexpr unsigned kMillisToReadRefusal = 1'000;
constexpr size_t kArrivalsOfOnePeer = 64;
constexpr const char* kArrivalKey = "quorva-arrival";

const std::string& too_large_reply() {
  static constexpr std::string_view kBody = R"({"detail":"This request is too large."})";
  static const std::string reply = fmt::format(
      "HTTP/1.1 413 Payload Too Large\r\nContent-Type: application/json\r\nContent-Length: {}\r\n"
      "Connection: close\r\n\r\n{}",
      kBody.size(), kBody);
  return reply;
}

// A connection that is closed with unread bytes is reset, and the caller would lose the answer with it.
void close_soon(GObject*, GAsyncResult*, gpointer connection) {
  const GSourceFunc close = [](gpointer connection) -> gboolean {
    g_io_stream_close_async(G_IO_STREAM(connection), G_PRIORITY_DEFAULT, nullptr, nullptr, nullptr);
    return G_SOURCE_REMOVE;
  };
  g_timeout_add_full(G_PRIORITY_DEFAULT, kMillisToReadRefusal, close, connection, g_object_unref);
}

// libsoup answers only when it has read the whole body, so the connection is taken from it.
void answer_too_large(SoupServerMessage* message) {
  soup_message_body_truncate(soup_server_message_get_request_body(message));
  GIOStream* connection = soup_server_message_steal_connection(message);
  if (!connection) return;
  const std::string& reply = too_large_reply();
  g_output_stream_write_all_async(g_io_stream_get_output_stream(connection), reply.data(), reply.size(),
                                  G_PRIORITY_DEFAULT, nullptr, close_soon, connection);
}

}  // namespace

// One request, from the moment its connection is accepted until it has been read. Its message owns it.
class Intake::Arrival : public std::enable_shared_from_this<Arrival> {
 public:
  Arrival(SoupServerMessage* message, std::shared_ptr<Counts> arriving)
      : message_(message),
        socket_(G_SOCKET(g_object_ref(soup_server_message_get_socket(message)))),
        arriving_(std::move(arriving)),
        peer_(arriving_->try_emplace(peer_of(message)).first) {
    ++peer_->second;
    // The system then gives up a caller who doesn't read the answer.
    g_socket_set_option(socket_, IPPROTO_TCP, TCP_USER_TIMEOUT, kMillisToTakeAnswer, nullptr);
  }
  ~Arrival() {
    if (--peer_->second == 0) arriving_->erase(peer_);
    g_object_unref(socket_);
  }
  Arrival(const Arrival&) = delete;

  static Arrival* of(SoupServerMessage* message) {
    auto* held = static_cast<std::shared_ptr<Arrival>*>(g_object_get_data(G_OBJECT(message), kArrivalKey));
    return held ? held->get() : nullptr;
  }
  static void end(SoupServerMessage* message) { g_object_set_data(G_OBJECT(message), kArrivalKey, nullptr); }

  size_t all_of_peer() const { return peer_->second; }
  void hang_up() { g_socket_shutdown(socket_, true, true, nullptr); }

  void wait_for_more() {
    silence_ = call_later(kLongestSilence, [weak = weak_from_this()] {
      on_server_thread([weak] {
        const auto self = weak.lock();
        if (!self) return;
        self->hang_up();
        end(self->message_);
      });
    });
  }

  void take_headers() {
    SoupMessageHeaders* headers = soup_server_message_get_request_headers(message_);
    if (soup_message_headers_get_content_length(headers) > kLargestBody) return refuse();
    wait_for_more();
  }

  // A chunked body doesn't tell its size before.
  void take_chunk(GBytes* chunk) {
    size_ += static_cast<goffset>(g_bytes_get_size(chunk));
    if (size_ > kLargestBody) return refuse();
    wait_for_more();
  }

 private:
  void refuse() {
    soup_server_message_pause(message_);
    on_server_thread([weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      end(self->message_);
      answer_too_large(self->message_);
    });
  }

  SoupServerMessage* const message_;
  GSocket* const socket_;
  const std::shared_ptr<Counts> arriving_;
  const Counts::iterator peer_;
  goffset size_ = 0;
  std::shared_ptr<void> silence_;
};

Intake::Intake(SoupServer* server, bool counts_peers) : counts_peers_(counts_peers) {
  const auto started = +[](SoupServer*, SoupServerMessage* message, Intake* self) { self->watch(message); };
  g_signal_connect(server, "request-started", G_CALLBACK(started), this);
}

void Intake::watch(SoupServerMessage* message) {
  const auto arrival = std::make_shared<Arrival>(message, arriving_);
  if (counts_peers_ && arrival->all_of_peer() > kArrivalsOfOnePeer) return arrival->hang_up();
  g_object_set_data_full(G_OBJECT(message), kArrivalKey, new std::shared_ptr(arrival),
                         [](gpointer held) { delete static_cast<std::shared_ptr<Arrival>*>(held); });
  arrival->wait_for_more();

  const auto got_headers = +[](SoupServerMessage* message) {
    if (Arrival* arrival = Arrival::of(message)) arrival->take_headers();
  };
  const auto got_chunk = +[](SoupServerMessage* message, GBytes* chunk) {
    if (Arrival* arrival = Arrival::of(message)) arrival->take_chunk(chunk);
  };
  g_signal_connect(message, "got-headers", G_CALLBACK(got_headers), nullptr);
  g_signal_connect(message, "got-chunk", G_CALLBACK(got_chunk), nullptr);
  g_signal_connect(message, "got-body", G_CALLBACK(Arrival::end), nullptr);
}

}  // namespace quorva::service
