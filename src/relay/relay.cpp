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
  life_.stop("end");
}

void Relay::resume() {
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
  const Run wanted = enrolling_;
  hold.unlock();
  const EnrollResp enrolment = enroll_device(tokens_, run);
  hold.lock();

  if (wanted.stopped()) {  // The person has disconnected or signed out meanwhile.
    revoke_in_background(enrolment);
  } else {
    const std::optional<EnrollResp> earlier = stored_enrolment(sources_.database);
    store_enrolment(sources_.database, enrolment);
    spawn_relay_agent(enrolment);
    revoke_in_background(earlier);
  }
  return relay_status(sources_.database);
}

void Relay::disconnect(const Run& run) {
  if (const auto enrolment = end_enrolment()) revoke_device(*enrolment, run);
}

void Relay::disconnect_without_waiting() {
  revoke_in_background(end_enrolment());
}

void Relay::spawn_relay_agent(const EnrollResp& enrolment) {
  std::exchange(agent_, life_.child()).stop("replaced");
  background_.add([this, enrolment, agent = agent_] {
    if (relay_agent_loop(enrolment, sources_, agent) == AgentEnd::kRevoked) forget_revoked(agent);
  });
}

void Relay::revoke_in_background(const std::optional<EnrollResp>& enrolment) {
  if (!enrolment) return;
  background_.add([this, enrolment] {
    try {
      revoke_device(*enrolment, life_);
    } catch (const Stopped&) {
      // The program ends. Without its secret the enrolment is of no use to anybody.
    }
  });
}

std::optional<EnrollResp> Relay::end_enrolment() {
  std::lock_guard hold(mutex_);
  agent_.stop("disconnected");
  std::exchange(enrolling_, life_.child()).stop("disconnected");
  std::optional<EnrollResp> enrolment = stored_enrolment(sources_.database);
  clear_enrolment(sources_.database);
  return enrolment;
}

void Relay::forget_revoked(const Run& agent) {
  std::lock_guard hold(mutex_);
  if (agent.stopped()) return;  // What is stored is no longer its enrolment.
  log_warn("[relay] this device was revoked");
  try {
    clear_enrolment(sources_.database);
  } catch (const DatabaseError& error) {
    log_warn("[relay] the enrolment stays until the next start: {}", error.what());
  }
}

}  // namespace quorva::relay
