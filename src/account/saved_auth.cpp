#include "account/saved_auth.h"

#include <algorithm>

#include "base/error.h"
#include "os/file_store.h"
#include "os/secrets.h"

namespace quorva {

const json::Record SavedAuth::record{
    "SavedAuth",
    json::field("access_token", &SavedAuth::access_token),
    json::field("refresh_token", &SavedAuth::refresh_token),
    json::field("email", &SavedAuth::email),
};

namespace {

std::string read_token(const std::string& stored) {
  const auto token = unprotect(stored);
  if (!token) throw ProgramError("No saved auth: the key to it is gone");
  return *token;
}

}  // namespace

SavedAuth read_saved_auth(const std::filesystem::path& file) {
  std::optional<std::string> text;
  try {
    text = read_file(file);
  } catch (const Error& error) {
    throw ProgramError(std::string("No saved auth: ") + error.what());
  }
  if (!text) throw ProgramError("No saved auth: nobody is signed in");
  try {
    const auto auth = json::from_json<SavedAuth>(*text);
    return {read_token(auth.access_token), read_token(auth.refresh_token), auth.email};
  } catch (const json::ReadError& error) {
    throw ProgramError(std::string("Invalid auth file: ") + error.what());
  }
}

std::string loggable_email(std::string_view email) {
  return "..." + std::string(email.substr(std::min(email.rfind('@'), email.size())));
}

void write_saved_auth(const std::filesystem::path& file, const SavedAuth& auth) {
  write_file(file, json::to_json_string_indented(
                       SavedAuth{protect(auth.access_token), protect(auth.refresh_token), auth.email}));
}

}  // namespace quorva
