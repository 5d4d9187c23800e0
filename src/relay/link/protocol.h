// What a device and the service say to each other about the relay. Both programs are built from this file.
//
// A device enrols once, by HTTP, as the person who is signed in. From then on it keeps a websocket open,
// on which each message is a JSON object with a `type`:
//
//   device                                                  service
//   register {relay_device_id, device_secret, secret_version} ──▶
//                                                           ◀── registered, or the close code kRevoked
//                                                           ◀── tool_call {id, name, arguments}
//   tool_result {id, ok, result or error}                   ──▶
//                                                           ◀── ping
//   pong                                                    ──▶
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string>

#include "json/record.h"

namespace quorva::relay {

inline constexpr int kRevoked = 4401;  // The service does not know this device any more.
inline constexpr std::chrono::seconds kPingPause{30};
inline constexpr std::chrono::seconds kLongestSilence{
    90};  // After that, either side takes the line for dead.
inline constexpr size_t kLongestResult = 16 * 1024 * 1024;  // Of a whole message, in bytes.

struct EnrollRequest {
  std::string device_name;
  static const json::Record record;
};

struct EnrollResp {
  std::string relay_device_id;
  std::string device_secret;
  int64_t secret_version = 0;
  std::string device_name;
  std::string relay_url;  // Of the websocket.
  static const json::Record record;
};

// What a device proves itself with, when it registers and when it disconnects.
struct DeviceProof {
  std::string relay_device_id;
  std::string device_secret;
  static const json::Record record;
};

}  // namespace quorva::relay
