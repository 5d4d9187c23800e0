#include <utility>

#include "llm/tools/tool_servers.h"
#include "service/agent/calls.h"
#include "service/agent/instructions.h"

namespace quorva::service {
namespace {

constexpr const char* kNoModel =
    "No language model answers on this computer. Start Ollama or LM Studio for the full assistant.";

struct AgentContext {
  std::string today;
  std::string platform;
  static const json::Record record;
};
const json::Record AgentContext::record{
    "AgentContext",
    json::field("today", &AgentContext::today).defaulted(),
    json::field("platform", &AgentContext::platform).defaulted(),
};

struct AgentQuestion {
  std::string toolset;
  std::vector<ToolMessage> messages;
  std::string locale = "en";
  AgentContext context;
  static const json::Record record;
};
const json::Record AgentQuestion::record{
    "AgentQuestion",
    json::field("toolset", &AgentQuestion::toolset),
    json::field("messages", &AgentQuestion::messages),
    json::field("locale", &AgentQuestion::locale).defaulted(),
    json::field("context", &AgentQuestion::context).defaulted(),
};

struct AgentAnswer {
  ToolMessage message;
  static const json::Record record;
};
const json::Record AgentAnswer::record{"AgentAnswer", json::field("message", &AgentAnswer::message)};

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

Reply answer(Models& models, AgentQuestion question, const Run& run) {
  if (question.toolset != "v1" && question.toolset != "v2" && question.toolset != "v3") {
    throw Refusal(400, "This service does not know that set of tools.", "AGENT_UNSUPPORTED_TOOLSET");
  }
  const auto model = models.which(run);
  if (!model) throw Refusal(503, kNoModel);
  const ToolChat chat{agent_prompt(question.context.today, question.context.platform, question.locale),
                      std::move(question.messages), agent_tools()};
  try {
    return json_reply(AgentAnswer{ask_with_tools(*model, chat, run)});
  } catch (const ToolChatError& error) {
    if (error.kind == ToolChatError::Kind::kOther && models.is_gone(run)) throw Refusal(503, kNoModel);
    throw Refusal(status_of(error.kind), error.what());
  }
}

}  // namespace

void add_agent_calls(Server& server, Office& office, Models& models) {
  server.post_waiting(
      "/api/v2/chat-home/agent",
      [&](const Request& request, const Run& run) {
        return answer(models, request.read<AgentQuestion>(), run);
      },
      [&](const Request& request) { return office.caller(request).id; });
}

}  // namespace quorva::service
