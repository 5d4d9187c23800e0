// Each account's own link to the sign-up page, and how many accounts were made through it.
#pragma once

#include <string>

#include "db/engine/database.h"

namespace quorva::service {

// A code that nobody has counts for nobody.
void count_referral(const Connection& db, const std::string& code);

}  // namespace quorva::service
