// What the calls of all integrations work with. Their handlers share it.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "base/number_text.h"
#include "base/query.h"
#include "base/turns.h"
#include "service/accounts/office.h"
#include "service/integrations/grants/grants.h"
#include "service/integrations/grants/tickets.h"

namespace quorva::service::integrations {

struct Desk {
  Desk(Office& office, std::string address)
      : office(office), address(std::move(address)), grants(office.database, office.folder / "secrets.key") {}

  Office& office;
  const std::string address;  // Of the service, as browsers reach it.
  Grants grants;
  Tickets<std::monostate> clio_pickups;  // With which the program fetches an account's Clio tokens.
  Turns jobs;

  Grant grant_of_caller(const Request& request, const Integration& integration) const {
    return grants.active(office.caller(request).id, integration);
  }
};

// Makes a handler of a method, and keeps its object alive as long as the route.
template <class Calls, class... Arguments>
auto handler(std::shared_ptr<Calls> calls, Reply (Calls::*method)(Arguments...)) {
  return
      [calls = std::move(calls), method](Arguments... arguments) { return (*calls.*method)(arguments...); };
}

// How many results the caller asks for.
inline size_t limit_of(const Request& request, size_t usual, size_t most) {
  return std::min(parse_number<size_t>(value_of(request.query, "limit")).value_or(usual), most);
}

// The deep link that takes the person from their browser back into Quorva. Never put a token into it.
inline std::string link_to_quorva(std::string_view path, const std::vector<QueryPair>& values) {
  return "com.quorva.quorva://integrations/" + std::string(path) + "?" + write_query(values);
}

}  // namespace quorva::service::integrations
