// The Clio account on this computer: connecting it, telling about it, and disconnecting it. Any thread may
// call. All but `status` throw Error, or Stopped.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/task.h"
#include "clio/api/keeper.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::clio {

struct ClioConnectionStatus {
  bool connected = false;
  std::optional<std::string> region;
  std::optional<std::string> email;
  std::optional<std::string> clio_user_id;
  std::optional<std::string> connection_id;
  int64_t matter_count = 0;
  std::optional<std::string> last_full_refresh_at;
  std::optional<int64_t> access_token_expires_at;
  static const json::Record record;
};

struct ClioWhoAmI {
  int64_t id = 0;
  std::string email;
  std::string name;
  static const json::Record record;
};

class Account {
 public:
  Account(Database& db, Keeper& keeper) : db_(db), keeper_(keeper) {}

  ClioConnectionStatus status() const;  // Waits for no request.
  ClioWhoAmI who_am_i(const Run& run);

  // The link that brings a ticket also raises the window, which then claims the waiting one: both are after
  // the same. When the link comes second it gets the status all the same; when the claim does, it gets
  // nothing.
  ClioConnectionStatus pick_up(const std::string& ticket, const Run& run);
  std::optional<ClioConnectionStatus> claim_pending_pickup(const Run& run);

  // Clio and the service are told if they can be. It fails only when the connection stays on this computer.
  void disconnect(const Run& run);

 private:
  void connect(const std::string& ticket, const Run& run);

  Database& db_;
  Keeper& keeper_;
  std::optional<std::string> taken_ticket_;  // Guarded by the keeper's turn.
};

}  // namespace quorva::clio
