/*
 * Answers a websocket handshake and, once that answer is written, takes the socket from the HTTP
 * server and runs a websocket on it. The websocket reads through a filter stream that counts
 * bytes, and each completed message sets the count back to zero. A read that finds the count too
 * high fails instead of reaching the socket. The caller's function runs last, when the counting is
 * in place.
 */
#include "service/http/websocket_upgrade.h"

#include <utility>

namespace quorva::service {
namespace {

using Opened = std::function<void(SoupWebsocketConnection*)>;

// A GInputStream that counts what its websocket reads.
struct MeteredInput {
  GFilterInputStream parent;
  // A plain pointer: a counted reference would form a cycle, and neither object would ever be
  // freed. It is set before the main loop can ask for a read.
  SoupWebsocketConnection* websocket;  // Owns this stream.
  guint64 bytes_since_message;
};
struct MeteredInputClass {
  GFilterInputStreamClass parent;
};

GPollableInputStream* source_of(GPollableInputStream* input) {
  return G_POLLABLE_INPUT_STREAM(g_filter_input_stream_get_base_stream(G_FILTER_INPUT_STREAM(input)));
}

gssize read_metered(GPollableInputStream* stream, void* buffer, gsize size, GError** error) {
  MeteredInput& input = *reinterpret_cast<MeteredInput*>(stream);
  // Twice, because the library reads ahead of the message that it delivers next.
  if (input.bytes_since_message >
      2 * soup_websocket_connection_get_max_incoming_payload_size(input.websocket)) {
    g_set_error_literal(error, G_IO_ERROR, G_IO_ERROR_MESSAGE_TOO_LARGE, "The message is too large");
    return -1;
  }
  const gssize count =
      g_pollable_input_stream_read_nonblocking(source_of(stream), buffer, size, nullptr, error);
  // Zero is the end of the stream and -1 an error, which includes "would block". Cast to unsigned,
  // -1 would become a huge count.
  if (count > 0) input.bytes_since_message += static_cast<guint64>(count);
  return count;
}

void make_pollable(GPollableInputStreamInterface* pollable) {
  pollable->read_nonblocking = read_metered;
  pollable->is_readable = [](GPollableInputStream* input) {
    return g_pollable_input_stream_is_readable(source_of(input));
  };
  pollable->create_source = [](GPollableInputStream* input, GCancellable* cancellable) {
    GSource* below = g_pollable_input_stream_create_source(source_of(input), nullptr);
    // Wrapping the source hands the callback the metered stream instead of the one below it. The
    // new source holds its own reference to `below`.
    GSource* source = g_pollable_source_new_full(input, below, cancellable);
    g_source_unref(below);
    return source;
  };
}

G_DEFINE_TYPE_WITH_CODE(MeteredInput, metered_input, G_TYPE_FILTER_INPUT_STREAM,
                        G_IMPLEMENT_INTERFACE(G_TYPE_POLLABLE_INPUT_STREAM, make_pollable))
void metered_input_class_init(MeteredInputClass*) {}
void metered_input_init(MeteredInput*) {}

// Closing its two halves, as the websocket does, leaves the socket open.
void close_and_let_go(gpointer connection) {
  // The pending close keeps its own reference, so ours can go at once.
  g_io_stream_close_async(G_IO_STREAM(connection), G_PRIORITY_DEFAULT, nullptr, nullptr, nullptr);
  g_object_unref(connection);
}

SoupWebsocketConnection* take_connection(SoupServerMessage* message) {
  GIOStream* stolen = soup_server_message_steal_connection(message);
  auto* input = static_cast<MeteredInput*>(
      g_object_new(metered_input_get_type(), "base-stream", g_io_stream_get_input_stream(stolen), nullptr));
  GIOStream* metered = g_simple_io_stream_new(G_INPUT_STREAM(input), g_io_stream_get_output_stream(stolen));
  // Ties the stolen connection to the new stream: it stays open while the websocket uses it and is
  // closed when the stream is freed.
  g_object_set_data_full(G_OBJECT(metered), "quorva-connection", stolen, close_and_let_go);

  SoupWebsocketConnection* websocket =
      soup_websocket_connection_new(metered, soup_server_message_get_uri(message),
                                    SOUP_WEBSOCKET_CONNECTION_SERVER, nullptr, nullptr, nullptr);
  input->websocket = websocket;
  const auto count_anew = +[](MeteredInput* input) { input->bytes_since_message = 0; };
  g_signal_connect_swapped(websocket, "message", G_CALLBACK(count_anew), input);
  // The websocket now holds the stream, and the stream holds its input, so the references from
  // their creation can go.
  g_object_unref(metered);
  g_object_unref(input);
  return websocket;
}

}  // namespace

void upgrade_to_websocket(SoupServerMessage* message, Opened opened) {
  if (!soup_websocket_server_process_handshake(message, nullptr, nullptr, nullptr, nullptr)) return;
  const auto switch_over = +[](SoupServerMessage* message, Opened* opened) {
    SoupWebsocketConnection* websocket = take_connection(message);
    (*opened)(websocket);
    g_object_unref(websocket);
  };
  // The connection may be taken only after the 101 response has gone out through it. The function
  // waits on the heap and is deleted with the signal handler, whether or not it ran.
  g_signal_connect_data(
      message, "wrote-informational", G_CALLBACK(switch_over), new Opened(std::move(opened)),
      [](gpointer opened, GClosure*) { delete static_cast<Opened*>(opened); }, GConnectFlags(0));
}

}  // namespace quorva::service
