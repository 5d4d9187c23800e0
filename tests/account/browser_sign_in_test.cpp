/*
 * Plays both the browser and the identity service against a real BrowserSignIn on port 3000. A
 * local server answers the token request, the wait runs on a thread of its own, and the test sends
 * the browser's visits meanwhile. One test follows a good sign-in past wrong visitors and compares
 * the address for the browser with the token request. The other brings about the different ends of
 * a wait and begins anew after them, which needs the port to be free.
 */
#include "account/browser_sign_in.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/file.h>

#include <future>

#include "account/sign_in_callback.h"
#include "base/bytes.h"
#include "base/clock.h"
#include "base/error.h"
#include "base/query.h"
#include "net/endpoints.h"
#include "net/http.h"
#include "net/url.h"
#include "os/file_descriptor.h"
#include "tests/net/raw_server.h"

namespace quorva {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// All tests of this computer that use the port, also those of others, wait for each other.
FileDescriptor take_turn() {
  // The lock lasts as long as this descriptor is open, so returning it hands on the turn. The
  // system lets go of it also when a test dies. Mode 0666 asks for access by other users.
  FileDescriptor lock(open("/tmp/quorva-test-port-3000.lock", O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  flock(lock.get(), LOCK_EX);
  return lock;
}

// Turns either end into text. A sign-in that succeeds by mistake reads "signed in with a" and so
// matches none of the expected reasons.
std::string refusal_of(std::future<TokenResponse>& sign_in) {
  try {
    return "signed in with " + sign_in.get().access_token;
  } catch (const Error& error) {
    return error.what();
  }
}

class BrowserSignInTest : public testing::Test {
 protected:
  // Members are built before this body runs, so the local server already has its address here.
  BrowserSignInTest() { set_service_address(identity_.url()); }

  std::future<TokenResponse> await(const BrowserSignInStart& start) {
    // The state is copied, since the start may be a temporary that is gone before the thread reads
    // it. Without std::launch::async the wait could be put off until get(), and the visits would
    // find nobody waiting.
    return std::async(std::launch::async, [this, state = start.state] { return sign_in_.await(state); });
  }
  // What the browser gets when it comes back, by either kind of address.
  static int come_back(const std::string& rest, const char* host = "127.0.0.1") {
    const std::string url = "http://" + std::string(host) + ":3000/" + rest;
    return send({.url = url, .headers = {}, .body = "", .limits = {}}, quorva::Run()).status();
  }

  // First among the members, so that the turn is taken before the others exist and given back
  // after `sign_in_` is destroyed.
  const FileDescriptor turn_ = take_turn();
  std::string request_;
  // Content-Length must match the body, which has 20 bytes: another token needs another number.
  // `request_` is read by the test after the sign-in has ended, when this has been filled.
  RawServer identity_{[this](RawServer::Caller& caller) {
    request_ = caller.read_request();
    caller.send("HTTP/1.1 200 OK\r\nContent-Length: 20\r\n\r\n{\"access_token\":\"a\"}");
  }};
  BrowserSignIn sign_in_;
};

TEST_F(BrowserSignInTest, OnlyTheRightVisitorEndsTheWait) {
  const BrowserSignInStart start = sign_in_.begin("google-oauth2");
  auto signed_in = await(start);
  const FileDescriptor silent(socket(AF_INET, SOCK_STREAM, 0));  // Browsers open more than they use.
  const sockaddr_in port{
      .sin_family = AF_INET, .sin_port = htons(3000), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  // Sends nothing and stays open to the end of the test, so the visits below must be answered
  // beside it.
  connect(silent.get(), reinterpret_cast<const sockaddr*>(&port), sizeof port);

  // Neither a stray path nor a wrong state may end the wait: the right visit further down still
  // has to succeed.
  EXPECT_EQ(come_back("favicon.ico"), 404);
  EXPECT_EQ(come_back("callback?code=c&state=forged"), 400);
  HttpResponse in_german =
      send({.url = "http://127.0.0.1:3000/", .headers = {"Accept-Language: de-AT,en;q=0.5"}}, quorva::Run());
  EXPECT_THAT(in_german.text(), HasSubstr("lang=\"de\""));
  // The escaped slash shows that the code is decoded on arrival and encoded again for the token
  // request: it must come out there as "c/d". The other host name is tried here as well.
  EXPECT_EQ(come_back("callback?code=c%2Fd&state=" + start.state, "localhost"), 303);
  EXPECT_EQ(signed_in.get().access_token, "a");

  // The code is worth something only with the text whose hash stood in the address.
  const auto address = parse_url(start.authorize_url);
  const auto asked = read_query(address->query);
  EXPECT_EQ(address->path, "/authorize");
  EXPECT_EQ(find_value(asked, "connection"), "google-oauth2");
  EXPECT_THAT(request_, StartsWith("POST /oauth/token "));
  // The body begins after the blank line, 4 bytes past the start of the match, and is a form,
  // which reads like a query.
  const auto sent = read_query(request_.substr(request_.find("\r\n\r\n") + 4));
  EXPECT_EQ(find_value(sent, "code"), "c/d");
  // OAuth asks for the same redirect address in both requests.
  EXPECT_EQ(find_value(sent, "redirect_uri"), find_value(asked, "redirect_uri"));
  EXPECT_EQ(base64url(sha256(find_value(sent, "code_verifier").value())),
            find_value(asked, "code_challenge"));
}

TEST_F(BrowserSignInTest, EveryEndFreesThePort) {
  // The second begin ends the first wait by itself: `replaced` is over before cancel() is called.
  auto replaced = await(sign_in_.begin({}));
  auto cancelled = await(sign_in_.begin({}));
  EXPECT_EQ(refusal_of(replaced), "cancelled");
  sign_in_.cancel();
  EXPECT_EQ(refusal_of(cancelled), "cancelled");

  const BrowserSignInStart start = sign_in_.begin({});
  auto refused = await(start);
  // A refusal needs the right state too. Its error becomes the reason that the waiting side gets.
  EXPECT_EQ(come_back("callback?error=access_denied&state=" + start.state), 200);
  EXPECT_EQ(refusal_of(refused), "access_denied");

  // From here the time moves only by advance, so the timeout comes without 15 real minutes of
  // waiting.
  FixedClock clock(wall_now());
  auto late = await(sign_in_.begin({}));
  clock.advance(std::chrono::minutes(15));
  EXPECT_EQ(refusal_of(late), "timeout");

  // Another program has the port, if only for the newer kind of address.
  sign_in_.cancel();
  const FileDescriptor other_program(socket(AF_INET6, SOCK_STREAM, 0));
  const int yes = 1;
  // Connections of the earlier sign-ins may linger on the port, and without this they could make
  // bind fail.
  setsockopt(other_program.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in6 port{};
  port.sin6_family = AF_INET6;
  port.sin6_port = htons(3000);
  port.sin6_addr = in6addr_loopback;
  // Only this last check is skipped, the ones above have already run.
  if (bind(other_program.get(), reinterpret_cast<const sockaddr*>(&port), sizeof port) != 0) {
    GTEST_SKIP() << "This computer has no such addresses.";
  }
  listen(other_program.get(), 1);
  // The IPv6 loopback alone is taken here, so begin must fail even though the port is free on
  // 127.0.0.1.
  EXPECT_THROW(sign_in_.begin({}), Error);
}

}  // namespace
}  // namespace quorva
