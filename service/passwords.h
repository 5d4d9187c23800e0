// How passwords are kept: as scrypt hashes, from which nobody gets them back. Both functions take a moment on
// purpose, so only slow calls use them.
#pragma once

#include <string>
#include <string_view>

namespace quorva::service {

std::string hash_password(std::string_view password);
bool is_password(std::string_view password, std::string_view hash);

}  // namespace quorva::service
