// Tickets: random texts that stand for something in a link, for ten minutes. They live in memory only. Any
// thread may use them.
#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"

namespace quorva::service::integrations {

template <class Content>
class Tickets {
 public:
  static constexpr std::chrono::minutes kLife{10};

  // With an `owner` it is good only for a caller who names that again; a stranger's try does not use it up.
  std::string issue(Content content, std::string owner = "") {
    const std::string ticket = base64url(random_bytes(32));
    const auto hold = without_old_ones();
    tickets_.emplace(ticket, Entry{std::move(content), std::move(owner), steady_now()});
    return ticket;
  }

  // Good once.
  std::optional<Content> take(const std::string& ticket, const std::string& owner = "") {
    const auto hold = without_old_ones();
    const auto found = tickets_.find(ticket);
    if (found == tickets_.end() || found->second.owner != owner) return std::nullopt;
    return std::move(tickets_.extract(found).mapped().content);
  }

  // Good until it is old.
  std::optional<Content> look_at(const std::string& ticket) {
    const auto hold = without_old_ones();
    const auto found = tickets_.find(ticket);
    return found == tickets_.end() ? std::nullopt : std::optional(found->second.content);
  }

  std::optional<std::string> one_of(const std::string& owner) {
    const auto hold = without_old_ones();
    for (const auto& [ticket, entry] : tickets_) {
      if (entry.owner == owner) return ticket;
    }
    return std::nullopt;
  }

  void end_all(const std::string& owner) {
    const std::lock_guard hold(lock_);
    std::erase_if(tickets_, [&](const auto& ticket) { return ticket.second.owner == owner; });
  }

 private:
  struct Entry {
    Content content;
    std::string owner;
    SteadyTime issued;
  };

  std::unique_lock<std::mutex> without_old_ones() {
    std::unique_lock hold(lock_);
    const SteadyTime now = steady_now();
    std::erase_if(tickets_, [&](const auto& ticket) { return now - ticket.second.issued >= kLife; });
    return hold;
  }

  std::mutex lock_;
  std::map<std::string, Entry> tickets_;
};

}  // namespace quorva::service::integrations
