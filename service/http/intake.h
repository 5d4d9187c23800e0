// The limits on a request while it comes in, which libsoup doesn't have: it would read a body of any size,
// and wait for ever for a caller who says nothing. For the thread of the server only.
#pragma once

#include <libsoup/soup.h>

#include <map>
#include <memory>
#include <string>

namespace quorva::service {

class Intake {
 public:
  // Behind a reverse proxy all connections come from the same peer, so they are not counted.
  Intake(SoupServer* server, bool counts_peers);
  Intake(const Intake&) = delete;

 private:
  class Arrival;
  void watch(SoupServerMessage* message);

  const bool counts_peers_;
  using Counts = std::map<std::string, size_t>;
  const std::shared_ptr<Counts> arriving_ = std::make_shared<Counts>();  // Unfinished requests, by peer.
};

}  // namespace quorva::service
