/*
 * Holds a paused message until its answer is there, and streams events into it meanwhile. Other
 * threads never touch the object: `stream` gives them a function that passes each event to the
 * thread of the server. The first text sent fixes status and headers; `end` then closes the body,
 * or lets out a response that was set as a whole.
 */
#include "service/http/pending_reply.h"

#include <poll.h>

#include <chrono>
#include <string>
#include <utility>

#include "base/timer.h"
#include "os/event_loop.h"
#include "service/http/intake.h"

namespace quorva::service {
namespace {

constexpr std::chrono::seconds kLongestSilence{15};

}  // namespace

PendingReply::PendingReply(SoupServerMessage* message, Run run) : message_(message), run_(std::move(run)) {
  g_object_ref(message_);
}

PendingReply::~PendingReply() {
  if (hang_up_) {
    g_source_destroy(hang_up_);
    g_source_unref(hang_up_);
  }
  g_object_unref(message_);
}

// While an answer is awaited, the server itself doesn't look at the line. That there is something to read
// says nothing: with TLS, a caller's goodbye is bytes like any others.
void PendingReply::watch_caller() {
  // POLLRDHUP tells that the other side has closed its end, without reading anything.
  hang_up_ = g_socket_create_source(socket_of(message_), GIOCondition(POLLRDHUP), nullptr);
  const GSocketSourceFunc look = [](GSocket*, GIOCondition, gpointer run) -> gboolean {
    static_cast<const Run*>(run)->stop("the caller has hung up");
    return G_SOURCE_REMOVE;
  };
  // The source owns a copy of the run, which is deleted with the source, so the callback doesn't
  // depend on this object.
  g_source_set_callback(hang_up_, G_SOURCE_FUNC(look), new Run(run_),
                        [](gpointer run) { delete static_cast<Run*>(run); });
  g_source_attach(hang_up_, nullptr);
}

void PendingReply::give_signs_of_life() {
  // A weak pointer, so that the timer doesn't keep an answer alive that has been given. Each sign
  // orders the next.
  next_sign_ = call_later(kLongestSilence, [weak = weak_from_this()] {
    on_server_thread([weak] {
      const auto self = weak.lock();
      if (!self) return;  // It has been given.
      self->send(": The answer is being made.\n\n");
      self->give_signs_of_life();
    });
  });
}

EventStream PendingReply::stream() {
  return {run_, [weak = weak_from_this()](std::string_view event) {
            // The event is copied, because the view may be gone by the time the server's thread
            // gets to it.
            on_server_thread([weak, event = std::string(event)] {
              if (const auto self = weak.lock()) self->send_event(event);
            });
          }};
}

void PendingReply::send(std::string_view text) {
  if (!std::exchange(has_begun_, true)) {
    soup_server_message_set_status(message_, SOUP_STATUS_OK, nullptr);
    SoupMessageHeaders* headers = soup_server_message_get_response_headers(message_);
    soup_message_headers_append(headers, "Content-Type", "text/event-stream");
    soup_message_headers_append(headers, "Cache-Control", "no-store");
    soup_message_headers_append(headers, "Connection", "close");
    soup_message_headers_set_encoding(headers, SOUP_ENCODING_CHUNKED);
    // Otherwise the library would keep each piece that was sent until the stream ends.
    soup_message_body_set_accumulate(soup_server_message_get_response_body(message_), false);
  }
  soup_message_body_append(soup_server_message_get_response_body(message_), SOUP_MEMORY_COPY, text.data(),
                           text.size());
  soup_server_message_unpause(message_);
}

void PendingReply::end() {
  next_sign_ = nullptr;
  // If nothing was streamed, the response was set complete with its length, and unpausing is
  // enough.
  if (has_begun_) soup_message_body_complete(soup_server_message_get_response_body(message_));
  soup_server_message_unpause(message_);
}

void on_server_thread(std::function<void()> what) {
  on_loop_thread(nullptr, std::move(what));
}

}  // namespace quorva::service
