// The devices that are enrolled at the relay. Each has a random secret, of which only the hash is kept.
// A new password revokes all devices of its account: whoever knew the old one may have enrolled their own.
#pragma once

#include <optional>
#include <string>

#include "db/engine/database.h"
#include "relay/link/protocol.h"

namespace quorva::service {

void create_device_tables(const Connection& db);

relay::DeviceProof add_device(const Connection& db, const std::string& account, const std::string& name);
void remove_device(const Connection& db, const std::string& device_id);

// Nothing for a wrong secret, and for a device that was revoked.
std::optional<std::string> account_of_device(const Connection& db, const relay::DeviceProof& proof);
bool has_device(const Connection& db, const std::string& account);

}  // namespace quorva::service
