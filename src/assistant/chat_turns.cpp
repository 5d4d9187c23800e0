/*
 * Carries out one chat turn, either with a model of the person's own or with Quorva's chat
 * service. Both entry points first scrub the page context and add a line that names the model; the
 * chosen strategy then decides the way. For an own model the prompt is built here, while the
 * service gets the messages and the context as JSON. A streamed answer leaves as events through
 * Speaker, and an unstreamed one is returned whole.
 */
#include "assistant/chat_turns.h"

#include <fmt/format.h>

#include <chrono>

#include "assistant/prompt.h"
#include "base/log.h"
#include "base/meaning.h"
#include "base/scrubber.h"
#include "json/value.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/limits.h"
#include "llm/protocol/streamed_lines.h"
#include "llm/protocol/thoughts.h"
#include "llm/providers/cloud_provider.h"
#include "llm/tools/tool_servers.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

struct ChatRequest {
  std::vector<ChatMessage> messages;
  std::string current_page;
  std::optional<std::string> page_context;
  std::string system_context;
  static const json::Record record;
};
const json::Record ChatRequest::record{
    "ChatRequest",
    json::field("messages", &ChatRequest::messages),
    json::field("current_page", &ChatRequest::current_page),
    json::field("page_context", &ChatRequest::page_context),
    json::field("system_context", &ChatRequest::system_context),
};

struct ChatResponse {
  std::string content;
  static const json::Record record;
};
const json::Record ChatResponse::record{"ChatResponse", json::field("content", &ChatResponse::content)};

// Replaces just the page context; the messages stay as they were typed. It runs before tell_model
// and tell_language, so the lines that those add are not scrubbed.
void scrub(ChatTurn& turn) {
  if (turn.page_context) turn.page_context = scrub_pii(*turn.page_context).text;
}

std::string chosen_model(const LLMService& models) {
  switch (models.current_llm_strategy()) {
    case LLMStrategy::kLocalOllama:
      return describe({LocalModel::Server::kOllama, models.ollama.model()});
    case LLMStrategy::kLmStudio: {
      const OrgHostedConfig config = models.lm_studio.config();
      return describe({LocalModel::Server::kLmStudio, config.model, config.endpoint});
    }
    case LLMStrategy::kByok:
      // The same task type as in chat_question, so that the model named here is the one that is
      // asked. Change both together.
      return models.model_for(TaskType::kPromptRecommend) + ", with the person's own API key";
    case LLMStrategy::kCloud:
    case LLMStrategy::kUnreadable:
      break;
  }
  return is_service_elsewhere() ? "Quorva Cloud"
                                : "Quorva Cloud, here a model in Ollama or LM Studio on this computer";
}

// People ask the assistant who reads their words.
void tell_model(ChatTurn& turn, const LLMService& models) {
  // Without a page context an empty one is created, so the line about the model has a place in
  // either case. The line break is added just when there is text before it.
  std::string& context = turn.page_context ? *turn.page_context : turn.page_context.emplace();
  if (!context.empty()) context += "\n";
  context += fmt::format("You are the AI model that is chosen in Settings: {}.", chosen_model(models));
}

// The service writes the prompt, and takes this along.
void tell_language(ChatTurn& turn, const LLMService& models) {
  const std::string line = models.language_line();
  // Nothing is put between the two texts, unlike in tell_model, so a break has to be part of the
  // line itself.
  if (!line.empty()) turn.page_context = turn.page_context.value_or("") + line;
}

bool is_answered_by_own_model(const LLMService& models) {
  // kUnreadable counts as an own model too: the service is asked only if kCloud is what was read.
  return models.current_llm_strategy() != LLMStrategy::kCloud;
}

// `no_answer` is the text for when the service can't be reached.
HttpResponse ask_service(Tokens& tokens, const char* path, const ChatTurn& turn, const char* no_answer,
                         const Run& run) {
  const ChatRequest body{turn.messages, turn.current_page, turn.page_context, assistant_text()};
  // A function, so that the same body can go out a second time with another token.
  const auto send_with = [&](const std::string& token) {
    HttpRequest request = json_post(address_of(Endpoint::kService) + path, json::to_json_string(body));
    request.headers.push_back(bearer(token));
    request.headers.push_back("Accept: application/json");  // So a refusal comes with its phrase.
    if (!turn.language.empty()) request.headers.push_back("Accept-Language: " + turn.language);
    request.limits = service_limits({.idle = 180s});
    return send(request, run);
  };
  try {
    // The page may have sent a token that has been renewed since.
    const std::string token = tokens.newest(turn.token);
    HttpResponse response = send_with(token);
    // One renewal and one more try. If there is no newer token, or the second try is refused as
    // well, the 401 goes back to the caller, who treats it like other refusals.
    if (response.status() == 401) {
      if (const auto newer = tokens.renew(token, run)) response = send_with(*newer);
    }
    // Stands after the second try, so it covers both responses. Other failures are returned, and
    // callers have to look at ok() themselves.
    if (response.status() == 429)
      throw Error(
          meaning({kModelIsBusy, {{"count", 1}}}, "Rate limited — please wait a moment and try again."));
    return response;
  } catch (const HttpError& error) {
    throw Error(meaning(no_response_error(error).sentence(), fmt::format("{}: {}", no_answer, error.what())));
  }
}

// Hands on an answer while it arrives.
class Speaker {
 public:
  explicit Speaker(const Run& run) : run_(run) {}

  // The filter may hold text back until it knows whether it belongs to a thought, so a piece can
  // lead to no event at all.
  void say(std::string_view piece) { tell(aloud_.take(piece)); }
  // To be called once, after the last piece. What the filter still holds goes out before
  // kChatDone, so that no token follows the end.
  void end(const std::optional<std::string>& id = std::nullopt) {
    tell(aloud_.finish());
    report(run_, kChatDone, id);
  }

 private:
  void tell(std::string text) {
    if (!text.empty()) report(run_, kChatToken, std::move(text));
  }

  // Only a reference: the Run has to outlive the Speaker.
  const Run& run_;
  ThoughtFilter aloud_;
};

// True for the last line of the stream.
bool take_event(std::string_view line, Speaker& speaker, const Run& run) {
  // A line that isn't JSON is passed over, and the stream goes on.
  const auto event = json::parse_if_json(line);
  if (!event) return false;
  // Comes before the look at "done", since one event may carry both the last piece and the end.
  if (const auto* token = event->text_at("/token")) speaker.say(*token);
  // Only the JSON value true ends the answer; false or the text "true" does not.
  if (const json::Value* done = event->find("done"); done && *done == json::Value(true)) {
    const auto* const id = event->text_at("/message_id");
    speaker.end(id ? std::optional(*id) : std::nullopt);
    return true;
  }
  // The page hears of the error as an event, and the exception ends the task. speaker.end() is not
  // reached, so no kChatDone follows.
  if (const auto* error = event->text_at("/error")) {
    report(run, kChatError, *error);
    throw Error(meaning(Sentence(kModelRefuses, {{"words", *error}}), *error));
  }
  return false;
}

void stream_from_service(Tokens& tokens, const ChatTurn& turn, const Run& run) {
  HttpResponse response =
      ask_service(tokens, "/api/v2/chat/stream/", turn, "Chat stream request failed", run);
  if (!response.ok()) {
    const std::string body = response.text_if_readable();
    // The body may repeat what was sent, so it is scrubbed for the log.
    log_warn("Chat stream API error {}: {}", response.status_text(), scrub_pii(body).text);
    throw Error(meaning(cloud_refusal(response.status(), body).sentence(),
                        fmt::format("Chat stream failed ({}): {}", response.status_text(), body)));
  }
  StreamedLines lines(response);
  Speaker speaker(run);
  // Tells an empty stream from one that closes without "done". The first is an error; the second
  // counts as a whole answer, and kChatDone then comes without an id.
  bool has_spoken = false;
  try {
    while (const auto event = lines.next_event()) {
      has_spoken = true;
      if (take_event(*event, speaker, run)) return;
    }
  } catch (const HttpError& error) {
    throw Error(
        meaning(stream_network_error(error).sentence(), fmt::format("Stream error: {}", error.what())));
  }
  if (!has_spoken) throw lines.no_answer();
  speaker.end();
}

void stream_from_own_model(LLMService& models, const ChatTurn& turn, const Run& run) {
  Speaker speaker(run);
  bool has_begun = false;
  const auto hand_on = [&](std::string_view piece) {
    // The marker for the end is not part of the answer. It doesn't set has_begun either, so a
    // model that sends just the marker still gets its returned text spoken below.
    if (piece == kStreamEnd) return;
    has_begun = true;
    speaker.say(piece);
  };
  try {
    const std::string answer = models.stream_llm_generate(chat_question(turn), hand_on, run);
    if (!has_begun) speaker.say(without_thoughts(answer));  // LM Studio answers in one piece.
  } catch (const LLMError& error) {
    // Reported for the page, then thrown on unchanged, so the caller still gets an LLMError with
    // its own sentence.
    report(run, kChatError, error.what());
    throw;
  }
  // An own model gives no name to its answer, so kChatDone carries no id.
  speaker.end();
}

}  // namespace

// Both ways to an own model, streamed or not, ask with this same request. Earlier messages are
// part of the system prompt, and just the last one is the user prompt.
LLMRequest chat_question(const ChatTurn& turn) {
  const AssistantPrompt prompt = assistant_system_prompt(turn.messages, turn.current_page, turn.page_context);
  return {.task_type = TaskType::kPromptRecommend,
          .system_prompt = prompt.system,
          .user_prompt = prompt.user,
          .max_tokens = 1024,
          .temperature = 0.7f,
          .response_format = ResponseFormat::kText,
          .task_metadata = {},
          .is_for_people = true};
}

std::string chat_send_message(LLMService& models, Tokens& tokens, ChatTurn turn, const Run& run) {
  log_info("Chat: sending {} messages, current_page={}", turn.messages.size(), turn.current_page);
  scrub(turn);
  tell_model(turn, models);
  if (is_answered_by_own_model(models)) {
    try {
      return without_thoughts(models.llm_generate(chat_question(turn), run).content);
    } catch (const LLMError& error) {
      // Wraps the error so that the person reads the model's own sentence, while the technical
      // text says that it came from the chat.
      throw Error(meaning(error.sentence(), fmt::format("Chat LLM error: {}", error.what())));
    }
  }

  // Just for the service, and after tell_model, so the line about the language comes last in the
  // context.
  tell_language(turn, models);
  HttpResponse response = ask_service(tokens, "/api/v2/chat/", turn, "Chat request failed", run);
  if (!response.ok()) {
    const std::string body = response.text_if_readable();
    log_warn("Chat API error {}: {}", response.status_text(), scrub_pii(body).text);
    throw Error(meaning(cloud_refusal(response.status(), body).sentence(),
                        fmt::format("Chat request failed ({})", response.status_text())));
  }
  try {
    return without_thoughts(json::from_json<ChatResponse>(response.text()).content);
  } catch (const Error& error) {
    // A response with status 200 can still be unreadable, for instance if it isn't JSON. That gets
    // a phrase of its own, apart from a refusal.
    throw Error(meaning(Sentence(kModelUnreadable, {{"words", error.what()}}),
                        fmt::format("Failed to parse chat response: {}", error.what())));
  }
}

// Returns nothing: the text arrives as kChatToken events, closed by kChatDone if all went well.
// The steps before the choice of the way must match those of chat_send_message, or the two would
// give the model different contexts.
void chat_send_message_stream(LLMService& models, Tokens& tokens, ChatTurn turn, const Run& run) {
  log_info("Chat stream: sending {} messages, current_page={}", turn.messages.size(), turn.current_page);
  scrub(turn);
  tell_model(turn, models);
  if (is_answered_by_own_model(models)) {
    stream_from_own_model(models, turn, run);
  } else {
    tell_language(turn, models);
    stream_from_service(tokens, turn, run);
  }
}

}  // namespace quorva
