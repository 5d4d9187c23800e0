// Language models: which ones other services have, and questions for the one on this computer
// (service/models/models.h).
#include "assistant/chat_turns.h"
#include "base/bytes.h"
#include "llm/catalog.h"
#include "llm/protocol/no_model.h"
#include "service/models/calls.h"

namespace quorva::service {
namespace {

struct ChatQuestion {
  std::vector<ChatMessage> messages;
  std::string current_page;
  std::optional<std::string> page_context;
  static const json::Record record;
};
const json::Record ChatQuestion::record{
    "ChatQuestion",
    json::field("messages", &ChatQuestion::messages),
    json::field("current_page", &ChatQuestion::current_page),
    json::field("page_context", &ChatQuestion::page_context),
};

LLMRequest read_chat(const Request& request) {
  ChatQuestion question = request.read<ChatQuestion>();
  return chat_question({.token = "",
                        .messages = std::move(question.messages),
                        .current_page = std::move(question.current_page),
                        .page_context = std::move(question.page_context)});
}

std::string event_of(const char* key, json::Value value) {
  return json::to_json_string(json::Value(json::Value::Object{{key, std::move(value)}}));
}

// An older Quorva shows such a sentence as it comes.
Refusal refusal_of(const LLMError& error) {
  return Refusal::in_plain_text(error.kind == LLMError::kRateLimited ? 429 : 502, error.sentence());
}

Reply complete(Models& models, const Request& request, const Run& run) {
  try {
    return json_reply(models.generate(request.read<LLMRequest>(), run));
  } catch (const LLMError& error) {
    // An answer that was cut short is no failure of the service: whoever asked tries less at once.
    if (error.kind != LLMError::kResponseTruncated) throw refusal_of(error);
    return json_reply(LLMResponse{});
  }
}

Reply stream(Models& models, const Request& request, const EventStream& events) {
  try {
    models.stream(
        request.read<LLMRequest>(),
        [&](std::string_view piece) {
          events.send(piece == kStreamEnd ? std::string(piece) : event_of("token", piece));
        },
        events.run);
  } catch (const LLMError& error) {
    if (error.kind != LLMError::kResponseTruncated) throw refusal_of(error);
    events.send(event_of("error", error.detail));
  }
  return {};
}

Reply chat(Models& models, const Request& request, const Run& run) {
  if (!models.is_one_there(run))
    return {.body = event_of("content", request.language().say(kNoModelAnswers))};
  try {
    return {.body = event_of("content", models.generate(read_chat(request), run).content)};
  } catch (const LLMError& error) {
    throw refusal_of(error);
  }
}

Reply stream_chat(Models& models, const Request& request, const EventStream& events) {
  const auto say = [&](std::string_view piece) {
    if (piece != kStreamEnd) events.send(event_of("token", piece));
  };
  json::Value::Object end{{"done", true}};
  try {
    if (models.is_one_there(events.run)) {
      models.stream(read_chat(request), say, events.run);
      end["message_id"] = random_uuid();  // Only what a model has said can be rated.
    } else {
      say(request.language().say(kNoModelAnswers));
    }
  } catch (const LLMError& error) {
    throw refusal_of(error);
  }
  events.send(json::to_json_string(json::Value(std::move(end))));
  return {};
}

}  // namespace

void add_model_calls(Server& server, Office& office, Models& models) {
  server.get("/api/v2/config/models", [](const Request&) { return json_reply(compiled_model_catalog()); });
  // So that the pages can say it before somebody writes a wish that nobody will read.
  server.post_waiting("/api/v2/llm/check/", [&](const Request& request, const Run& run) {
    if (office.is_shared()) office.caller(request);
    return Reply{.body = models.is_one_there(run) ? R"({"has_model":true})" : R"({"has_model":false})"};
  });

  using Ask = Reply (*)(Models&, const Request&, const Run&);
  const auto answer = [&](Ask ask) {
    return [&, ask](const Request& request, const Run& run) {
      office.account_or_device(request);
      return ask(models, request, run);
    };
  };
  using AskForStream = Reply (*)(Models&, const Request&, const EventStream&);
  const auto answer_in_pieces = [&](AskForStream ask) {
    return [&, ask](const Request& request, const EventStream& events) {
      office.account_or_device(request);
      return ask(models, request, events);
    };
  };
  server.post_for_model("/api/v2/llm/complete/", answer(complete), kLargestQuestion);
  server.post_stream("/api/v2/llm/stream/", answer_in_pieces(stream), kLargestQuestion);
  server.post_for_model("/api/v2/chat/", answer(chat));
  server.post_stream("/api/v2/chat/stream/", answer_in_pieces(stream_chat));
}

}  // namespace quorva::service
