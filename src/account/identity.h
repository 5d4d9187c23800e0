// How the program asks the identity pages for tokens.
#pragma once

#include <string>
#include <vector>

#include "account/sign_in_records.h"
#include "base/query.h"
#include "net/http.h"

namespace quorva {

inline constexpr const char* kClientId = "quorva-desktop";
inline constexpr const char* kAudience = "quorva-service";

std::string identity_url(const std::string& path);
HttpRequest form_post(std::string url, const std::vector<QueryPair>& fields);

// Throws Error: `no_answer` has a place "{why}"; when the identity pages refuse, the text is the code that
// they give as the reason, or `unknown`.
TokenResponse ask_for_tokens(const std::vector<QueryPair>& fields, const char* no_answer,
                             const char* unknown);

}  // namespace quorva
