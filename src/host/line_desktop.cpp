/*
 * Passes each event as one line to the listeners in turn, on the caller's thread, and leaves
 * requests for paths to the queue of dialogs. Messages go to standard error. quit() fulfils the
 * promise on which run() waits.
 */
#include "host/line_desktop.h"

#include <fmt/format.h>

#include "base/error.h"
#include "bridge/message.h"

namespace quorva {

void LineDesktop::send_text(std::string_view event, std::string payload_json) {
  const std::string line = event_message(event, payload_json);
  for (const Write& write : listeners_) write(line);
}

void LineDesktop::ask_for_paths(DialogRequest, std::function<void(std::vector<std::string>)> answer) {
  dialogs_.open(std::move(answer));
}

void LineDesktop::tell(Sentence text, std::function<void()> read) {
  fmt::print(stderr, "Quorva: {}\n", text.text);
  if (read) read();
}

// tell() runs its callback before it returns, so the lambda may hold `answer` by reference.
void LineDesktop::ask(Sentence text, Sentence, std::function<void(bool)> answer) {
  tell(std::move(text), [&] { answer(false); });  // There is nobody to agree.
}

void LineDesktop::show_notification(const Sentence&, const Sentence&) {
  throw ProgramError("There is no desktop to show it on.");
}

void LineDesktop::quit(int code) {
  // A promise takes one value and throws at a second, so the first code counts.
  std::call_once(has_quit_, [&] { quit_.set_value(code); });
}

}  // namespace quorva
