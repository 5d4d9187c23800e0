// Language models: which ones other services have, and questions for one. The service has none of its own and
// says so.
#include "llm/catalog.h"
#include "service/calls.h"

namespace quorva::service {
namespace {

constexpr const char* kNoModel =
    "Quorva Cloud has no language model on this computer. Please choose another one under Settings → AI.";
// The link in the form that the chat panel draws.
constexpr const char* kNoModelInChat =
    "Quorva Cloud has no language model on this computer, so I cannot answer. Please choose another one "
    "under "
    "[[navigate:/settings#ai|Settings → AI]].";

// The whole body is the sentence, because Quorva shows it as it comes.
Reply say_no_model(Office& office, const Request& request) {
  office.account_or_device(request);
  return {.status = 503, .type = "text/plain; charset=utf-8", .body = kNoModel};
}

}  // namespace

void add_model_calls(Server& server, Office& office) {
  server.get("/api/v2/config/models", [](const Request&) { return json_reply(compiled_model_catalog()); });
  for (const char* route : {"/api/v2/llm/complete/", "/api/v2/llm/stream/"}) {
    server.post(route, [&](const Request& request) { return say_no_model(office, request); });
  }
  server.post("/api/v2/chat/", [&](const Request& request) {
    office.account_or_device(request);
    return json_reply(json::Value(json::Value::Object{{"content", kNoModelInChat}}));
  });
  server.post("/api/v2/chat/stream/", [&](const Request& request) {
    office.account_or_device(request);
    const json::Value token(json::Value::Object{{"token", kNoModelInChat}});
    return Reply{.type = "text/event-stream",
                 .body = "data: " + json::to_json_string(token) + "\n\ndata: {\"done\":true}\n\n"};
  });
}

}  // namespace quorva::service
