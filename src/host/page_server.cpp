/*
 * Serves page files over HTTP and carries lines between browser pages and LineCalls. A page first
 * opens /events, whose response stays open and is kept under the page's ID. Each /call then hands
 * its body to LineCalls, and the answer is posted to the GLib loop, which writes it to that page's
 * stream. The constructor listens before it starts the loop's thread; the destructor ends the loop
 * and joins the thread before the state goes.
 */
#include "host/page_server.h"

#include <fmt/format.h>
#include <libsoup/soup.h>
#include <sys/random.h>

#include <functional>
#include <map>
#include <thread>
#include <utility>

#include "base/error.h"
#include "base/thread.h"
#include "os/event_loop.h"
#include "pages/page_files.h"

namespace quorva {

namespace {

std::string make_token() {
  unsigned char bytes[32];
  // getrandom() may give -1 or fewer bytes than asked for, and the rest of the array would be
  // uninitialised.
  if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes)
    throw ProgramError("The system gives no random numbers.");
  std::string token;
  for (unsigned char byte : bytes) token += fmt::format("{:02x}", byte);
  return token;
}

std::string query_value(GHashTable* query, const char* key) {
  // A URL without a query has no table at all. Like a missing key, that gives empty text, which
  // never equals the token of 64 digits.
  const void* value = query ? g_hash_table_lookup(query, key) : nullptr;
  return value ? static_cast<const char*>(value) : "";
}

}  // namespace

// Everything but `post` happens on the server's own thread.
struct PageServer::Server : std::enable_shared_from_this<Server> {
  explicit Server(LineCalls& calls) : calls(calls) {}
  // Also runs when listen() has thrown; no thread has been started then.
  ~Server() {
    g_clear_object(&soup);
    g_main_loop_unref(loop);
    g_main_context_unref(context);
  }

  LineCalls& calls;
  // Made before the GLib objects: if it throws, the destructor does not run, and they would leak.
  // The loop follows the context because members are initialised in the order in which they stand
  // here.
  const std::string token = make_token();
  GMainContext* const context = g_main_context_new();
  GMainLoop* const loop = g_main_loop_new(context, false);
  SoupServer* soup = nullptr;
  uint16_t port = 0;
  std::thread thread;
  std::map<std::string, SoupServerMessage*> streams;  // By the page's own ID.

  void listen(uint16_t wanted_port) {
    // libsoup ties its sockets to the context that is the thread's default at this moment, so
    // requests arrive in the loop that run() runs later. The default is taken back before the
    // error is looked at, so the caller's thread is as it was even when this throws.
    g_main_context_push_thread_default(context);
    soup = soup_server_new(nullptr, nullptr);
    soup_server_add_handler(
        soup, nullptr,
        [](SoupServer*, SoupServerMessage* message, const char* path, GHashTable* query, gpointer self) {
          static_cast<Server*>(self)->answer(message, path, query);
        },
        this, nullptr);
    GError* error = nullptr;
    soup_server_listen_local(soup, wanted_port, SOUP_SERVER_LISTEN_IPV4_ONLY, &error);
    g_main_context_pop_thread_default(context);
    if (error) {
      // The text is copied into the exception before the GError that owns it is freed.
      const ProgramError failure(fmt::format("Port {} cannot be used: {}", wanted_port, error->message));
      g_error_free(error);
      throw failure;
    }
    // With port 0 the system has chosen, and both address() and comes_from_here() need the real
    // number.
    GSList* addresses = soup_server_get_uris(soup);
    port = static_cast<uint16_t>(g_uri_get_port(static_cast<GUri*>(addresses->data)));
    g_slist_free_full(addresses, reinterpret_cast<GDestroyNotify>(g_uri_unref));
  }

  void run() {
    g_main_context_push_thread_default(context);
    g_main_loop_run(loop);
    g_main_context_pop_thread_default(context);
  }

  // `streams` has no lock, so other threads hand their work to the loop here instead of touching
  // it.
  void post(std::function<void()> work) { on_loop_thread(context, std::move(work)); }

  void answer(SoupServerMessage* message, const std::string& path, GHashTable* query) {
    if (!comes_from_here(message)) return refuse(message, SOUP_STATUS_FORBIDDEN);
    // Page files are served without a token; the two paths that reach the core need it, and a page
    // ID to know whose stream is meant.
    if (path != "/events" && path != "/call") return show_page(message, path);
    if (query_value(query, "token") != token) return refuse(message, SOUP_STATUS_FORBIDDEN);
    const std::string page = query_value(query, "page");
    if (path == "/events") return open_stream(message, page);
    take_call(message, page);
  }

  // Another site's page in the same browser can send requests here too, even under a host name of its own.
  bool comes_from_here(SoupServerMessage* message) const {
    SoupMessageHeaders* headers = soup_server_message_get_request_headers(message);
    const char* host = soup_message_headers_get_one(headers, "Host");
    const char* origin = soup_message_headers_get_one(headers, "Origin");
    for (const char* name : {"127.0.0.1", "localhost"}) {
      const std::string own = fmt::format("{}:{}", name, port);
      if (host && host == own) return !origin || origin == "http://" + own;
    }
    return false;
  }

  static void refuse(SoupServerMessage* message, unsigned status) {
    soup_server_message_set_status(message, status, nullptr);
  }

  static void show_page(SoupServerMessage* message, const std::string& path) {
    // libsoup interns the names of methods, so comparing the pointers is enough.
    if (soup_server_message_get_method(message) != SOUP_METHOD_GET)
      return refuse(message, SOUP_STATUS_METHOD_NOT_ALLOWED);
    const PageFile file = find_page_file(path);
    if (file.bytes.empty()) return refuse(message, SOUP_STATUS_NOT_FOUND);
    soup_message_headers_append(soup_server_message_get_response_headers(message), "Cache-Control",
                                "no-cache");
    // Static memory is not copied: the file's bytes must outlive the response.
    soup_server_message_set_response(message, std::string(file.type).c_str(), SOUP_MEMORY_STATIC,
                                     file.bytes.data(), file.bytes.size());
    soup_server_message_set_status(message, SOUP_STATUS_OK, nullptr);
  }

  void open_stream(SoupServerMessage* message, const std::string& page) {
    soup_server_message_set_status(message, SOUP_STATUS_OK, nullptr);
    SoupMessageHeaders* headers = soup_server_message_get_response_headers(message);
    soup_message_headers_append(headers, "Content-Type", "text/event-stream");
    soup_message_headers_append(headers, "Cache-Control", "no-store");
    soup_message_headers_set_encoding(headers, SOUP_ENCODING_CHUNKED);
    // Otherwise libsoup would keep each chunk it has sent for as long as the stream is open.
    soup_message_body_set_accumulate(soup_server_message_get_response_body(message), false);
    // A page that connects again takes the place of its older stream. When that one finishes, the
    // handler below looks for the message and not the ID, so the new stream stays. The map holds
    // plain pointers, and this removal keeps it from using a message that is over.
    streams[page] = message;
    g_signal_connect(message, "finished", G_CALLBACK(+[](SoupServerMessage* message, Server* self) {
                       std::erase_if(self->streams,
                                     [&](const auto& stream) { return stream.second == message; });
                     }),
                     this);
  }

  void take_call(SoupServerMessage* message, const std::string& page) {
    // The answer can only go out through the stream, so without one the line is refused before it
    // does anything.
    if (!streams.contains(page)) return refuse(message, SOUP_STATUS_CONFLICT);
    const SoupMessageBody* body = soup_server_message_get_request_body(message);
    soup_server_message_set_status(message, SOUP_STATUS_OK, nullptr);  // After "No Content" it would hang up.
    // The body belongs to the message, but its view need only last for this call: take() hands
    // copies to the command.
    calls.take({body->data, static_cast<size_t>(body->length)},
               [server = weak_from_this(), page](std::string line) {
                 // A command may be answered after the server is gone. The weak pointer then finds
                 // nothing, and the answer is dropped.
                 const auto self = server.lock();
                 if (!self) return;
                 self->post([self = self.get(), page, line = std::move(line)] {
                   // Looked up only now, on the loop, as the page may have closed its stream or
                   // opened another since the call.
                   const auto stream = self->streams.find(page);
                   if (stream != self->streams.end()) send(stream->second, line);
                 });
               });
  }

  static void send(SoupServerMessage* stream, const std::string& line) {
    // The empty line ends an event, so `line` must not contain a line break itself.
    const std::string text = fmt::format("data: {}\n\n", line);
    soup_message_body_append(soup_server_message_get_response_body(stream), SOUP_MEMORY_COPY, text.data(),
                             text.size());
    // A chunked response rests when it has no more chunks; this makes libsoup go on with the new
    // one.
    soup_server_message_unpause(stream);
  }
};

PageServer::PageServer(LineCalls& calls, uint16_t port) : server_(std::make_shared<Server>(calls)) {
  // If this throws, there is no thread to end. It also sets the port before the thread starts, so
  // address() can read it without a lock.
  server_->listen(port);
  server_->thread = start_thread("page-server", [server = server_.get()] { server->run(); });
}

PageServer::~PageServer() {
  // Quitting a loop that does not run yet has no effect, so the quit is given to the loop as work.
  server_->post([loop = server_->loop] { g_main_loop_quit(loop); });
  // The thread uses a plain pointer to the server and must end before server_ lets go of it.
  server_->thread.join();
}

std::string PageServer::address() const {
  return fmt::format("http://127.0.0.1:{}", server_->port);
}

std::string PageServer::url() const {
  return fmt::format("{}/?token={}", address(), server_->token);
}

void PageServer::send_to_all(const std::string& line) {
  // The line is copied for the loop. A page whose stream is not open when this runs misses it.
  server_->post([server = server_.get(), line] {
    for (const auto& [page, stream] : server->streams) Server::send(stream, line);
  });
}

}  // namespace quorva
