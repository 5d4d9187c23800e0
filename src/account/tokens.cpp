/*
 * Keeps the sign-ins of this run, each with its present and replaced tokens, and has one worker
 * thread spend refresh tokens, one at a time. A caller that needs a renewal queues its sign-in and
 * sleeps on changed_. The worker calls the exchange without holding mutex_, take() puts the reply
 * into the file, if that holds this sign-in, and then into memory, and the waiters wake to read
 * it. Where both mutexes are needed, storing_ is taken before mutex_.
 */
#include "account/tokens.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <set>
#include <utility>

#include "account/service_calls.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "base/thread.h"
#include "json/web_token.h"
#include "net/http.h"
#include "os/file_store.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::minutes kRenewalPause{10};

// Tokens whose service does not tell how long they are good.
constexpr uint64_t kSureSeconds = 60;
constexpr uint64_t kMostSeconds = 86'400;
// A token that would run out sooner counts as used up. With the 60 seconds assumed above, one is
// good at an age of 29 s (31 left) but not at 30 s.
constexpr std::chrono::seconds kTimeToUseIt{30};

std::string id_at_service(std::string_view access_token) {
  const auto token = json::read_web_token(access_token);
  return token ? token->claim("sid") : "";
}

void log_refusal(const ServiceRefusal& refusal) {
  if (refusal.ends_sign_in()) {
    log_warn("Token refresh rejected ({}): refresh token is dead, re-auth required",
             http_status_text(refusal.status));
  } else {
    log_warn("Token refresh failed transiently: HTTP {}", refusal.status);
  }
}

}  // namespace

// All tokens that came from each other.
struct Tokens::SignIn {
  std::string access_token;
  std::string refresh_token;                 // Empty when there is none.
  std::string email;                         // Of the one in the file.
  std::set<std::string, std::less<>> older;  // Access and refresh tokens that were replaced.

  std::optional<TokenResponse> reply;  // That brought the tokens, when it was one to a renewal.
  WallTime replied;

  bool is_waiting = false;  // For its renewal, at this address.
  std::string auth_url;
  uint64_t renewals = 0;  // That have ended, well or not.
  std::exception_ptr failure;
  bool is_refused = false;  // The service does not take the refresh token any more.

  // The empty check matters: a sign-in without a refresh token holds an empty string and would
  // otherwise match every empty one.
  bool has(std::string_view token) const {
    return !token.empty() && (token == access_token || token == refresh_token || older.contains(token));
  }

  // Zero without a reply, as for tokens from a page, so that those do not pass for good. Below
  // zero once the time is over.
  std::chrono::seconds time_left() const {
    if (!reply) return 0s;
    const auto good_for =
        std::chrono::seconds(std::min(reply->expires_in.value_or(kSureSeconds), kMostSeconds));
    const auto age = wall_now() - replied;
    if (age < 0s) return 0s;  // The clock was set back, so nobody knows.
    return std::chrono::duration_cast<std::chrono::seconds>(good_for - age);
  }
  bool is_good() const { return time_left() > kTimeToUseIt; }

  // `token` is one of this sign-in's two.
  void replace(std::string& token, const std::string& by) {
    if (token == by) return;
    older.insert(std::exchange(token, by));
    older.erase(by);
    // The reply described the former tokens. take() therefore sets its own only after both
    // replacements.
    reply.reset();
  }
};

Tokens::Tokens(std::filesystem::path file, std::string device_token, Exchange exchange)
    : file_(std::move(file)),
      device_token_(std::move(device_token)),
      exchange_(std::move(exchange)),
      worker_(start_thread("token-renewal", [this] { work(); })) {}

// The exchange gets life_ too, so a call under way can learn of the stop. Notifying under the
// mutex keeps the wake-up from falling between the worker's check and its sleep.
Tokens::~Tokens() {
  life_.stop("end");
  {
    std::lock_guard lock(mutex_);
    changed_.notify_all();
  }
  worker_.join();
}

std::string Tokens::access_token() const {
  std::lock_guard lock(mutex_);
  return current_ ? current_->access_token : device_token_;
}

std::string Tokens::account() const {
  std::lock_guard lock(mutex_);
  return stored_ ? to_lower(trim(stored_->email)) : "";
}

bool Tokens::is_signed_in() const {
  std::lock_guard lock(mutex_);
  return current_ != nullptr;
}

std::string Tokens::newest(const std::string& access_token) const {
  std::lock_guard lock(mutex_);
  const auto sign_in = find(access_token);
  return sign_in ? sign_in->access_token : access_token;
}

std::optional<std::string> Tokens::renew(const std::string& refused, const Run& run) {
  // Made before the lock and so released after it: the callback takes mutex_ itself.
  const auto wake = wake_when_stopped(run);
  Lock lock(mutex_);
  const auto sign_in = current_;
  if (!sign_in) return std::nullopt;
  // Two calls may both get 401 for token A. Once the first has brought B, the second still reports
  // A and gets B here, without spending another refresh token.
  if (sign_in->access_token != refused && sign_in->is_good()) return sign_in->access_token;
  if (sign_in->is_refused || sign_in->refresh_token.empty()) return std::nullopt;
  try {
    renew(lock, sign_in, "", run);
  } catch (const Error&) {
    return std::nullopt;  // The worker has logged why.
  }
  return sign_in->access_token;
}

void Tokens::keep_fresh(const Run& run, const std::function<void()>& refused) {
  const auto wake = wake_when_stopped(run);
  // Compared by identity: a refused sign-in is left alone until another becomes current, while
  // after other failures the next round tries again.
  std::shared_ptr<SignIn> given_up;
  while (run.wait_for(kRenewalPause)) {
    Lock lock(mutex_);
    const auto sign_in = current_;
    if (!sign_in || sign_in == given_up || sign_in->refresh_token.empty()) continue;
    try {
      renew(lock, sign_in, "", run);
    } catch (const Stopped&) {
      return;
    } catch (const Error&) {
      if (!sign_in->is_refused) continue;
      given_up = sign_in;
      lock.unlock();
      refused();
    }
  }
}

TokenResponse Tokens::exchange(const std::string& refresh_token, const std::string& auth_url) {
  if (refresh_token.empty()) throw ProgramError("Failed to refresh token: there is none");
  Lock lock(mutex_);
  const auto sign_in = find_or_add("", refresh_token);
  // Whoever sends the present refresh token wants a renewal; only holders of a replaced one are
  // served from memory. A renewal spends the sign-in's present token, not the one passed in.
  if (refresh_token != sign_in->refresh_token && sign_in->is_good()) {
    log_info("Reusing recently-rotated token (cross-window coalesced)");
  } else {
    renew(lock, sign_in, auth_url, Run());
  }
  TokenResponse answer = sign_in->reply.value_or(TokenResponse{});
  answer.access_token = sign_in->access_token;
  if (refresh_token != sign_in->refresh_token) answer.refresh_token = sign_in->refresh_token;
  // The lifetime counts from the reply, not from now: of 3600 s told 600 s ago, 3000 are left.
  if (answer.expires_in) answer.expires_in = std::max<int64_t>(sign_in->time_left().count(), 0);
  return answer;
}

void Tokens::use(const std::string& access_token, const std::optional<std::string>& refresh_token) {
  std::lock_guard lock(mutex_);
  if (is_nobody(access_token)) {
    current_.reset();
  } else if (refresh_token.value_or("").empty() && current_ && !find(access_token)) {
    // An unknown access token that comes alone is taken as a newer one of the present sign-in,
    // which so keeps its refresh token and stays renewable.
    current_->replace(current_->access_token, access_token);
  } else {
    current_ = find_or_add(access_token, refresh_token.value_or(""));
  }
}

SavedAuth Tokens::load() {
  std::lock_guard storing(storing_);
  SavedAuth auth = read_saved_auth(file_);
  std::lock_guard lock(mutex_);
  // The file may name tokens that were replaced in this run; then this finds their sign-in, and
  // the caller gets its newest ones.
  stored_ = find_or_add(auth.access_token, auth.refresh_token);
  stored_->email = auth.email;
  if (!current_) current_ = stored_;
  log_info("Auth tokens loaded for: {}", loggable_email(auth.email));
  return {stored_->access_token, stored_->refresh_token, auth.email};
}

void Tokens::save(SavedAuth auth) {
  std::lock_guard storing(storing_);
  {
    std::lock_guard lock(mutex_);
    stored_ = current_ = find_or_add(auth.access_token, auth.refresh_token);
    stored_->email = auth.email;
    auth.access_token = stored_->access_token;
    auth.refresh_token = stored_->refresh_token;
  }
  write_saved_auth(file_, auth);
  log_info("Auth tokens saved to {}", file_.string());
}

void Tokens::forget() {
  // take() holds this mutex throughout too: either it has written before, and the file goes below,
  // or it finds its sign-in gone and writes nothing.
  std::lock_guard storing(storing_);
  {
    std::lock_guard lock(mutex_);
    std::erase(sign_ins_, current_);  // A renewal that is under way brings nothing back.
    std::erase(sign_ins_, stored_);
    current_.reset();
    stored_.reset();
  }
  remove_file(file_);
}

std::shared_ptr<Tokens::SignIn> Tokens::find(std::string_view token) const {
  const auto found =
      std::ranges::find_if(sign_ins_, [&](const auto& sign_in) { return sign_in->has(token); });
  return found == sign_ins_.end() ? nullptr : *found;
}

// A team switch gives a page new tokens for a sign-in that is known here. Whoever still holds the old refresh
// token must get these, since spending it would end the sign-in.
std::shared_ptr<Tokens::SignIn> Tokens::find_same_at_service(std::string_view access_token) const {
  const std::string id = id_at_service(access_token);
  const auto found = std::ranges::find_if(sign_ins_, [&](const auto& sign_in) {
    // Tokens without an id must not match each other, or unrelated sign-ins would merge.
    return !id.empty() && id_at_service(sign_in->access_token) == id;
  });
  return found == sign_ins_.end() ? nullptr : *found;
}

std::shared_ptr<Tokens::SignIn> Tokens::find_or_add(const std::string& access_token,
                                                    const std::string& refresh_token) {
  // The refresh token decides when there is one. Say a sign-in holds A1 and R2, with R1 replaced:
  // (A2, R2) brings in A2, but (A2, R1) changes nothing. An unknown R3 joins a sign-in with the
  // same id, or else starts a new one.
  auto sign_in = find(refresh_token.empty() ? access_token : refresh_token);
  if (const auto switched = sign_in || refresh_token.empty() ? nullptr : find_same_at_service(access_token)) {
    switched->replace(switched->access_token, access_token);
    switched->replace(switched->refresh_token, refresh_token);
    return switched;
  }
  if (!sign_in) {
    sign_in = sign_ins_.emplace_back(std::make_shared<SignIn>());
    sign_in->access_token = access_token;
    sign_in->refresh_token = refresh_token;
  } else if (!access_token.empty() && !sign_in->has(access_token) &&
             refresh_token == sign_in->refresh_token) {
    sign_in->replace(sign_in->access_token, access_token);
  }
  return sign_in;
}

// Returns when a renewal has ended that was not over before.
void Tokens::renew(Lock& lock, const std::shared_ptr<SignIn>& sign_in, const std::string& auth_url,
                   const Run& run) {
  // Later callers join the renewal that waits or is under way; the address of the first one
  // counts.
  if (!sign_in->is_waiting) {
    sign_in->is_waiting = true;
    sign_in->auth_url = auth_url;
    waiting_.push_back(sign_in);
    changed_.notify_all();
  }
  const uint64_t before = sign_in->renewals;
  changed_.wait(lock, [&] { return sign_in->renewals != before || run.stopped(); });
  // Only the wait is broken off. The worker goes on with the renewal.
  if (sign_in->renewals == before) throw Stopped();
  if (sign_in->failure) std::rethrow_exception(sign_in->failure);
}

std::shared_ptr<void> Tokens::wake_when_stopped(const Run& run) {
  return run.on_stop([this] {
    std::lock_guard lock(mutex_);
    changed_.notify_all();
  });
}

void Tokens::work() {
  Lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [&] { return life_.stopped() || !waiting_.empty(); });
    if (life_.stopped()) return;
    const auto sign_in = waiting_.front();
    waiting_.pop_front();
    // Read now, not when queued, because a team switch may have replaced it; copied, because the
    // exchange runs without the lock.
    const std::string refresh_token = sign_in->refresh_token;
    const std::string auth_url = sign_in->auth_url;

    lock.unlock();
    std::exception_ptr failure;
    bool is_refused = false;
    try {
      take(*sign_in, refresh_token, exchange_(refresh_token, auth_url, life_));
      log_info("Cloud provider token refreshed successfully");
    } catch (const ServiceRefusal& refusal) {
      failure = std::current_exception();
      is_refused = refusal.ends_sign_in();
      log_refusal(refusal);
    } catch (const std::exception& fault) {
      failure = std::current_exception();
      log_warn("Token refresh failed transiently: {}", fault.what());
    }
    lock.lock();

    sign_in->failure = failure;
    sign_in->is_refused = is_refused;
    // It stayed set during the exchange, so that nobody queued the same refresh token twice.
    sign_in->is_waiting = false;
    ++sign_in->renewals;
    changed_.notify_all();
  }
}

void Tokens::take(SignIn& sign_in, const std::string& spent, TokenResponse reply) {
  std::lock_guard storing(storing_);
  Lock lock(mutex_);
  if (std::ranges::none_of(sign_ins_, [&](const auto& known) { return known.get() == &sign_in; })) {
    throw Error(meaning(kSignedOutMeanwhile, "Failed to refresh token: signed out meanwhile"));
  }
  // The person may switch to another team meanwhile. Only the tokens of that switch tell which one.
  const auto is_switched = [&] { return sign_in.refresh_token != spent; };
  // The reply belongs to the tokens before the switch and is dropped. This is no failure: the
  // waiters go on with those of the switch.
  if (is_switched()) return;
  const std::string refresh_token = reply.refresh_token.value_or(sign_in.refresh_token);
  if (stored_.get() == &sign_in) {
    const SavedAuth auth{reply.access_token, refresh_token, sign_in.email};
    // Writing may take long, and access_token() must not wait for it. storing_ stays held, so
    // save() and forget() come after.
    lock.unlock();
    try {
      write_saved_auth(file_, auth);
    } catch (const Error& error) {
      // Only logged, since the old refresh token is spent and the new ones must at least reach
      // memory.
      log_error("The renewed sign-in lasts for this run only: {}", error.what());
    }
    lock.lock();
    if (is_switched()) return;  // Whoever switches saves the new ones after this.
  }
  sign_in.replace(sign_in.access_token, reply.access_token);
  sign_in.replace(sign_in.refresh_token, refresh_token);
  sign_in.reply = std::move(reply);
  sign_in.replied = wall_now();
}

}  // namespace quorva
