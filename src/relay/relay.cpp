/*
 * Keeps an agent running for the stored enrolment, and tells the service of enrolments that have
 * ended. The mutex covers the stored data and the runs, but it is released during calls to the
 * service, so what was read before such a call is checked again after it. An ended enrolment is
 * first stored as a farewell; say_farewell sends it, and clears it once the service no longer
 * knows the device.
 */
#include "relay/relay.h"

#include <utility>

#include "base/log.h"
#include "relay/link/agent.h"
#include "relay/link/relay_service.h"

namespace quorva::relay {
namespace {

constexpr size_t kMostThreads = 16;  // One agent, and farewells to a service that may not answer.

}  // namespace

Relay::Relay(ToolSources sources, Tokens& tokens, Run::Tracker tracker)
    : sources_(std::move(sources)),
      tokens_(tokens),
      life_(std::move(tracker)),
      background_("relay", kMostThreads) {}

Relay::~Relay() {
  // background_ is destroyed right after this body, and its threads still use the other members,
  // so they have to be told to end first.
  life_.stop("end");
}

void Relay::resume() {
  say_farewell_in_background();
  std::lock_guard hold(mutex_);
  try {
    if (const auto enrolment = stored_enrolment(sources_.database)) return spawn_relay_agent(*enrolment);
    // Pages must not show a connection that can never be made.
    if (relay_status(sources_.database).opted_in) clear_enrolment(sources_.database);
  } catch (const Error& error) {
    log_warn("[relay] the agent was not started: {}", error.what());
  }
}

RelayStatus Relay::enroll(const Run& run) {
  std::unique_lock hold(mutex_);
  // This copy still refers to the old run after end_enrolment has stopped it and put a new one in
  // its place. That is how a disconnect during the unlocked call is noticed below.
  const Run wanted = enrolling_;
  hold.unlock();
  say_farewell(run);  // First, or the device that has gone would not be the last one.
  const EnrollResp enrolment = enroll_device(tokens_, run);
  hold.lock();

  if (wanted.stopped()) {  // The person has disconnected or signed out meanwhile.
    store_farewell(sources_.database, enrolment);
  } else {
    // Has to be read before store_enrolment puts the new one in its place, or its farewell would
    // be lost.
    const std::optional<EnrollResp> earlier = stored_enrolment(sources_.database);
    store_enrolment(sources_.database, enrolment);
    spawn_relay_agent(enrolment);
    if (earlier) store_farewell(sources_.database, *earlier);
  }
  say_farewell_in_background();
  return relay_status(sources_.database);
}

void Relay::disconnect(const Run& run) {
  end_enrolment();
  say_farewell(run);
}

void Relay::disconnect_without_waiting() {
  end_enrolment();
  say_farewell_in_background();
}

void Relay::spawn_relay_agent(const EnrollResp& enrolment) {
  // agent_ gets its new run before the lambda copies it, so each agent holds a run of its own and
  // a later replacement stops just that one. The enrolment is copied too, because the loop
  // outlasts the caller's reference.
  std::exchange(agent_, life_.child()).stop("replaced");
  background_.add([this, enrolment, agent = agent_] {
    if (relay_agent_loop(enrolment, sources_, agent) == AgentEnd::kRevoked) forget_revoked(agent);
  });
}

void Relay::end_enrolment() {
  std::lock_guard hold(mutex_);
  agent_.stop("disconnected");
  // The stopped run must be replaced, or every later enroll would take itself for cancelled.
  std::exchange(enrolling_, life_.child()).stop("disconnected");
  const std::optional<EnrollResp> ended = stored_enrolment(sources_.database);
  clear_enrolment(sources_.database);
  if (ended) store_farewell(sources_.database, *ended);
}

void Relay::say_farewell(const Run& run) {
  std::unique_lock hold(mutex_);
  const std::optional<DeviceProof> farewell = stored_farewell(sources_.database);
  hold.unlock();
  if (!farewell || !revoke_device(*farewell, run)) return;
  hold.lock();
  const std::optional<DeviceProof> present = stored_farewell(sources_.database);
  // Another farewell may have been stored while the lock was released. If device A was revoked and
  // B is stored now, B has to stay.
  if (present && present->relay_device_id == farewell->relay_device_id) clear_farewell(sources_.database);
}

void Relay::say_farewell_in_background() {
  background_.add([this] {
    try {
      say_farewell(life_);
    } catch (const Stopped&) {
      // The program ends, and says it at its next start.
    } catch (const DatabaseError& error) {
      log_warn("[relay] the farewell stays until the next start: {}", error.what());
    }
  });
}

void Relay::forget_revoked(const Run& agent) {
  std::lock_guard hold(mutex_);
  // Disconnects and replacements stop the run under this same mutex, so neither can come between
  // this check and the clearing.
  if (agent.stopped()) return;  // What is stored is no longer its enrolment.
  log_warn("[relay] this device was revoked");
  try {
    clear_enrolment(sources_.database);
  } catch (const DatabaseError& error) {
    log_warn("[relay] the enrolment stays until the next start: {}", error.what());
  }
}

}  // namespace quorva::relay
