/*
 * Asks a local model for its next message and turns whatever goes wrong over HTTP into a
 * ToolChatError with words for the person. The chat is written in the form of the chosen server,
 * sent with a limit on silence, and the message found in the answer goes through read_tool_reply.
 * Refusals by status, unreadable answers and broken connections are told apart, because each needs
 * other advice.
 */
#include "llm/tools/tool_servers.h"

#include <fmt/format.h>

#include <chrono>
#include <map>
#include <utility>

#include "base/meaning.h"
#include "base/text.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/limits.h"
#include "llm/providers/ollama_provider.h"
#include "llm/providers/org_hosted_provider.h"
#include "llm/tools/tool_reply.h"
#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {
namespace {

using json::Value;
using Kind = ToolChatError::Kind;

// Neither request asks for a stream, so the time a model takes to write its whole reply can pass
// as silence and has to fit in here.
constexpr std::chrono::seconds kLongestSilence{180};
constexpr uint32_t kLongestReply = 4096;  // Tokens: a call may list a hundred new names.

// Wraps each tool description as {"type": "function", "function": …}, the form in which both
// servers are given them.
Value offered(const Tools& tools) {
  Value::Array functions;
  for (const Value& tool : tools)
    functions.emplace_back(Value::Object{{"type", "function"}, {"function", tool}});
  return functions;
}

Value system_message(const ToolChat& chat) {
  return Value::Object{{"role", "system"}, {"content", chat.system_prompt}};
}

// Ollama refuses arguments that are no object, also in calls that are long answered.
Value ollama_call(const ToolCall& call) {
  // Calls keep their arguments as text, so they are parsed again here. Text that is no JSON, or is
  // a list or a number, is sent as an empty object.
  auto arguments = json::parse_if_json(call.function.arguments);
  if (!arguments || !arguments->get<Value::Object>()) arguments = Value::Object{};
  return Value::Object{
      {"function", Value::Object{{"name", call.function.name}, {"arguments", std::move(*arguments)}}}};
}

// It knows a result by the name of its tool, not by the id of the call.
Value ollama_messages(const ToolChat& chat) {
  Value::Array messages{system_message(chat)};
  // Filled while the messages go by, so a call has to stand before its result. For an id that no
  // earlier call had, the lookup yields an empty name.
  std::map<std::string, std::string> tool_of_call;
  for (const ToolMessage& message : chat.messages) {
    Value::Object sent{{"role", json::to_json_value(message.role)},
                       {"content", message.content.value_or("")}};
    if (message.tool_call_id) sent["tool_name"] = tool_of_call[*message.tool_call_id];
    if (message.tool_calls) {
      Value::Array calls;
      for (const ToolCall& call : *message.tool_calls) {
        tool_of_call[call.id] = call.function.name;
        calls.push_back(ollama_call(call));
      }
      sent["tool_calls"] = std::move(calls);
    }
    messages.emplace_back(std::move(sent));
  }
  return messages;
}

// What exceeds its context Ollama drops without a word, so it is told how much room all of it needs.
HttpRequest ollama_request(const LocalModel& model, const ToolChat& chat) {
  // Both are serialised ahead of the body because their lengths in bytes go into the context size.
  const std::string messages = json::to_json_string(ollama_messages(chat));
  const std::string tools = json::to_json_string(offered(chat.tools));
  // The finished JSON texts are put into a template, where doubled braces stand for single ones.
  // The model's name is quoted on the way, since it may hold characters that JSON must escape.
  return json_post(model.address.value_or(address_of(Endpoint::kOllama)) + "/api/chat",
                   fmt::format(R"({{"model":{},"stream":false,"think":false,"messages":{},"tools":{},)"
                               R"("options":{{"num_predict":{},"num_ctx":{}}}}})",
                               json::json_quote_text(model.name), messages, tools, kLongestReply,
                               ollama_context_size(kLongestReply, messages.size() + tools.size())));
}

// Here messages keep their own JSON form, and a result can be matched by the id of its call. Just
// the system prompt is put in front.
HttpRequest lm_studio_request(const LocalModel& model, const ToolChat& chat) {
  Value::Array messages{system_message(chat)};
  for (const ToolMessage& message : chat.messages) messages.push_back(json::to_json_value(message));
  const Value body = Value::Object{{"model", model.name},
                                   {"stream", false},
                                   {"max_tokens", kLongestReply},
                                   {"messages", std::move(messages)},
                                   {"tools", offered(chat.tools)}};
  return json_post(chat_completions_url(model.address.value_or(address_of(Endpoint::kLmStudio))),
                   json::to_json_string(body));
}

const char* name_of(LocalModel::Server server) {
  return server == LocalModel::Server::kOllama ? "Ollama" : "LM Studio";
}

std::string called(const LocalModel& model) {
  return model.name.empty() ? fmt::format("The model in {}", name_of(model.server))
                            : "The model " + model.name;
}

// What the servers say is not passed on: it may quote the conversation.
ToolChatError refusal_of(HttpResponse& response, const LocalModel& asked) {
  // The order matters: a 404 is settled without the body, then come the two refusals that have
  // words of their own, and what is left is reported by its status alone.
  const std::string model = called(asked);
  if (response.status() == 404) {
    return {Kind::kOther,
            Sentence(kNoSuchModel, {{"provider", name_of(asked.server)}, {"model", asked.name}})};
  }
  // Only a 400 is worth reading here. If the connection breaks meanwhile, the text is empty, no
  // phrase matches and the refusal is judged by its status.
  const std::string body = response.status() == 400 ? response.text_if_readable() : "";
  // Ollama has no code for it.
  if (to_lower(body).find("does not support tools") != std::string::npos) {
    return {Kind::kNoTools,
            meaning(kModelLacksTools,
                    fmt::format("{} cannot use tools. The full assistant needs one that can.", model))};
  }
  if (meaning_of_refusal({}, response.status(), body).code == kTooMuchForModel.code) {
    return {Kind::kTooLong,
            meaning(kConversationTooLong,
                    fmt::format("This conversation is too long. {} can take less at once.", model))};
  }
  return {Kind::kOther, meaning({kModelFails, {{"status", response.status_text()}}},
                                fmt::format("{} failed to answer ({}).", model, response.status_text()))};
}

}  // namespace

// The remark about this computer follows the address really in use, which QUORVA_ENDPOINTS or the
// model's own address may have changed. Without a name it reads "a model in LM Studio, on this
// computer".
std::string describe(const LocalModel& model) {
  const bool is_ollama = model.server == LocalModel::Server::kOllama;
  const std::string address =
      model.address.value_or(address_of(is_ollama ? Endpoint::kOllama : Endpoint::kLmStudio));
  return fmt::format("{} in {}{}", model.name.empty() ? "a model" : model.name,
                     is_ollama ? "Ollama" : "LM Studio",
                     is_on_this_computer(address) ? ", on this computer" : "");
}

// The handler covers the whole body, so a connection that breaks while the answer is read is
// reported like one that breaks during sending. Inside it the parameters can still be used, but no
// local variables.
ToolMessage ask_with_tools(const LocalModel& model, const ToolChat& chat, const Run& run) try {
  const bool is_ollama = model.server == LocalModel::Server::kOllama;
  HttpRequest request = is_ollama ? ollama_request(model, chat) : lm_studio_request(model, chat);
  request.limits = model_limits({.idle = kLongestSilence});
  HttpResponse response = send(request, run);
  if (!response.ok()) throw refusal_of(response, model);

  const auto reply = json::parse_if_json(response.text());
  // Ollama puts the message at the top of its answer, LM Studio into the first of its choices. The
  // pointer leads into `reply`, which therefore has to outlive the call of read_tool_reply.
  const Value* message = reply ? reply->at(is_ollama ? "/message" : "/choices/0/message") : nullptr;
  if (!message || !message->get<Value::Object>()) {
    const std::string text = called(model) + " gave an answer that cannot be read.";
    throw ToolChatError(Kind::kOther, meaning({kModelUnreadable, {{"words", text}}}, text));
  }
  return read_tool_reply(*message, chat.tools);
} catch (const HttpError& error) {
  // A server that takes too long to accept the connection also arrives as kCannotConnect, so the
  // advice to start it covers both cases.
  if (error.kind == HttpError::Kind::kCannotConnect) {
    throw ToolChatError(
        Kind::kOther,
        meaning({kNoModelServer, {{"server", name_of(model.server)}}},
                fmt::format("{} doesn't answer. Start it for the full assistant.", name_of(model.server))));
  }
  // Silence after the connection was made gets a kind of its own, so that callers can tell a slow
  // model from a broken one.
  throw ToolChatError(error.kind == HttpError::Kind::kTimedOut ? Kind::kSilent : Kind::kOther,
                      meaning(no_response_error(error).sentence(),
                              fmt::format("{} stopped answering: {}", called(model), error.what())));
}

}  // namespace quorva
