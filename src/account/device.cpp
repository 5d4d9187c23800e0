/*
 * Gives this device a lasting id and signs tokens in its name. The id and the signing key are two
 * files in the private folder, each made when first needed and read again later; the key is
 * protected before it is written. A failure over the id is thrown, while one over the key or the
 * signing is logged and gives an empty token.
 */
#include "account/device.h"

#include <fmt/format.h>

#include <filesystem>
#include <optional>

#include "account/service_calls.h"
#include "base/bytes.h"
#include "base/clock.h"
#include "base/error.h"
#include "base/log.h"
#include "base/signatures.h"
#include "base/text.h"
#include "json/web_token.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/private_dir.h"
#include "os/secrets.h"

namespace quorva {
namespace {

// Runs one step, whose failure the person may read.
template <class Step>
auto or_tell(const char* failure, Step step) {
  try {
    return step();
  } catch (const Error& error) {
    // Joins two texts: a sentence for the person with the cause, and a plain one that names the
    // step, such as "Failed to save device ID: " and what went wrong.
    throw Error(
        meaning({kNoDeviceId, {{"cause", error.sentence()}}}, fmt::format("{}: {}", failure, error.what())));
  }
}

std::filesystem::path known_private_folder() {
  try {
    return private_folder();
  } catch (const Error& error) {
    throw Error(meaning({kNoDeviceId, {{"cause", error.sentence()}}}, "Could not determine home directory"));
  }
}

// None when a stage yields nothing: no file, text that cannot be unprotected or decoded, or a
// secret that is not 32 bytes long. device_key() then makes a new key.
std::optional<SigningKey> read_device_key(const std::filesystem::path& file) {
  const auto stored = read_file(file);
  const auto text = stored ? unprotect(*stored) : std::nullopt;
  const auto secret = text ? from_base64url(*text) : std::nullopt;
  if (!secret || secret->size() != 32) return std::nullopt;
  return SigningKey{*secret};
}

SigningKey device_key() {
  const std::filesystem::path file = private_folder() / "device_key.txt";
  if (const auto key = read_device_key(file)) return *key;
  const SigningKey key = SigningKey::make();
  // Written before it is returned, so a key that could not be kept signs nothing. A new key
  // replaces whatever the file held.
  write_file(file, protect(base64url(key.secret)));
  return key;
}

}  // namespace

std::string get_or_create_device_id() {
  const std::filesystem::path folder = known_private_folder();
  const std::filesystem::path file = folder / "device_id.txt";
  or_tell("Failed to create .quorva directory", [&] { make_private_dir(folder); });
  const auto stored = or_tell("Failed to read device ID file", [&] { return read_file(file); });
  // Trimmed, so a line break at the end of the file does not become part of the id. A blank file
  // counts as none and is written anew.
  if (stored && !trim(*stored).empty()) return std::string(trim(*stored));

  const std::string id = random_uuid();
  // When this fails the id is not returned, as the next call would make a different one.
  or_tell("Failed to save device ID", [&] { write_file(file, id); });
  return id;
}

std::string create_device_jwt(const std::string& device_id) {
  try {
    // The subject is the id behind a fixed prefix: "ab" becomes "quorva|device|ab".
    return json::write_self_signed_token(device_key(),
                                         {{"sub", "quorva|device|" + device_id}, {"iat", unix_seconds()}});
  } catch (const Error& error) {
    log_warn("This device has no token: {}", error.what());
    return "";
  }
}

}  // namespace quorva
