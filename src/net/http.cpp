/*
 * Sends one HTTP request with libcurl and hands out the answer whole, in pieces or line by line.
 * `send` prepares a Transfer, and the thread that waits for the answer drives it through
 * Exchange::go_on, during which curl's callbacks fill the Transfer. After the head has come, the
 * transfer moves on only while somebody reads the response. Other threads do no more than wake the
 * waiting one, for a stop or an alarm.
 */
#include "net/http.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <fmt/format.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <exception>
#include <limits>
#include <utility>

#include "base/clock.h"
#include "base/held_connections.h"
#include "base/patterns.h"
#include "base/text.h"
#include "base/thread.h"
#include "base/timer.h"
#include "net/certificates.h"
#include "net/line_failures.h"
#include "net/status_phrases.h"

namespace quorva {
namespace {

constinit const FixedPattern kCharset(R"((?i);\s*charset="?([^\s;"]+))");

// curl says so before it looks for the server.
bool is_no_address(CURLcode result) {
  return result == CURLE_URL_MALFORMAT || result == CURLE_UNSUPPORTED_PROTOCOL;
}

// curl's own words for these ("Recv failure", "transfer closed with 3 bytes remaining") would reach the
// person.
bool is_lost_connection(CURLcode result) {
  return result == CURLE_RECV_ERROR || result == CURLE_SEND_ERROR || result == CURLE_GOT_NOTHING ||
         result == CURLE_PARTIAL_FILE;
}

// Of "text/html; charset=ISO-8859-1"; empty when none is told.
std::string charset_of(std::string_view content_type) {
  const auto found = kCharset->find(content_type);
  return found ? std::string(found->groups[1]) : "";
}

// The scheme may be missing, as in "localhost:1234". The host comes back in small letters, so that
// it can be compared; an address that can't be parsed gives an empty one.
std::string host_of(std::string_view url) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
  char* host = nullptr;
  if (curl_url_set(parts.get(), CURLUPART_URL, std::string(url).c_str(), CURLU_GUESS_SCHEME) != CURLUE_OK)
    return {};
  if (curl_url_get(parts.get(), CURLUPART_HOST, &host, 0) != CURLUE_OK) return {};
  const std::unique_ptr<char, decltype(&curl_free)> owned(host, curl_free);
  return to_lower(host);
}

// In place of curl's words: "Failed to connect to 127.0.0.1 port 1 after 0 ms".
std::optional<Sentence> why_unreachable(CURLcode result) {
  if (result == CURLE_COULDNT_RESOLVE_HOST) return kAddressNotFound;
  if (result == CURLE_COULDNT_CONNECT) return kNothingAnswers;
  return std::nullopt;
}

// The cast is unchecked: it holds because prepare and prepare_body give curl a Transfer as the
// data of every callback.
template <class Target>
Target& as(void* target) {
  return *static_cast<Target*>(target);
}

// What curl works with. The multi handle is there for its `poll`, which other threads can end.
struct Transfer {
  // Shared, because the stop handler and the alarm hold it too and may wake it when the Transfer
  // has already gone.
  std::shared_ptr<CURLM> multi{curl_multi_init(), curl_multi_cleanup};
  CURL* easy = curl_easy_init();
  curl_slist* headers = nullptr;
  // curl doesn't copy the body it is given, so it has to live as long as the easy handle.
  std::string request_body;
  StreamedBody unsent;  // Its size is what is left.
  std::exception_ptr unreadable_body;
  std::array<char, CURL_ERROR_SIZE> error{};

  // Set when curl opens a socket, which it can do only with an address in hand. `drop` relies on
  // it.
  bool name_is_known = false;
  bool connected = false;
  bool has_head = false;
  std::string received;  // Of the body.
  size_t room;           // For what is still to come of it.

  Transfer() = default;
  // curl keeps pointers to this object and to its error buffer, so it must stay where it is.
  Transfer(const Transfer&) = delete;
  Transfer& operator=(const Transfer&) = delete;
  ~Transfer() {
    // The handle leaves the multi handle before it is cleaned up, and the list of headers goes
    // last because the handle still refers to it.
    curl_multi_remove_handle(multi.get(), easy);
    curl_easy_cleanup(easy);
    curl_slist_free_all(headers);
  }
};

curl_socket_t open_socket(void* transfer, curlsocktype, curl_sockaddr* address) {
  as<Transfer>(transfer).name_is_known = true;
  // Or a child process would keep the connection open when we have closed it.
  return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
}

int connection_is_there(void* transfer, char*, char*, int, int) {
  as<Transfer>(transfer).connected = true;
  return CURL_PREREQFUNC_OK;
}

size_t take_header(char* line, size_t, size_t length, void* transfer) {
  // curl calls this for each line; the empty one ends a head. After "100 Continue" the status is
  // 100 and the wait goes on, after a 200 or 404 the head is there.
  if (std::string_view(line, length) != "\r\n" && std::string_view(line, length) != "\n") return length;
  long status = 0;
  curl_easy_getinfo(as<Transfer>(transfer).easy, CURLINFO_RESPONSE_CODE, &status);
  as<Transfer>(transfer).has_head = status >= 200;  // Before that the server only says that it listens.
  return length;
}

size_t take_body(char* text, size_t, size_t length, void* transfer) {
  // The room isn't given back when text is handed on, so it limits the whole body. With 10 bytes
  // allowed, a piece of 6 leaves 4, and a second piece of 6 is refused whole. `finish` then
  // reports an answer that is too long.
  if (length > as<Transfer>(transfer).room) return CURL_WRITEFUNC_ERROR;
  as<Transfer>(transfer).room -= length;
  as<Transfer>(transfer).received.append(text, length);
  return length;
}

size_t give_body(char* piece, size_t, size_t room, void* transfer) {
  StreamedBody& unsent = as<Transfer>(transfer).unsent;
  // Zero tells curl that the body is complete. wait_for_head sets the size to zero as well, so
  // `read` isn't called after `send` has returned.
  if (unsent.size == 0) return 0;
  try {
    const size_t length = unsent.read({piece, size_t(std::min<uint64_t>(room, unsent.size))});
    // The server would wait for the rest.
    if (length == 0) throw HttpError(HttpError::Kind::kOther, "The body ended before its length");
    unsent.size -= length;
    return length;
  } catch (...) {
    // Kept for wait_for_head, which throws it again once curl has returned.
    as<Transfer>(transfer).unreadable_body = std::current_exception();  // Nothing may fly through curl.
    return CURL_READFUNC_ABORT;
  }
}

void prepare_body(Transfer& transfer, const HttpRequest& request) {
  CURL* easy = transfer.easy;
  if (request.streamed_body) {
    transfer.unsent = *request.streamed_body;
    curl_easy_setopt(easy, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(easy, CURLOPT_INFILESIZE_LARGE, curl_off_t(transfer.unsent.size));
    curl_easy_setopt(easy, CURLOPT_READFUNCTION, give_body);
    curl_easy_setopt(easy, CURLOPT_READDATA, &transfer);
  } else if (!request.body.empty() || request.method == "POST") {
    // An empty POST comes here too, so that curl sends a length of zero. The size is told
    // separately, because a body may contain zero bytes.
    transfer.request_body = request.body;
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(transfer.request_body.size()));
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, transfer.request_body.data());
  }
}

std::unique_ptr<Transfer> prepare(const HttpRequest& request) {
  auto transfer = std::make_unique<Transfer>();
  transfer->room = request.limits.body.value_or(std::numeric_limits<size_t>::max());
  CURL* easy = transfer->easy;
  const auto add_header = [&](const char* header) {
    transfer->headers = curl_slist_append(transfer->headers, header);
  };
  for (const std::string& header : request.headers) {
    // A key that was pasted with a line break would end its header and begin another.
    if (header.find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos) {
      throw HttpError(HttpError::Kind::kOther, "A key or another header holds a line break");
    }
    add_header(header.c_str());
  }
  add_header("Expect:");  // Or a large body waits a second for a server that doesn't know the question.

  curl_easy_setopt(easy, CURLOPT_URL, request.url.c_str());
  // Another scheme ends in CURLE_UNSUPPORTED_PROTOCOL, which is_no_address counts as a bad address
  // and not as a server out of reach.
  curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
  prepare_body(*transfer, request);
  // The body options above imply PUT or POST; this puts the request's own method in their place,
  // so it can also be PATCH.
  curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
  curl_easy_setopt(easy, CURLOPT_HTTPHEADER, transfer->headers);
  curl_easy_setopt(easy, CURLOPT_USERAGENT, "Quorva/" QUORVA_VERSION);
  // An empty proxy also overrides the proxy variables of the environment. A proxy elsewhere would
  // look for "localhost" on its own machine.
  if (is_on_this_computer(request.url)) curl_easy_setopt(easy, CURLOPT_PROXY, "");
  // Otherwise a proxy's answer to CONNECT would pass through take_header, and its 200 would be
  // taken for the server's head.
  curl_easy_setopt(easy, CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
  if (const auto file = trusted_certificates_file()) {
    curl_easy_setopt(easy, CURLOPT_CAINFO, file->c_str());
    // The directory is switched off as well, or the system's authorities could count beside those
    // in the file.
    curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);
  }

  // Without this curl may use signals for its timeouts, which doesn't go with several threads.
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_FORBID_REUSE, 1L);
  curl_easy_setopt(easy, CURLOPT_TCP_KEEPALIVE, 1L);
  curl_easy_setopt(easy, CURLOPT_TCP_KEEPIDLE, 60L);
  curl_easy_setopt(easy, CURLOPT_TCP_KEEPINTVL, 60L);
  // Its own limit would make it wait for the name server; ours don't.
  curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, long(std::numeric_limits<int>::max()));

  curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, transfer->error.data());
  curl_easy_setopt(easy, CURLOPT_OPENSOCKETFUNCTION, open_socket);
  curl_easy_setopt(easy, CURLOPT_OPENSOCKETDATA, transfer.get());
  curl_easy_setopt(easy, CURLOPT_PREREQFUNCTION, connection_is_there);
  curl_easy_setopt(easy, CURLOPT_PREREQDATA, transfer.get());
  curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, take_header);
  curl_easy_setopt(easy, CURLOPT_HEADERDATA, transfer.get());
  curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, take_body);
  curl_easy_setopt(easy, CURLOPT_WRITEDATA, transfer.get());
  // Nothing is sent yet; the transfer starts with the first curl_multi_perform in go_on.
  curl_multi_add_handle(transfer->multi.get(), easy);
  return transfer;
}

// curl can't give up a name that it is looking up: it waits for the answer, which takes long when the name
// server is dead. That is left to a thread that nobody waits for.
void drop(std::unique_ptr<Transfer> transfer) {
  // With the name known there is nothing to wait for, and the Transfer is destroyed right here.
  if (transfer->name_is_known) return;
  try {
    // The thread has nothing to run. It is there to destroy what it captured, and the wait for the
    // name server happens in that destructor.
    start_thread("name-lookup", [left = std::shared_ptr(std::move(transfer))] {}).detach();
  } catch (const Error&) {
    // No thread to be had: it went here, after a wait.
  }
}

}  // namespace

// One request and its answer, driven by the thread that waits for it.
class HttpResponse::Exchange {
 public:
  Exchange(const HttpRequest& request, const Run& run)
      : run_(run), limits_(request.limits), transfer_(prepare(request)) {
    // A stop merely ends the poll; go_on then sees it and throws on the waiting thread.
    stop_ = run.on_stop([multi = transfer_->multi] { curl_multi_wakeup(multi.get()); });
  }
  ~Exchange() {
    stop_ = nullptr;
    drop(std::move(transfer_));
  }

  void wait_for_head() {
    while (!transfer_->has_head && !over_) go_on();
    // Comes first, because curl itself would only report that the sending was aborted. A failure
    // after the head is left for whoever reads the body.
    if (transfer_->unreadable_body) std::rethrow_exception(transfer_->unreadable_body);
    if (!transfer_->has_head) fail();
    transfer_->unsent.size = 0;  // The server has heard enough, and what `read` uses may go now.
  }

  int status() const {
    long status = 0;
    curl_easy_getinfo(transfer_->easy, CURLINFO_RESPONSE_CODE, &status);
    return int(status);
  }

  std::optional<std::string> header(const char* name) const {
    constexpr int kLastReply = -1;
    curl_header* found = nullptr;
    // Asks for the headers of the last answer, leaving out those of a proxy or of interim answers.
    if (curl_easy_header(transfer_->easy, name, 0, CURLH_HEADER, kLastReply, &found) != CURLHE_OK) return {};
    return std::string(trim(found->value));
  }

  std::string charset() const {
    const char* content_type = nullptr;
    curl_easy_getinfo(transfer_->easy, CURLINFO_CONTENT_TYPE, &content_type);
    return charset_of(content_type ? content_type : "");
  }

  std::string rest() {
    while (!over_) go_on();
    // A body that broke off is not passed out as if it were whole, even if part of it is here.
    if (failure_) fail();
    // Removes what next_line has already handed out, so that lines and the rest can be read one
    // after the other.
    transfer_->received.erase(0, std::exchange(read_, 0));
    return std::exchange(transfer_->received, {});
  }

  // Waits until there is at least one new byte, so an empty piece means the end.
  std::string next_piece() {
    while (transfer_->received.size() == read_ && !over_) go_on();
    if (failure_) fail();
    transfer_->received.erase(0, std::exchange(read_, 0));
    return std::exchange(transfer_->received, {});
  }

  std::optional<std::string_view> next_line() {
    if (run_.stopped()) throw Stopped();  // Also when more lines are here already.
    while (const auto bytes = next_raw_line()) {
      // The line is kept in a member because the returned view leads into it. It is valid until
      // the next call.
      line_ = to_valid_utf8(*bytes);
      if (const std::string_view line = trim(line_); !line.empty()) return line;
    }
    return std::nullopt;
  }

 private:
  std::optional<std::string_view> next_raw_line() {
    std::string& received = transfer_->received;
    // Bytes already searched are not searched again. With "ab\ncd" the first call returns "ab\n"
    // and sets read_ to 3. The next finds no end, drops those 3 bytes and goes on from 2; when
    // "\n" arrives, it returns "cd\n".
    size_t searched = read_;
    while (true) {
      const size_t end = received.find('\n', searched);
      if (end != std::string::npos) {
        const size_t begin = std::exchange(read_, end + 1);
        return std::string_view(received).substr(begin, read_ - begin);
      }
      // Done when more input is needed and not after each line, or a large piece with many lines
      // would be moved in memory for every one of them. It also ends the life of the view returned
      // before.
      received.erase(0, std::exchange(read_, 0));
      searched = received.size();
      // What is measured here is a line whose end hasn't come, so a server that sends no line
      // break can't fill the memory.
      if (limits_.line && searched > *limits_.line) throw HttpError(HttpError::Kind::kOther, kAnswerTooLong);
      if (over_) break;
      go_on();
    }
    if (failure_) fail();
    return std::nullopt;
  }

  // Sends and takes what can be sent and taken; if that is nothing, waits until there is something.
  void go_on() {
    expect_no_connection();
    if (run_.stopped()) throw Stopped();
    const size_t had = transfer_->received.size();
    const bool had_head = transfer_->has_head;
    const SteadyTime now = steady_now();  // Before the look: what comes while we are held up is in time.
    int running = 0;
    // The callbacks run inside this call, on this thread, so the Transfer needs no lock.
    curl_multi_perform(transfer_->multi.get(), &running);
    if (running == 0) return finish();

    const bool has_more = transfer_->received.size() != had || transfer_->has_head != had_head;
    // Until the connection is there, each look counts as movement, so the time for silence starts
    // with the connection. Body, head and sent bytes count afterwards.
    if (has_more || has_sent_more() || !transfer_->connected) last_moved_ = now;
    const SteadyTime limit = next_limit();
    if (now >= limit) return time_out(now);
    // When something has come, the caller looks first, as it may have enough already.
    if (!has_more) wait_until(limit, now);
  }

  void finish() {
    over_ = true;
    int left = 0;
    const CURLMsg* message = curl_multi_info_read(transfer_->multi.get(), &left);
    // Without a message the transfer didn't even start, and that counts as a failure too.
    const CURLcode result = message ? message->data.result : CURLE_FAILED_INIT;
    if (result == CURLE_OK) return;
    // curl's text is just the start: each reason below that applies takes its place, the later
    // ones over the earlier.
    Sentence reason(transfer_->error[0] ? transfer_->error.data() : curl_easy_strerror(result));
    if (transfer_->connected && is_lost_connection(result)) reason = kConnectionLost;
    if (result == CURLE_WRITE_ERROR) reason = kAnswerTooLong;
    if (const auto unreachable = why_unreachable(result)) reason = *unreachable;
    // A name that isn't found or a refused connection counts as this kind; a malformed address
    // doesn't, since no server was asked for.
    const bool cannot_connect = !transfer_->connected && !is_no_address(result);
    failure_.emplace(cannot_connect ? HttpError::Kind::kCannotConnect : HttpError::Kind::kOther,
                     std::move(reason));
  }

  void time_out(SteadyTime now) {
    over_ = true;
    const bool total_is_over = limits_.total && now >= begin_ + *limits_.total;
    // With the connection made and the total time not over, only the limit on silence can have
    // been reached, so it is set and may be dereferenced.
    const HttpLimits::Time limit = total_is_over          ? *limits_.total
                                   : transfer_->connected ? *limits_.idle
                                                          : limits_.connect;
    failure_.emplace(
        transfer_->connected ? HttpError::Kind::kTimedOut : HttpError::Kind::kCannotConnect,
        Sentence(kAnsweredTooLate,
                 {{"seconds", fmt::format("{:g}", std::chrono::duration<double>(limit).count())}}));
  }

  [[noreturn]] void fail() const {
    if (failure_) throw *failure_;
    throw HttpError(HttpError::Kind::kOther, kNoAnswerCame);
  }

  bool has_sent_more() {
    curl_off_t sent = 0;
    curl_easy_getinfo(transfer_->easy, CURLINFO_SIZE_UPLOAD_T, &sent);
    // Stores the new count and compares it with the old: 0 to 4096 is progress, 4096 again is not.
    return std::exchange(sent_, sent) != sent;
  }

  // With 10 seconds to connect, 60 of silence and 300 in total, the limit is 10 after the
  // beginning. Once connected it is 60 after the last movement, but at most 300 after the
  // beginning. Without any limit that applies it is the greatest time there is.
  SteadyTime next_limit() const {
    SteadyTime limit = SteadyTime::max();
    if (limits_.total) limit = begin_ + *limits_.total;
    if (!transfer_->connected) return std::min(limit, begin_ + limits_.connect);
    return limits_.idle ? std::min(limit, last_moved_ + *limits_.idle) : limit;
  }

  void wait_until(SteadyTime limit, SteadyTime now) {
    // Each byte moves the limit away. An alarm that is early only makes us look again.
    if (limit < alarm_time_ || now >= alarm_time_) {
      // Suppose the alarm is set for second 60 and a byte moves the limit to 61. The alarm stays
      // and rings at 60, go_on finds the limit not reached, and a new one is set for 61. So a busy
      // transfer doesn't make a timer for each byte.
      alarm_time_ = limit;
      alarm_ = nullptr;
      if (limit != SteadyTime::max())  // The timer can't count as far as that.
        alarm_ = call_later(limit - now, [multi = transfer_->multi] { curl_multi_wakeup(multi.get()); });
    }
    constexpr int kUntilSomethingHappens = std::numeric_limits<int>::max();
    // Returns when the socket or curl's own timers need attention, or after a wakeup. A wakeup
    // that came just before the call ends it at once, so a stop between the check in go_on and
    // this line isn't lost.
    curl_multi_poll(transfer_->multi.get(), nullptr, 0, kUntilSomethingHappens, nullptr);
  }

  const Run run_;
  const HttpLimits limits_;
  // Stands before transfer_, so it is set first and the preparation counts towards the limits.
  const SteadyTime begin_ = steady_now();
  std::unique_ptr<Transfer> transfer_;
  std::shared_ptr<void> stop_;

  std::string line_;
  size_t read_ = 0;  // So much of what was received has been handed on.
  bool over_ = false;
  std::optional<HttpError> failure_;

  SteadyTime last_moved_;
  curl_off_t sent_ = 0;
  SteadyTime alarm_time_ = SteadyTime::max();
  std::shared_ptr<void> alarm_;
};

// These stand behind Exchange because destroying the pointer needs the complete class.
HttpResponse::HttpResponse(std::unique_ptr<Exchange> exchange) : exchange_(std::move(exchange)) {}
HttpResponse::HttpResponse(HttpResponse&&) noexcept = default;
HttpResponse& HttpResponse::operator=(HttpResponse&&) noexcept = default;
HttpResponse::~HttpResponse() = default;

int HttpResponse::status() const {
  return exchange_->status();
}

std::string HttpResponse::status_text() const {
  return http_status_text(status());
}

std::optional<std::string> HttpResponse::header(const char* name) const {
  return exchange_->header(name);
}

std::string HttpResponse::text() {
  return exchange_->rest();
}

std::string HttpResponse::text_if_readable() {
  try {
    // Meant for explanations in refusals, where a lost connection shouldn't hide the status. The
    // charset of the header decides how the bytes are read.
    return from_charset(text(), exchange_->charset());
  } catch (const HttpError&) {
    return {};
  }
}

std::string HttpResponse::next_piece() {
  return exchange_->next_piece();
}

std::optional<std::string_view> HttpResponse::next_line() {
  return exchange_->next_line();
}

std::optional<std::string_view> HttpResponse::next_event() {
  constexpr std::string_view kBegin = "data: ";
  // Server-sent events have other lines too, such as "event: …", which are skipped. Lines arrive
  // trimmed, so an empty "data: " lacks its space and is skipped as well.
  while (const auto line = next_line()) {
    if (line->starts_with(kBegin)) return line->substr(kBegin.size());
  }
  return std::nullopt;
}

// Returns as soon as the head is there. A status such as 404 is no exception here: the caller has
// to ask for it.
HttpResponse send(const HttpRequest& request, const Run& run) {
  auto exchange = std::make_unique<HttpResponse::Exchange>(request, run);
  exchange->wait_for_head();
  return HttpResponse(std::move(exchange));
}

HttpRequest json_post(std::string url, std::string body) {
  return {.url = std::move(url),
          .method = "POST",
          .headers = {"Content-Type: application/json"},
          .body = std::move(body),
          .limits = {}};
}

std::string bearer(std::string_view token) {
  return fmt::format("Authorization: Bearer {}", token);
}

std::string http_status_text(int status) {
  const auto phrase = std::ranges::find(kStatusPhrases, status, &StatusPhrase::status);
  return fmt::format("{} {}", status,
                     phrase == kStatusPhrases.end() ? "<unknown status code>" : phrase->text);
}

// An address without a readable host counts as elsewhere. curl leaves the brackets around an IPv6
// host, hence "[::1]".
bool is_on_this_computer(std::string_view url) {
  const std::string host = host_of(url);
  if (host == "localhost" || host.ends_with(".localhost") || host == "[::1]") return true;
  in_addr address{};
  return inet_pton(AF_INET, host.c_str(), &address) == 1 && ntohl(address.s_addr) >> 24 == 127;
}

}  // namespace quorva
