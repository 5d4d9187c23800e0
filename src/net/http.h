// The one HTTP client (libcurl): to ask another computer, or a server on this one.
//
//   HttpRequest request = json_post(address_of(Endpoint::kOllama) + "/api/generate", body);
//   request.limits.idle = 180s;
//   HttpResponse response = send(request, run);          // When the head of the answer is there.
//   if (!response.ok()) throw Error(kNotDone, {{"status", response.status_text()}});
//   while (auto line = response.next_line()) ...         // Each as soon as it is complete.
//
// Every wait ends at once when the run is stopped, whatever the line is doing; Stopped is thrown then. Each
// request has a connection of its own, which closes with the response: nothing is ever sent twice, and
// whoever drops a response has ended the exchange. A redirect comes back as its status. Requests to this
// computer never go through a proxy.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/task.h"

namespace quorva {

struct HttpLimits {
  using Time = std::chrono::milliseconds;
  Time connect = std::chrono::seconds(15);    // Until the request can be sent, looking up the name included.
  std::optional<Time> total = std::nullopt;   // For all of it, reading the answer included.
  std::optional<Time> idle = std::nullopt;    // In which not one byte moves.
  std::optional<size_t> line = std::nullopt;  // Bytes of the longest that is read by `next_line`,
  std::optional<size_t> body = std::nullopt;  // and of the whole answer.
};

// A body that is read while it is sent, as from an open file. It gets a Content-Length and no Content-Type.
struct StreamedBody {
  uint64_t size = 0;
  // Fills the front of `piece` with the next bytes, and answers how many. It is never asked for more than
  // `size` in all, nor for a byte twice. What it throws ends the request, and comes out of `send`.
  std::function<size_t(std::span<char> piece)> read;
};

struct HttpRequest {
  std::string url;
  std::string method = "GET";
  std::vector<std::string> headers = {};  // "Authorization: Bearer abc"
  std::string body = {};
  HttpLimits limits = {};
  std::optional<StreamedBody> streamed_body = {};  // In place of `body`.
};

HttpRequest json_post(std::string url, std::string body);
std::string bearer(std::string_view token);  // The header that proves a sign-in.

// No answer, or only a part of one. The text says why and names the host at most.
class HttpError : public Error {
 public:
  enum class Kind { kCannotConnect, kTimedOut, kOther };
  HttpError(Kind kind, Sentence sentence) : Error(std::move(sentence)), kind(kind) {}
  HttpError(Kind kind, const std::string& text) : HttpError(kind, Sentence(text)) {}
  Kind kind;
};

class HttpResponse {
 public:
  HttpResponse(HttpResponse&&) noexcept;
  HttpResponse& operator=(HttpResponse&&) noexcept;
  ~HttpResponse();

  int status() const;
  bool ok() const { return status() >= 200 && status() <= 299; }
  std::string status_text() const;                            // "404 Not Found"
  std::optional<std::string> header(const char* name) const;  // The first of that name, in any letter case.

  // What has not been read yet, to the end of the body.
  std::string text();
  // For what a refusal says: as UTF-8, whatever the server writes in, and empty when the line breaks.
  std::string text_if_readable();
  std::string next_piece();  // Of a body too large to hold: what has come since. Empty after the last.

  // The next line that is not empty, trimmed, as valid UTF-8; it lives until the next call. Nothing after the
  // last one. A line that the end of the body cuts short doesn't count.
  std::optional<std::string_view> next_line();
  // The same for a stream of events: what stands after "data: " in the next line that begins so.
  std::optional<std::string_view> next_event();

 private:
  friend HttpResponse send(const HttpRequest& request, const Run& run);
  class Exchange;
  explicit HttpResponse(std::unique_ptr<Exchange> exchange);
  std::unique_ptr<Exchange> exchange_;
};

// Throws HttpError, or Stopped; so do the functions that read the response.
HttpResponse send(const HttpRequest& request, const Run& run);

std::string http_status_text(int status);  // "404 Not Found", "599 <unknown status code>"
bool is_on_this_computer(
    std::string_view url);  // By what the address says: "localhost", "127.0.0.1", "[::1]".

}  // namespace quorva
