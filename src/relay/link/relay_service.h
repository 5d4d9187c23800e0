// The service as the relay: where it is, and the two calls that begin and end an enrolment. No token and no
// secret goes to another computer without TLS.
#pragma once

#include <string>

#include "account/tokens.h"
#include "base/task.h"
#include "relay/link/protocol.h"

namespace quorva::relay {

// As the person who is signed in. Throws Error with a text for them, or Stopped.
EnrollResp enroll_device(Tokens& tokens, const Run& run);
// Whether the service knows this device no more. A failure is only logged. Throws Stopped.
bool revoke_device(const DeviceProof& proof, const Run& run);

// Where the websocket is now: the service that Quorva starts itself may have another port than it had at the
// enrolment. Throws Error for an address that is not safe.
std::string present_relay_url(const EnrollResp& enrolment);

}  // namespace quorva::relay
