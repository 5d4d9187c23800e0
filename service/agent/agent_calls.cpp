/*
 * Answers one turn of the home chat's agent. The handler reads a question, picks a model for it,
 * joins prompt, messages and tools into one ToolChat and returns the model's message as JSON. The
 * json::Record tables tie the structs to their JSON keys, and a field marked defaulted may be
 * absent. An unknown toolset, a missing model and a ToolChatError each leave as a Refusal with an
 * HTTP status.
 */
#include <utility>

#include "llm/protocol/no_model.h"
#include "llm/tools/tool_servers.h"
#include "service/agent/calls.h"
#include "service/agent/instructions.h"

namespace quorva::service {
namespace {

struct AgentContext {
  std::string today;
  std::string platform;
  std::string pages;
  static const json::Record record;
};
const json::Record AgentContext::record{
    "AgentContext",
    json::field("today", &AgentContext::today).defaulted(),
    json::field("platform", &AgentContext::platform).defaulted(),
    json::field("pages", &AgentContext::pages).defaulted(),
};

// What the person has chosen in Settings, in place of the model that the service finds.
struct ChosenModel {
  LocalModel::Server server;
  std::string name;
  std::optional<std::string> address;
  static const json::Record record;
};
const json::Record ChosenModel::record{
    "ChosenModel",
    json::field("server", &ChosenModel::server),
    json::field("name", &ChosenModel::name),
    json::field("address", &ChosenModel::address).defaulted(),
};

struct AgentQuestion {
  std::string toolset;
  std::vector<ToolMessage> messages;
  std::string locale = "en";
  AgentContext context;
  // Empty when the person chose none. Both model_for and the catch block in answer branch on this.
  std::optional<ChosenModel> model;
  static const json::Record record;
};
const json::Record AgentQuestion::record{
    "AgentQuestion",
    json::field("toolset", &AgentQuestion::toolset),
    json::field("messages", &AgentQuestion::messages),
    json::field("locale", &AgentQuestion::locale).defaulted(),
    json::field("context", &AgentQuestion::context).defaulted(),
    json::field("model", &AgentQuestion::model).defaulted(),
};

struct AgentAnswer {
  ToolMessage message;
  static const json::Record record;
};
const json::Record AgentAnswer::record{"AgentAnswer", json::field("message", &AgentAnswer::message)};

// kOther leaves the switch and becomes 502. There is no default label, so a compiler can warn when
// a new kind has no case.
unsigned status_of(ToolChatError::Kind kind) {
  switch (kind) {
    case ToolChatError::Kind::kNoTools:
      return 503;
    case ToolChatError::Kind::kTooLong:
      return 413;  // The page then tries with a fresh log.
    case ToolChatError::Kind::kSilent:
      return 504;
    case ToolChatError::Kind::kOther:
      break;
  }
  return 502;
}

// A model that was chosen is never replaced by another one.
std::optional<LocalModel> model_for(const AgentQuestion& question, Models& models, const Run& run) {
  if (const auto& chosen = question.model) return LocalModel{chosen->server, chosen->name, chosen->address};
  return models.which(run);
}

Reply answer(Models& models, AgentQuestion question, bool is_shared, const Run& run) {
  // All three names get the same prompt and tools. The check comes first, so an unknown name costs
  // no search for a model.
  if (question.toolset != "v1" && question.toolset != "v2" && question.toolset != "v3") {
    throw Refusal(400, "This service does not know that set of tools.", "AGENT_UNSUPPORTED_TOOLSET");
  }
  const auto model = model_for(question, models, run);
  if (!model) throw Refusal(503, kNoModelAnswers);
  const std::string itself = is_shared ? "a model of a shared service" : describe(*model);
  // Only the messages are moved out of the question; its model field stays intact for the catch
  // block below.
  const ToolChat chat{agent_prompt(question.context.today, question.context.platform, question.locale, itself,
                                   question.context.pages),
                      std::move(question.messages), agent_tools()};
  try {
    return json_reply(AgentAnswer{ask_with_tools(*model, chat, run)});
  } catch (const ToolChatError& error) {
    // Only a model that the service found itself is looked at again, and only after kOther. If it
    // has gone, the person gets the same 503 as when none was found, instead of 502.
    const bool is_found = !question.model;
    if (is_found && error.kind == ToolChatError::Kind::kOther && models.is_gone(run))
      throw Refusal(503, kNoModelAnswers);
    throw Refusal(status_of(error.kind), error.sentence());
  }
}

}  // namespace

// The handler holds office and models by reference, so both must outlive the server's use of it.
void add_agent_calls(Server& server, Office& office, Models& models) {
  server.post_for_model("/api/v2/chat-home/agent", [&](const Request& request, const Run& run) {
    // Comes before the body is read, so whatever this throws ends the request first.
    office.caller(request);
    AgentQuestion question = request.read<AgentQuestion>();
    // With its address, others could have this computer ask any server in its network.
    if (question.model && office.is_shared()) throw Refusal(400, "A shared service chooses its model.");
    return answer(models, std::move(question), office.is_shared(), run);
  });
}

}  // namespace quorva::service
