// OAuth 2.0 grants for signing in through a browser: authorization codes (with PKCE) and device codes. Each
// stands for a person who has just shown their password, and can be exchanged for tokens once.
#pragma once

#include <memory>
#include <string>

#include "base/error.h"
#include "db/engine/database.h"

namespace quorva::service {

// Its text is the code that programs read, such as "authorization_pending".
class GrantRefusal : public Error {
 public:
  explicit GrantRefusal(std::string code) : Error(Sentence(std::move(code))) {}
};

struct DeviceCode {
  std::string device_code;  // The program asks with this one,
  std::string user_code;    // and the person enters this one: "BCDF-GHJK".
};

class Identity {
 public:
  static constexpr int64_t kCodeSeconds = 15 * 60;
  static constexpr int64_t kPollSeconds = 5;

  explicit Identity(std::shared_ptr<Database> database);

  // For a browser that leads back to the program. Only whoever knows the text behind `challenge` can use the
  // code.
  std::string make_code(const std::string& account, const std::string& challenge,
                        const std::string& redirect_uri);
  std::string use_code(const std::string& code, const std::string& verifier, const std::string& redirect_uri);

  // For a browser that does not. These answer the account, or throw GrantRefusal.
  DeviceCode make_device_code();
  bool is_waiting(const std::string& user_code) const;
  void approve(const std::string& user_code, const std::string& account);
  std::string use_device_code(const std::string& device_code);

  // The page that the person was sent to learns that the program has its tokens.
  void finish(const std::string& device_code, const std::string& account);
  bool is_finished(const std::string& device_code_hash) const;

 private:
  std::shared_ptr<Database> database_;
};

}  // namespace quorva::service
