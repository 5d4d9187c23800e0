// The one keeper of the OAuth tokens. The service takes a refresh token only once, so whoever calls it asks
// here, and every renewal goes through here:
//
//   std::string token = tokens.access_token();
//   if (response.status() == 401) {
//     if (const auto newer = tokens.renew(token, run)) ...   // Send it again, once, with that.
//   }
//
// Renewed tokens are stored before anybody gets them. Whoever still holds older ones is answered with the
// newest, for as long as the program runs.
#pragma once

#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "account/saved_auth.h"
#include "account/sign_in_records.h"
#include "base/task.h"

namespace quorva {

inline constexpr std::string_view kNoAccount = "NOAK";  // The token of pages before there is an account.
inline bool is_nobody(std::string_view access_token) {
  return access_token.empty() || access_token == kNoAccount;
}

class Tokens {
 public:
  // Spends a refresh token at this address, or at the service when there is none. Throws ServiceRefusal when
  // it is not taken, and other Errors.
  using Exchange = std::function<TokenResponse(const std::string& refresh_token, const std::string& auth_url,
                                               const Run& run)>;

  // Calls carry `device_token` while nobody is signed in; it may be empty.
  Tokens(std::filesystem::path file, std::string device_token, Exchange exchange);
  ~Tokens();

  // --- For those who call the service ---

  std::string access_token() const;  // Empty when there is none.
  bool is_signed_in() const;         // Else that token is the device's.
  std::string account() const;  // The address of whoever is signed in, in lower case. Empty when nobody is.
  // The newest token of the sign-in that this one belongs to; the same one when it is not known.
  std::string newest(const std::string& access_token) const;
  // The service answered 401 to this one. Nothing when there is no other to be had; after a refusal none is
  // asked for until the next sign-in. Throws Stopped.
  std::optional<std::string> renew(const std::string& refused, const Run& run);
  // Renews the sign-in every ten minutes until the run is stopped. Calls `refused` when only a new one helps,
  // and rests until then.
  void keep_fresh(const Run& run, const std::function<void()>& refused);

  // --- For pages, which hold tokens themselves ---

  // Equal requests share one call. Throws what the exchange throws.
  TokenResponse exchange(const std::string& refresh_token, const std::string& auth_url);
  // From now on calls carry this one. Nobody's gives way to the device's.
  void use(const std::string& access_token, const std::optional<std::string>& refresh_token);

  // --- For the next start ---

  SavedAuth load();  // These throw Error.
  void save(SavedAuth auth);
  void forget();  // The person has signed out.

 private:
  struct SignIn;
  using Lock = std::unique_lock<std::mutex>;

  std::shared_ptr<SignIn> find(std::string_view token) const;
  std::shared_ptr<SignIn> find_same_at_service(std::string_view access_token) const;
  std::shared_ptr<SignIn> find_or_add(const std::string& access_token, const std::string& refresh_token);
  void renew(Lock& lock, const std::shared_ptr<SignIn>& sign_in, const std::string& auth_url, const Run& run);
  std::shared_ptr<void> wake_when_stopped(const Run& run);
  void work();
  void take(SignIn& sign_in, const std::string& spent, TokenResponse reply);

  const std::filesystem::path file_;
  const std::string device_token_;
  const Exchange exchange_;
  const Run life_;

  std::mutex storing_;        // Held while the file changes; taken before `mutex_`.
  mutable std::mutex mutex_;  // Guards what follows. Nobody waits for anything under it.
  std::condition_variable changed_;
  std::vector<std::shared_ptr<SignIn>> sign_ins_;  // All of this run.
  std::shared_ptr<SignIn> current_;                // Calls carry its token.
  std::shared_ptr<SignIn> stored_;                 // The file holds it.
  std::deque<std::shared_ptr<SignIn>> waiting_;    // To be renewed.

  // Renewals have a thread of their own: one that is broken off, because nobody waits for it any more, would
  // have spent the old token and lost the new one.
  std::thread worker_;
};

}  // namespace quorva
