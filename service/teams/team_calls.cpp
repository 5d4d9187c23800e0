// Nobody on this computer is in a team yet.
#include "service/teams/calls.h"

namespace quorva::service {

void add_team_calls(Server& server, Office& office) {
  server.get("/api/v2/users/me/teams/", [&](const Request& request) {
    office.caller(request);
    return Reply{.body = R"({"teams":[]})"};
  });
  server.get("/api/v2/teams/<id>/policy/", [&](const Request& request) -> Reply {
    office.caller(request);
    throw Refusal(404, "Team not found");
  });
}

}  // namespace quorva::service
