// This device's enrolment at the relay, as the settings keep it. The secret is stored encrypted
// (os/secrets.h). A failure of the database is thrown.
#pragma once

#include <optional>
#include <string>

#include "db/engine/database.h"
#include "json/record.h"
#include "relay/link/protocol.h"

namespace quorva::relay {

struct RelayStatus {
  bool opted_in = false;
  bool enrolled = false;
  std::optional<std::string> device_name;
  static const json::Record record;
};
RelayStatus relay_status(const Connection& db);

void store_enrolment(const Connection& db, const EnrollResp& enrolment);  // That is the opt-in, too.
// Nothing without the opt-in, when it was made with another service, or when a part cannot be read any more.
std::optional<EnrollResp> stored_enrolment(const Connection& db);
void clear_enrolment(const Connection& db);

// The proof of an enrolment that has ended here, kept until the service has heard of that. Or it would go on
// counting this device, and the assistants' consent would never end with the last one.
void store_farewell(const Connection& db, const EnrollResp& ended);
std::optional<DeviceProof> stored_farewell(const Connection& db);  // Nothing when it is for another service.
void clear_farewell(const Connection& db);

}  // namespace quorva::relay
