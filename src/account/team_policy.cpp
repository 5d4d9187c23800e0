#include "account/team_policy.h"

#include <algorithm>
#include <filesystem>

#include "account/service_calls.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/query.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

constexpr int64_t kGoodSeconds = 2'592'000;
constexpr int64_t kFreshSeconds = 3'600;

struct CachedPolicy {
  json::Value policy;
  int64_t fetched_at = 0;
  static const json::Record record;
};
const json::Record CachedPolicy::record{
    "CachedPolicy",
    json::field("policy", &CachedPolicy::policy),
    json::field("fetched_at", &CachedPolicy::fetched_at),
};

std::filesystem::path policy_file() {
  return private_folder() / "team_policy.json";
}

std::filesystem::path team_file() {
  return private_folder() / "present_team";
}

// Pages ask every half minute, which need not be a write to the disk each time.
bool is_freshly_cached(const json::Value& policy) {
  try {
    const auto cached = json::from_json<CachedPolicy>(read_file(policy_file()).value_or(""));
    return cached.policy == policy && unix_seconds() - cached.fetched_at < kFreshSeconds;
  } catch (const Error&) {
    return false;  // There is none, or it is damaged: it is written anew.
  }
}

}  // namespace

json::Value fetch_team_policy(const std::string& access_token, const std::string& team_id) {
  if (team_id.empty()) {
    forget_team_policy();
    return nullptr;
  }
  const auto policy = call_service<json::Value>(
      request_as(access_token, "GET", "/api/v2/teams/" + encode_query_value(team_id) + "/policy/"),
      {"Failed to fetch team policy: {why}", "Team policy fetch failed: {why}",
       "Failed to parse team policy: {why}"});
  if (is_freshly_cached(policy)) return policy;
  try {
    write_file(policy_file(), json::to_json_string(CachedPolicy{policy, unix_seconds()}));
  } catch (const Error& error) {
    throw ProgramError(std::string("Failed to cache team policy: ") + error.what());
  }
  log_info("Team policy cached to {}", policy_file().string());
  return policy;
}

json::Value get_cached_policy() {
  std::optional<std::string> text;
  try {
    text = read_file(policy_file());
  } catch (const Error& error) {
    throw ProgramError(std::string("Failed to read cached policy: ") + error.what());
  }
  if (!text) return nullptr;
  try {
    const auto cached = json::from_json<CachedPolicy>(*text);
    const int64_t age = unix_seconds() - cached.fetched_at;
    if (age <= kGoodSeconds) return cached.policy;
    log_info("Cached policy is stale ({} seconds old)", age);
    return nullptr;
  } catch (const json::ReadError& error) {
    throw ProgramError(std::string("Failed to parse cached policy: ") + error.what());
  }
}

bool is_setting_locked(const std::string& key) {
  const json::Value policy = get_cached_policy();
  const json::Value* locked = policy.find("locked_settings");
  const auto* keys = locked ? locked->get<json::Value::Array>() : nullptr;
  return keys && std::ranges::find(*keys, json::Value(key)) != keys->end();
}

void enter_team(const std::string& team_id) {
  if (team_id == present_team()) return;
  remove_file(team_file());  // First: should the disk be full, it is no team, and not still the one before.
  if (!team_id.empty()) write_file(team_file(), team_id);
}

std::string present_team() {
  try {
    return read_file(team_file()).value_or("");
  } catch (const Error& error) {
    log_warn("The present team can't be read: {}", error.what());
    return "";
  }
}

void forget_team_policy() {
  remove_file(team_file());
  remove_file(policy_file());
}

}  // namespace quorva
