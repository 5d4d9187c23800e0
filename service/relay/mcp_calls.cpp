// The Model Context Protocol over Streamable HTTP, without sessions: each POST holds one JSON-RPC message,
// and a request gets one answer as plain JSON. An SDK would bring an HTTP server of its own for four methods.
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "relay/tools/catalogue.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"
#include "service/relay/devices/switchboard.h"

namespace quorva::service {
namespace {

using Array = json::Value::Array;
using Object = json::Value::Object;

// `initialize` offers the first entry to a client whose own wish is not in this list, so a new
// revision belongs at the front.
constexpr std::array<std::string_view, 3> kRevisions{"2025-11-25", "2025-06-18",
                                                     "2025-03-26"};  // Newest first.

// Every message to a device must fit its socket, or one assistant could cut the line for all.
constexpr size_t kLongestMessage = 64 * 1024;

// These numbers are the ones JSON-RPC 2.0 fixes, and error_reply writes them out as they stand, so
// they must not change.
enum class RpcError { kParse = -32700, kInvalidRequest = -32600, kMethodNotFound = -32601 };

bool is_known_revision(std::string_view revision) {
  return std::ranges::find(kRevisions, revision) != kRevisions.end();
}

// The id goes back just as it came, string or number, because the client finds its request again
// by it.
Reply result_reply(const json::Value& id, Object result) {
  return json_reply(json::Value(Object{{"jsonrpc", "2.0"}, {"id", id}, {"result", std::move(result)}}));
}

// `status` speaks of the HTTP exchange and `code` of the message in it. They differ on purpose: an
// unknown method goes out with status 200 and code -32601.
Reply error_reply(unsigned status, const json::Value& id, RpcError code, const std::string& text) {
  const Object error{{"code", static_cast<int>(code)}, {"message", text}};
  Reply reply = json_reply(json::Value(Object{{"jsonrpc", "2.0"}, {"id", id}, {"error", error}}));
  reply.status = status;
  return reply;
}

// This is how a client learns where to sign in (RFC 9728).
Reply ask_for_token(const Server& server) {
  // The header must name the very path under which add_oauth_calls serves the resource metadata,
  // so both take it from kResourceMetadataPath.
  return {
      .status = 401,
      .body = R"({"error":"invalid_token","error_description":"Please connect this assistant to Quorva."})",
      .headers = {{"WWW-Authenticate", fmt::format(R"(Bearer resource_metadata="{}{}")", server.address(),
                                                   kResourceMetadataPath)}}};
}

// JSON-RPC lets an id be a string or a number. With any other kind the message counts as having
// none, and its refusal carries null instead.
bool has_request_id(const json::Value& message) {
  const json::Value* id = message.find("id");
  return id && (id->get<std::string>() || id->number());
}

// The answer to what is no request that we could take; nothing for one that is.
std::optional<Reply> answer_other_than_request(const Request& request,
                                               const std::optional<json::Value>& message) {
  // The caller passes nothing both for a body over the limit and for one that cannot be parsed,
  // hence one sentence for both. No id is known then, so null stands in its place.
  if (!message)
    return error_reply(400, nullptr, RpcError::kParse, "The message is no JSON, or longer than 64 KiB.");
  // Null marks an id that cannot be used. It is what a refusal then carries, and what the last
  // check below looks for.
  const json::Value id = has_request_id(*message) ? *message->find("id") : nullptr;
  const auto invalid = [&](const std::string& why) {
    return error_reply(400, id, RpcError::kInvalidRequest, why);
  };

  // Not the code -32022 that later revisions have for this: their clients would not fall back to
  // `initialize`.
  const std::string revision = request.header("mcp-protocol-version");
  // An empty value passes, since a client cannot name a revision before `initialize` has settled
  // one.
  if (!revision.empty() && !is_known_revision(revision)) return invalid("Unsupported MCP-Protocol-Version.");

  const json::Value* version = message->find("jsonrpc");
  if (!version || *version != "2.0") return invalid("The body must be one JSON-RPC 2.0 message.");
  // Here the mere presence of an id counts, not its kind. With `"id": true` a message is no
  // notification, so it is not dropped silently but refused by the last check.
  const bool is_notification = message->text_at("/method") && !message->find("id");
  const bool is_response = !message->find("method") && (message->find("result") || message->find("error"));
  // Neither kind may be answered with a JSON-RPC message, so the bare status only says that it
  // arrived.
  if (is_notification || is_response) return Reply{.status = 202};
  // answer_request relies on this line: it dereferences the method and the id without looking
  // again.
  if (!message->text_at("/method") || id.is_null()) return invalid("A request needs a method and an id.");
  return std::nullopt;
}

// This goes out with the answer to `initialize`, for the model behind the client to read. It
// describes how the tools behave, so a change to their search or their limits has to be made here,
// too.
constexpr const char* kInstructions =
    "Quorva tells whom and what the person's documents name, not what they say. Use words that stand in the "
    "documents, "
    "in their language, too. search_files also finds words of the texts and names of folders. Add a sign or "
    "code of a "
    "currency or a year (\"rent €\", \"lease 2027\"), and each file comes with its amounts or dates. "
    "search_entities wants every "
    "word to match: give one, or several joined by OR. There, a year (\"2027\"), a month (\"2026-08\") or a "
    "currency code "
    "(\"EUR\") lists dates and amounts, each with a file that names it. An id is one from an earlier answer, "
    "never a "
    "name. Lists end at `limit` without saying so.";

// A known revision comes back as wished, any other wish gets the newest: "2025-06-18" stays,
// "2024-11-05" becomes "2025-11-25", and the client decides whether it can go on with that.
// Nothing is remembered, as there are no sessions.
Object initialize(const json::Value& message) {
  const std::string* wished = message.text_at("/params/protocolVersion");
  return {{"protocolVersion",
           wished && is_known_revision(*wished) ? std::string_view(*wished) : kRevisions.front()},
          {"capabilities", Object{{"tools", Object()}}},
          {"serverInfo", Object{{"name", "quorva"}, {"title", "Quorva"}, {"version", QUORVA_VERSION}}},
          {"instructions", kInstructions}};
}

// As text, because `structuredContent` cannot hold the arrays that most tools answer.
Object tool_result(const ToolOutcome& outcome) {
  // A tool that failed is still a result, not a JSON-RPC error, so that the model gets to read the
  // sentence in it.
  return {{"content", Array{Object{{"type", "text"}, {"text", outcome.text}}}},
          {"isError", outcome.is_error}};
}

// Call this only when answer_other_than_request returned nothing. Every path hands over one
// answer: at once for the first methods, and through the switchboard for `tools/call`.
void answer_request(const json::Value& message, const std::string& account, Switchboard& switchboard,
                    const Server::Answer& answer) {
  const std::string& method = *message.text_at("/method");
  const json::Value& id = *message.find("id");
  if (method == "initialize") return answer(result_reply(id, initialize(message)));
  if (method == "ping") return answer(result_reply(id, {}));
  if (method == "tools/list") return answer(result_reply(id, {{"tools", relay::mcp_tool_definitions()}}));
  if (method != "tools/call")
    return answer(error_reply(200, id, RpcError::kMethodNotFound, "Method not found"));

  const json::Value* name = message.at("/params/name");
  const json::Value* arguments = message.at("/params/arguments");
  // A missing name goes on as null and missing arguments as an empty object. The lambda copies
  // `id` and `answer`, because a device may take many seconds and the references of this function
  // are gone by then.
  switchboard.call_tool(
      account, name ? *name : nullptr, arguments ? *arguments : Object(),
      [id, answer](const ToolOutcome& outcome) { answer(result_reply(id, tool_result(outcome))); });
}

}  // namespace

void add_mcp_calls(Server& server, Office& office, std::shared_ptr<Switchboard> switchboard) {
  // `server` and `office` are held by reference and must outlive the calls, while the switchboard
  // is shared. post_later lets the handler return before its answer exists.
  server.post_later(kMcpPath, [&, switchboard](const Request& request, const Server::Answer& answer) {
    // The token comes first, so nobody without an account gets a body parsed.
    const std::optional<std::string> account = account_of_assistant(office.database, request.bearer());
    if (!account) return answer(ask_for_token(server));
    // The size is compared before parsing, so an overlong body costs no more than its receipt.
    const auto message =
        request.body.size() <= kLongestMessage ? json::parse_if_json(request.body) : std::nullopt;
    // Past this line `message` surely holds a value, which the next line needs.
    if (const std::optional<Reply> reply = answer_other_than_request(request, message)) return answer(*reply);
    answer_request(*message, *account, *switchboard, answer);
  });
}

}  // namespace quorva::service
