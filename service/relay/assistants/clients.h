// The assistants that have made themselves known (OAuth dynamic client registration, RFC 7591). Anybody may,
// under any name, and none has a secret: what counts is the redirect, which the person sees before
// consenting.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva::service {

struct Client {
  std::string id;
  std::string name;
  std::vector<std::string> redirect_uris;
};

void create_client_tables(const Connection& db);

// One to which nobody consents is forgotten after a month.
Client add_client(const Connection& db, const std::string& name, std::vector<std::string> redirect_uris);
void keep_client(const Connection& db, const std::string& id);
std::optional<Client> find_client(const Connection& db, const std::string& id);

// Where a redirect leads.
struct RedirectTarget {
  std::string origin;  // "https://example.com:8443"
  std::string host;
};
// Nothing unless it is https or loopback, has neither user nor fragment, and is plain enough for a header.
std::optional<RedirectTarget> redirect_target(const std::string& uri);

}  // namespace quorva::service
