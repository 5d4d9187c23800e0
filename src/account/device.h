// Which device this is, for the service: an id that never changes, and a token with which it can answer also
// while nobody is signed in.
#pragma once

#include <string>

namespace quorva {

// Kept in ~/.quorva/device_id.txt. Throws Error when it can be neither read nor made.
std::string get_or_create_device_id();

// Signed with a key that only this device has. Empty when there can be no key.
std::string create_device_jwt(const std::string& device_id);

}  // namespace quorva
