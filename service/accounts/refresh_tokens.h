// Refresh tokens with rotation (OAuth 2.0): of sign-ins, and of the consents that people give to assistants.
// Each renewal hands out another one.
//
// A token that was replaced stays good until one of its successors has itself been used: its answer may be
// lost, and two callers may renew at once. After that, whoever shows it holds a copy, and all that descends
// from the same sign-in should end. Tokens are signed, so one that was never handed out ends nothing; only
// hashes of good ones are stored.
#pragma once

#include <string>

#include "db/engine/database.h"

namespace quorva::service {

enum class RefreshToken {
  kUnknown,   // Never handed out, or its owner is gone.
  kNewest,    // No successor yet. Several can be this at once.
  kReplaced,  // Still good.
  kSpent,     // A copy.
};

// An owner is a sign-in or a consent: a row of a table that has `refresh_tokens_go_with` it.
void create_refresh_tokens(const Connection& db);
void refresh_tokens_go_with(const Connection& db, const std::string& table);

std::string owner_of(const std::string& refresh_token);  // As it says itself.
RefreshToken check_refresh_token(const Connection& db, const std::string& refresh_token);

// The next one, in exchange for a good one.
std::string renew_refresh_token(const Connection& db, const std::string& refresh_token);
// One for a caller who has proved otherwise to be the owner. The present ones count as replaced.
std::string hand_out_refresh_token(const Connection& db, const std::string& owner);

}  // namespace quorva::service
