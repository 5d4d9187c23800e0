// Who is signed in to the admin console. It takes the account's password or a second one, which opens nothing
// else; nor does the cookie of a visit. A password reset ends both.
#pragma once

#include <optional>
#include <string>

#include "service/accounts/office.h"

namespace quorva::service {

void create_console_tables(const Connection& db);

// These two hash a password, and throw Refusal.
void set_console_password(Office& office, const std::string& account, const std::string& password);
// Answers the value of the Set-Cookie header, as `end_visit` does.
std::string begin_visit(Office& office, const Request& request, const std::string& email,
                        const std::string& password);
std::string end_visit(Office& office, const Request& request);

std::optional<Account> visitor_of(const Office& office, const Request& request);

}  // namespace quorva::service
