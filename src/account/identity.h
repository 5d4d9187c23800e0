// How the program asks the identity pages for tokens.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "account/sign_in_records.h"
#include "base/phrase.h"
#include "base/query.h"
#include "net/http.h"

namespace quorva {

inline constexpr const char* kClientId = "quorva-desktop";
inline constexpr const char* kAudience = "quorva-service";

std::string identity_url(const std::string& path);
HttpRequest form_post(std::string url, const std::vector<QueryPair>& fields);

// What the code means that the identity pages give as the reason for a refusal; `unknown` without one.
Sentence grant_refusal(const std::optional<std::string>& code, const Phrase& unknown);

// Throws Error: `no_answer` has a place "{why}"; when the identity pages refuse, it is a grant_refusal().
TokenResponse ask_for_tokens(const std::vector<QueryPair>& fields, const char* no_answer,
                             const Phrase& unknown);

}  // namespace quorva
