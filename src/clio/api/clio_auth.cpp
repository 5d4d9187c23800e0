/*
 * Stores the one Clio connection of this computer as a JSON file, with both tokens passed through
 * protect before writing and through unprotect after reading. Loading, the owner check and
 * claiming start from read_clio_auth, which turns a missing or unreadable file into nothing;
 * saving and clearing report their failures as an Error with a phrase for pages.
 */
#include "clio/api/clio_auth.h"

#include <fmt/format.h>

#include <filesystem>

#include "base/error.h"
#include "clio/api/failures.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/secrets.h"

namespace quorva::clio {

const json::Record ClioAuth::record{
    "ClioAuth",
    json::field("access_token", &ClioAuth::access_token),
    json::field("refresh_token", &ClioAuth::refresh_token),
    json::field("region", &ClioAuth::region),
    json::field("clio_user_id", &ClioAuth::clio_user_id),
    json::field("email", &ClioAuth::email),
    json::field("expires_at_secs", &ClioAuth::expires_at_secs),
    json::field("connection_id", &ClioAuth::connection_id),
    json::field("owner", &ClioAuth::owner).defaulted(),
};

namespace {

std::filesystem::path clio_auth_file_path() {
  return private_folder() / "clio_auth.json";
}

std::optional<ClioAuth> read_clio_auth() {
  try {
    const std::optional<std::string> text = read_file(clio_auth_file_path());
    if (!text) return std::nullopt;
    auto auth = json::from_json<ClioAuth>(*text);
    const auto access_token = unprotect(auth.access_token), refresh_token = unprotect(auth.refresh_token);
    // One token that can't be unprotected makes the whole connection count as missing, since a
    // renewal needs the refresh token and requests need the access token.
    if (!access_token || !refresh_token) return std::nullopt;
    auth.access_token = *access_token;
    auth.refresh_token = *refresh_token;
    return auth;
  } catch (const Error&) {
    return std::nullopt;  // The pages offer to connect, which replaces the file.
  }
}

}  // namespace

std::optional<ClioAuth> load_clio_auth(std::string_view owner) {
  std::optional<ClioAuth> auth = read_clio_auth();
  // A file without an owner holds an empty text there, which would match an empty account, hence
  // the separate test.
  if (owner.empty() || (auth && auth->owner != owner)) return std::nullopt;
  return auth;
}

bool has_other_owner(std::string_view owner) {
  const std::optional<ClioAuth> auth = read_clio_auth();
  return auth && auth->owner != owner;
}

void save_clio_auth(ClioAuth auth) {
  try {
    // auth is a copy, so the caller keeps its readable tokens.
    auth.access_token = protect(auth.access_token);
    auth.refresh_token = protect(auth.refresh_token);
    write_file(clio_auth_file_path(), json::to_json_string_indented(auth));
  } catch (const Error& error) {
    throw Error(caused_by(error.sentence(), kConnectionNotKept, "Failed to write clio auth"));
  }
}

void clear_clio_auth() {
  try {
    remove_file(clio_auth_file_path());
  } catch (const Error& error) {
    throw Error(caused_by(error.sentence(), kConnectionNotRemoved, "Failed to clear clio auth"));
  }
}

// No renewal can come in between: until it has an owner, nobody uses it. It may be somebody else's, so it has
// to be renewed first: the service does that only for the account that connected it.
void claim_clio_auth(const std::string& owner) {
  std::optional<ClioAuth> auth = read_clio_auth();
  if (!auth || !auth->owner.empty() || owner.empty()) return;
  auth->owner = owner;
  // Zero lies in the past, so the next fresh_clio_auth renews the tokens before they are used.
  auth->expires_at_secs = 0;
  save_clio_auth(*auth);
}

}  // namespace quorva::clio
