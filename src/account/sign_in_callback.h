// The OAuth loopback redirect: waits on a local port for the browser to come back from the identity pages.
#pragma once

#include <cstdint>
#include <future>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "base/task.h"
#include "os/file_descriptor.h"

namespace quorva {

inline constexpr uint16_t kCallbackPort = 3000;
inline constexpr const char* kCallbackUrl = "http://localhost:3000/callback";

class SignInCallback {
 public:
  // Only a request that carries `state` ends the wait. Throws Error with the system's reason when the port
  // is taken.
  explicit SignInCallback(std::string state);
  ~SignInCallback();

  // The code that buys the tokens. Throws Error: "timeout" after 15 minutes, "cancelled", or the reason that
  // the identity pages gave.
  std::shared_future<std::string> code() const { return future_; }
  void cancel();  // The port is free when it returns.

 private:
  using Doors = std::vector<FileDescriptor>;
  struct Visitor;
  std::string receive_code(const Doors& doors) const;
  std::optional<std::string> serve(const Visitor& visitor) const;

  const std::string state_;
  const Run life_;
  const FileDescriptor bell_;  // Rings when `life_` is stopped.
  std::promise<std::string> code_;
  const std::shared_future<std::string> future_ = code_.get_future().share();
  std::thread thread_;
};

}  // namespace quorva
