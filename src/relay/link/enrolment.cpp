#include "relay/link/enrolment.h"

#include "base/number_text.h"
#include "db/settings.h"
#include "net/endpoints.h"
#include "os/secrets.h"

namespace quorva::relay {
namespace {

constexpr const char* kDeviceId = "relay_device_id";
constexpr const char* kSecret = "relay_device_secret";
constexpr const char* kSecretVersion = "relay_secret_version";
constexpr const char* kUrl = "relay_url";
constexpr const char* kDeviceName = "relay_device_name";
constexpr const char* kService = "relay_service";
constexpr const char* kOptedIn = "relay_opted_in";
constexpr const char* kFarewellId = "relay_farewell_id";
constexpr const char* kFarewellSecret = "relay_farewell_secret";
constexpr const char* kFarewellService = "relay_farewell_service";

}  // namespace

const json::Record RelayStatus::record{
    "RelayStatus",
    json::field("opted_in", &RelayStatus::opted_in),
    json::field("enrolled", &RelayStatus::enrolled),
    json::field("device_name", &RelayStatus::device_name),
};

RelayStatus relay_status(const Connection& db) {
  return {.opted_in = read_setting(db, kOptedIn) == "true",
          .enrolled = !read_setting(db, kSecret).value_or("").empty(),
          .device_name = read_setting(db, kDeviceName)};
}

void store_enrolment(const Connection& db, const EnrollResp& enrolment) {
  db.transaction([&] {
    write_setting(db, kDeviceId, enrolment.relay_device_id);
    write_setting(db, kSecret, protect(enrolment.device_secret));
    write_setting(db, kSecretVersion, std::to_string(enrolment.secret_version));
    write_setting(db, kUrl, enrolment.relay_url);
    write_setting(db, kDeviceName, enrolment.device_name);
    write_setting(db, kService, which_service());
    write_setting(db, kOptedIn, "true");
  });
}

std::optional<EnrollResp> stored_enrolment(const Connection& db) {
  const auto setting = [&](const char* key) { return read_setting(db, key).value_or(""); };
  if (setting(kOptedIn) != "true") return std::nullopt;
  if (read_setting(db, kService).value_or(which_service()) != which_service()) return std::nullopt;
  EnrollResp stored{.relay_device_id = setting(kDeviceId),
                    .device_secret = unprotect(setting(kSecret)).value_or(""),
                    .secret_version = parse_number<int64_t>(setting(kSecretVersion)).value_or(1),
                    .device_name = setting(kDeviceName),
                    .relay_url = setting(kUrl)};
  const bool is_whole =
      !stored.relay_device_id.empty() && !stored.device_secret.empty() && !stored.relay_url.empty();
  return is_whole ? std::optional(std::move(stored)) : std::nullopt;
}

void clear_enrolment(const Connection& db) {
  db.run("DELETE FROM settings WHERE key IN (?, ?, ?, ?, ?, ?, ?)", kDeviceId, kSecret, kSecretVersion, kUrl,
         kDeviceName, kService, kOptedIn);
}

void store_farewell(const Connection& db, const EnrollResp& ended) {
  db.transaction([&] {
    write_setting(db, kFarewellId, ended.relay_device_id);
    write_setting(db, kFarewellSecret, protect(ended.device_secret));
    write_setting(db, kFarewellService, which_service());
  });
}

std::optional<DeviceProof> stored_farewell(const Connection& db) {
  if (read_setting(db, kFarewellService) != which_service()) return std::nullopt;
  return DeviceProof{read_setting(db, kFarewellId).value_or(""),
                     unprotect(read_setting(db, kFarewellSecret).value_or("")).value_or("")};
}

void clear_farewell(const Connection& db) {
  db.run("DELETE FROM settings WHERE key IN (?, ?, ?)", kFarewellId, kFarewellSecret, kFarewellService);
}

}  // namespace quorva::relay
