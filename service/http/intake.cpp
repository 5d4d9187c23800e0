/*
 * Accepts connections, does the TLS handshake when there is a certificate, and hands each to
 * libsoup while it watches for silence, size and pace. A connection gets an Arrival in `accept`,
 * goes through start_handshakes if it needs TLS, and then through hand_over, whose slot
 * handed_over_ passes the Arrival to the "request-started" handler. From there its message owns
 * it, until the body has been read or the caller is gone. Arrivals of one network share a Network
 * with their counts and queue. Timers return to the server's thread before they touch this state,
 * so it has no lock.
 */
#include "service/http/intake.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <netinet/in.h>
#include <netinet/tcp.h>

#include <chrono>
#include <utility>

#include "base/bytes.h"
#include "base/error.h"
#include "base/timer.h"
#include "service/http/pending_reply.h"

namespace quorva::service {
namespace {

constexpr std::chrono::seconds kLongestSilence{30};  // Also the time for the TLS handshake and all headers.
constexpr int kMillisToTakeAnswer = 60'000;
constexpr unsigned kMillisToReadRefusal = 1'000;
constexpr size_t kArrivalsOfOneNetwork = 64;
constexpr size_t kHandshakesOfOneNetwork = 3;
constexpr goffset kPieceOfBody = 64 << 10;
constexpr const char* kArrivalKey = "quorva-arrival";
constexpr const char* kSocketKey = "quorva-socket";

// Null means that the service speaks plain HTTP. Otherwise the caller owns the reference, which
// ~Intake gives back. Unreadable files throw here, when the service starts, and not at the first
// connection.
GTlsCertificate* read_certificate(const std::optional<Sharing>& sharing) {
  if (!sharing || !sharing->certificate) return nullptr;
  const auto& [chain, key] = *sharing->certificate;
  g_autoptr(GError) error = nullptr;
  GTlsCertificate* certificate = g_tls_certificate_new_from_files(chain.c_str(), key.c_str(), &error);
  if (error) throw ProgramError(fmt::format("The certificate or its key cannot be read: {}", error->message));
  return certificate;
}

std::string network_of_peer(GSocketAddress* address) {
  g_autofree char* text =
      g_inet_address_to_string(g_inet_socket_address_get_address(G_INET_SOCKET_ADDRESS(address)));
  return network_of(text);
}

const std::string& too_large_reply() {
  static constexpr std::string_view kBody = R"({"detail":"This request is too large."})";
  // Static, because the asynchronous write only keeps a pointer to these bytes and goes on after
  // answer_too_large has returned.
  static const std::string reply = fmt::format(
      "HTTP/1.1 413 Payload Too Large\r\nContent-Type: application/json\r\nContent-Length: {}\r\n"
      "Connection: close\r\n\r\n{}",
      kBody.size(), kBody);
  return reply;
}

// A connection that is closed with unread bytes is reset, and the caller would lose the answer with it.
void close_soon(GObject*, GAsyncResult*, gpointer connection) {
  // Runs whether or not the write succeeded. The caller gets one second to read the refusal, then
  // the connection is closed. The timer owns the stolen reference and gives it back through
  // g_object_unref.
  const GSourceFunc close = [](gpointer connection) -> gboolean {
    g_io_stream_close_async(G_IO_STREAM(connection), G_PRIORITY_DEFAULT, nullptr, nullptr, nullptr);
    return G_SOURCE_REMOVE;
  };
  g_timeout_add_full(G_PRIORITY_DEFAULT, kMillisToReadRefusal, close, connection, g_object_unref);
}

// libsoup answers only when it has read the whole body, so the connection is taken from it.
void answer_too_large(SoupServerMessage* message) {
  // Lets go of the part of the body that has been gathered, as nobody will read it.
  soup_message_body_truncate(soup_server_message_get_request_body(message));
  GIOStream* connection = soup_server_message_steal_connection(message);
  if (!connection) return;
  const std::string& reply = too_large_reply();
  g_output_stream_write_all_async(g_io_stream_get_output_stream(connection), reply.data(), reply.size(),
                                  G_PRIORITY_DEFAULT, nullptr, close_soon, connection);
}

}  // namespace

// One request, from the moment its connection is accepted until it has been read. The handshake owns it, and
// then its message.
class Intake::Arrival : public std::enable_shared_from_this<Arrival> {
 public:
  // Counts itself in its network for as long as it lives. `network_` is an iterator held all that
  // time, so Networks must be a container whose iterators survive the coming and going of other
  // entries. The table is held by shared_ptr because an arrival may outlive the intake, and its
  // destructor still needs it.
  Arrival(const Intake& intake, GSocketConnection* connection, GSocketAddress* peer)
      : connection(G_IO_STREAM(g_object_ref(connection))),
        socket(g_socket_connection_get_socket(connection)),
        peer(G_SOCKET_ADDRESS(g_object_ref(peer))),
        intake_(intake),
        networks_(intake.networks_),
        network_(networks_->try_emplace(network_of_peer(peer)).first) {
    ++network().arrivals;
  }
  ~Arrival() {
    // The last arrival takes the entry with it, so the table doesn't grow with every network ever
    // seen. After this, network() must not be used.
    if (--network().arrivals == 0) networks_->erase(network_);
    g_object_unref(peer);
    g_object_unref(connection);
  }
  Arrival(const Arrival&) = delete;

  GIOStream* const connection;
  GSocket* const socket;
  GSocketAddress* const peer;

  Network& network() const { return network_->second; }

  // Looks every 30 seconds whether anything has come on since the last look. With progress at
  // second 5, the look at 30 resets the flag and the one at 60 shuts the socket, so a silence
  // lasts between 30 and 60 seconds. It needs weak_from_this and so can't be called from the
  // constructor.
  void wait_for_more() {
    silence_ = call_later(kLongestSilence, [weak = weak_from_this()] {
      on_server_thread([weak] {
        const auto self = weak.lock();
        if (!self) return;
        if (!std::exchange(self->has_come_on_, false))
          return void(g_socket_shutdown(self->socket, true, true, nullptr));
        self->wait_for_more();
      });
    });
  }

  void watch(SoupServerMessage* message) {
    message_ = message;
    // Kept apart from the arrival, because socket_of must still work once the body has been read
    // and the arrival has been let go.
    g_object_set_data_full(G_OBJECT(message), kSocketKey, g_object_ref(socket), g_object_unref);
    // The message owns a shared_ptr on the heap. Clearing the key in `end` deletes it, and with it
    // normally the arrival and its watch for silence.
    g_object_set_data_full(G_OBJECT(message), kArrivalKey, new std::shared_ptr(shared_from_this()),
                           [](gpointer held) { delete static_cast<std::shared_ptr<Arrival>*>(held); });
    const auto got_headers = +[](SoupServerMessage* message) {
      if (Arrival* arrival = of(message)) arrival->take_headers();
    };
    const auto got_chunk = +[](SoupServerMessage* message, GBytes* chunk) {
      if (Arrival* arrival = of(message)) arrival->take_chunk(chunk);
    };
    g_signal_connect(message, "got-headers", G_CALLBACK(got_headers), nullptr);
    g_signal_connect(message, "got-chunk", G_CALLBACK(got_chunk), nullptr);
    for (const char* signal : {"got-body", "disconnected"})
      g_signal_connect(message, signal, G_CALLBACK(end), nullptr);
  }

 private:
  static Arrival* of(SoupServerMessage* message) {
    // Null once `end` has run, so the signal handlers must check it.
    auto* held = static_cast<std::shared_ptr<Arrival>*>(g_object_get_data(G_OBJECT(message), kArrivalKey));
    return held ? held->get() : nullptr;
  }
  static void end(SoupServerMessage* message) { g_object_set_data(G_OBJECT(message), kArrivalKey, nullptr); }

  void take_headers() {
    // The limit and the line depend on the request, so they can be asked for only now that its
    // headers are known.
    expected_ = intake_.expect_(message_);
    SoupMessageHeaders* headers = soup_server_message_get_request_headers(message_);
    const goffset size = soup_message_headers_get_content_length(headers);
    // A body that announces its size is refused before any of it is read. Without a Content-Length
    // libsoup gives 0 here, and take_chunk does the counting.
    if (size > static_cast<goffset>(expected_.largest_body)) return refuse();
    has_come_on_ = true;
    if (size > kPieceOfBody) read_on_in_turn();
  }

  // A chunked body doesn't tell its size before.
  void take_chunk(GBytes* chunk) {
    size_ += static_cast<goffset>(g_bytes_get_size(chunk));
    if (size_ > static_cast<goffset>(expected_.largest_body)) return refuse();
    has_come_on_ = true;
    if (size_ >= end_of_piece_) read_on_in_turn();
  }

  void read_on_in_turn() {
    // Counted from what has arrived, not from the old border. If a chunk brings size_ to 70,000,
    // past the first border of 65,536, the next turn is due at 135,536.
    end_of_piece_ = size_ + kPieceOfBody;
    soup_server_message_pause(message_);
    // The message stays paused until its turn comes, which holds back the caller's data meanwhile.
    // It owns this arrival, so when the weak pointer can still be locked, message_ is there too.
    // Setting has_come_on_ lets the caller's time begin afresh after the wait.
    intake_.in_turn_(expected_.line, [weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      self->has_come_on_ = true;
      soup_server_message_unpause(self->message_);
    });
  }

  void refuse() {
    // Pausing keeps more of the body from being read. The connection is taken only later, because
    // this runs inside a signal of libsoup, which is still at work on it.
    soup_server_message_pause(message_);
    on_server_thread([weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      // Drops the message's hold on the arrival, so that its timer can't cut off the refusal.
      // `self` keeps the arrival alive for the next line, which still reads message_.
      end(self->message_);
      answer_too_large(self->message_);
    });
  }

  const Intake& intake_;
  const std::shared_ptr<Networks> networks_;
  const Networks::iterator network_;
  SoupServerMessage* message_ = nullptr;
  Expected expected_{};
  goffset size_ = 0;
  // The size at which the body has to wait for its turn again.
  goffset end_of_piece_ = kPieceOfBody;
  bool has_come_on_ = false;  // Since the silence began to be counted.
  std::shared_ptr<void> silence_;
};

Intake::Intake(SoupServer* server, int listening_socket, const std::optional<Sharing>& sharing, Expect expect,
               InTurn in_turn)
    : server_(server),
      expect_(std::move(expect)),
      in_turn_(std::move(in_turn)),
      certificate_(read_certificate(sharing)) {
  g_autoptr(GError) error = nullptr;
  g_autoptr(GSocket) socket = g_socket_new_from_fd(listening_socket, &error);
  if (socket) g_socket_listener_add_socket(G_SOCKET_LISTENER(listener_), socket, nullptr, &error);
  if (error) throw ProgramError(fmt::format("The service cannot listen: {}", error->message));
  g_autoptr(GSocketAddress) address = g_socket_get_local_address(socket, nullptr);
  // Asked of the socket itself, so it is the real port even if the system chose it.
  port_ = g_inet_socket_address_get_port(G_INET_SOCKET_ADDRESS(address));

  const auto incoming =
      +[](GSocketService*, GSocketConnection* connection, GObject*, Intake* self) -> gboolean {
    self->accept(connection);
    return true;
  };
  const auto started = +[](SoupServer*, SoupServerMessage* message, Intake* self) {
    // The exchange empties the slot, so an arrival is given to one message only.
    if (self->handed_over_) std::exchange(self->handed_over_, nullptr)->watch(message);
  };
  g_signal_connect(listener_, "incoming", G_CALLBACK(incoming), this);
  g_signal_connect(server_, "request-started", G_CALLBACK(started), this);
}

Intake::~Intake() {
  g_socket_service_stop(listener_);
  g_signal_handlers_disconnect_by_data(listener_, this);
  g_object_unref(listener_);
  if (certificate_) g_object_unref(certificate_);
}

// A connection that nobody takes a reference to is closed.
void Intake::accept(GSocketConnection* connection) {
  GSocket* socket = g_socket_connection_get_socket(connection);
  g_autoptr(GSocketAddress) peer = g_socket_get_remote_address(socket, nullptr);
  if (!peer) return;  // It has gone already.
  // Small pieces, such as single events, go out at once and don't wait to be joined with others.
  g_socket_set_option(socket, IPPROTO_TCP, TCP_NODELAY, true, nullptr);
  // The system then gives up a caller who doesn't read the answer.
  g_socket_set_option(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, kMillisToTakeAnswer, nullptr);
  auto arrival = std::make_shared<Arrival>(*this, connection, peer);
  // Begins before the handshake, so the time in the queue counts too.
  arrival->wait_for_more();
  // Without TLS everybody comes from this machine, so nobody can be told from the others.
  if (!certificate_) return hand_over(G_IO_STREAM(connection), std::move(arrival));
  Network& network = arrival->network();
  // This arrival is already counted, so 64 are let in and the 65th is dropped. Returning lets go
  // of its only owner, and the connection closes.
  if (network.arrivals > kArrivalsOfOneNetwork) return;
  network.waiting.push_back(arrival);
  start_handshakes(network);
}

// Each holds one of GLib's few threads until it is over. Whoever stalls them must keep only themselves
// waiting.
void Intake::start_handshakes(Network& network) {
  using Handshake = std::pair<Intake*, std::shared_ptr<Arrival>>;
  // The pair keeps the arrival alive while GLib works, and the unique_ptr frees it at the end of
  // this callback. A failed handshake is not handed over, and its connection goes with the pair.
  const GAsyncReadyCallback go_on = [](GObject* tls, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<Handshake> handshake(static_cast<Handshake*>(data));
    const auto& [self, arrival] = *handshake;
    if (g_tls_connection_handshake_finish(G_TLS_CONNECTION(tls), result, nullptr)) {
      self->hand_over(G_IO_STREAM(tls), arrival);
    }
    // Must come before the next call, which would otherwise find no free place. The arrival is
    // still held here, so its network is still in the table.
    --arrival->network().handshakes;
    self->start_handshakes(arrival->network());
  };
  // With five waiting, three start, and each that ends makes room for one more. The entry is
  // popped in the loop's own step, so one whose TLS stream can't be made is removed by `continue`
  // as well.
  for (; !network.waiting.empty() && network.handshakes < kHandshakesOfOneNetwork;
       network.waiting.pop_front()) {
    const std::shared_ptr<Arrival>& arrival = network.waiting.front();
    // Without saying that there is no database, it would read the system's authorities anew for each.
    g_autoptr(GIOStream) tls = static_cast<GIOStream*>(g_initable_new(
        g_tls_backend_get_server_connection_type(g_tls_backend_get_default()), nullptr, nullptr,
        "base-io-stream", arrival->connection, "certificate", certificate_, "database", nullptr, nullptr));
    if (!tls) continue;
    ++network.handshakes;
    // Many callers just drop the connection; without this, such an end would count as a TLS error.
    g_tls_connection_set_require_close_notify(G_TLS_CONNECTION(tls), false);
    g_tls_connection_handshake_async(G_TLS_CONNECTION(tls), G_PRIORITY_DEFAULT, nullptr, go_on,
                                     new Handshake(this, arrival));
  }
}

void Intake::hand_over(GIOStream* stream, std::shared_ptr<Arrival> arrival) {
  g_autoptr(GSocketAddress) own = g_socket_get_local_address(arrival->socket, nullptr);
  // Must be set before libsoup gets the stream, because "request-started" may come during that
  // call. The addresses are passed along because a bare stream doesn't tell them.
  handed_over_ = arrival;
  soup_server_accept_iostream(server_, stream, own, arrival->peer, nullptr);
}

GSocket* socket_of(SoupServerMessage* message) {
  return static_cast<GSocket*>(g_object_get_data(G_OBJECT(message), kSocketKey));
}

std::string network_of(const std::string& address) {
  in6_addr parsed{};
  // IPv6 callers usually have a whole /64 to choose addresses from, so limits on single addresses
  // would not hold them. The first 8 bytes, written as 16 hex digits, stand for all of it. IPv4,
  // IPv4 inside IPv6 and text that is no address are returned unchanged.
  if (inet_pton(AF_INET6, address.c_str(), &parsed) != 1 || IN6_IS_ADDR_V4MAPPED(&parsed)) return address;
  return hex({reinterpret_cast<const char*>(parsed.s6_addr), 8});
}

}  // namespace quorva::service
