// How passwords are kept: as scrypt hashes, from which nobody gets them back. The first two functions take a
// moment on purpose, so only slow calls use them.
#pragma once

#include <string>
#include <string_view>

namespace quorva::service {

std::string hash_password(std::string_view password);
bool is_password(std::string_view password, std::string_view hash);

// No password fits it, which takes as long to find out: so nobody learns who has an account.
std::string hash_of_nobody();

}  // namespace quorva::service
