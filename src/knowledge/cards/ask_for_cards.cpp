/*
 * Streams a model's answer and counts the cards in it while it grows. The files asked for are read
 * out of the prompt; once the answer has too many cards, or too many about other files, the call
 * is stopped and the text so far is the answer. When streaming fails otherwise, most errors lead
 * to a second request without streaming.
 */
#include "knowledge/cards/ask_for_cards.h"

#include "base/log.h"
#include "base/patterns.h"
#include "knowledge/cards/card.h"
#include "llm/protocol/no_model.h"

namespace quorva {
namespace {

constinit const FixedPattern kAskedFor("(?m)^File: (.*)$");
// The group includes the quotes, so that `name_in` can parse it as JSON and resolve the escapes.
constinit const FixedPattern kFileOfCard(R"("file"\s*:\s*("(?:[^"\\]|\\.)*+"))");
constexpr size_t kMostStrangers = 2;

class AnswerWatch {
 public:
  explicit AnswerWatch(std::string_view question) {
    for (const PatternMatch& file : kAskedFor->find_all(question)) asked_.emplace_back(file.groups[1]);
  }

  void take(std::string_view piece) {
    if (piece == kStreamEnd) return;
    answer_ += piece;
    // A name matches only when its closing quote is there, so one split over two pieces is counted
    // once it is whole. `read_` moves past each match, which keeps cards from being counted twice.
    while (const auto card = kFileOfCard->find(std::string_view(answer_).substr(read_))) {
      read_ += card->end;
      ++cards_;
      strangers_ += file_meant(name_in(card->groups[1]), asked_) ? 0 : 1;
    }
  }

  // Models may draft the cards in their thoughts, and begin with our example.
  bool is_endless() const {
    // With two files asked for, the third stranger or the ninth card ends it: 3 * 2 + 2 = 8 are
    // still allowed.
    return strangers_ > kMostStrangers || cards_ > 3 * asked_.size() + kMostStrangers;
  }
  const std::string& answer() const { return answer_; }

 private:
  static std::string name_in(std::string_view quoted) {
    const auto name = json::parse_if_json(quoted);
    const std::string* text = name ? name->get<std::string>() : nullptr;
    return text ? *text : std::string();
  }

  std::vector<std::string> asked_;
  std::string answer_;
  size_t read_ = 0;
  size_t cards_ = 0;
  size_t strangers_ = 0;
};

std::string ask(LLMService& models, const LLMRequest& request, const Run& run) {
  // A run of its own, so that stopping the answer doesn't stop the caller's work.
  const Run call = run.child();
  AnswerWatch watch(request.user_prompt);
  try {
    return models.stream_llm_generate(
        request,
        [&](std::string_view piece) {
          watch.take(piece);
          if (watch.is_endless()) call.stop("the answer has no end");
        },
        call);
  } catch (const Stopped&) {
    // A stop by the caller goes on upwards, even when the answer was endless too.
    if (run.stopped() || !watch.is_endless()) throw;
    log_info("Cards: the model went on about other files; its answer is read no further");
    return watch.answer();
  }
}

}  // namespace

// Keeps a reference: `models` must outlive the function returned.
AskModel asking_for_cards(LLMService& models) {
  return [&models](const LLMRequest& request, const Run& run) {
    try {
      return ask(models, request, run);
    } catch (const LLMError& error) {
      if (error.kind == LLMError::kTimedOut || error.is(kNoModelAnswers)) throw;
      log_warn("Cards: streaming failed, falling back: {}", loggable_text(error));
    }
    return models.llm_generate(request, run).content;  // That also waits when the model wants it.
  };
}

}  // namespace quorva
