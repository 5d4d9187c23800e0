// The sign-in as it is kept for the next start, in ~/.quorva/auth.json. Its tokens are unreadable there.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "json/record.h"

namespace quorva {

struct SavedAuth {
  std::string access_token;
  std::string refresh_token;
  std::string email;
  static const json::Record record;
};

// These throw Error. A file that says nothing any more is an error, too.
SavedAuth read_saved_auth(const std::filesystem::path& file);
void write_saved_auth(const std::filesystem::path& file, const SavedAuth& auth);

// What of an e-mail address may stand in the log.
std::string loggable_email(std::string_view email);

}  // namespace quorva
