/*
 * Ties the program together: it registers the commands, runs set-up and other work on background
 * threads, and sees to an orderly end. Background work gets a shared Run that is stopped when the
 * App is destroyed, which then waits for the threads. Ending and restarting take another way: they
 * run the registered last steps and then leave or replace the process without destroying the App.
 */
#include "app/app.h"

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <exception>
#include <ranges>
#include <utility>

#include "ai_step/ai_step.h"
#include "app/commands.h"
#include "app/set_up.h"
#include "app/window_commands.h"
#include "base/error.h"
#include "base/log.h"
#include "base/thread.h"
#include "db/chat_store.h"
#include "os/folders.h"
#include "os/system_error.h"
#include "relay/relay.h"
#include "rules/commands.h"
#include "spaces/spaces.h"
#include "sync/line/counterpart.h"

namespace quorva {
namespace {

// What a new start in place of this one gets: whether its window hides and which link it opens was about the
// old start.
std::vector<std::string> words_for_restart(const std::filesystem::path& program, const Launch& launch) {
  // Started with "--hidden --x" and a link, the new program gets only its own path and "--x".
  const std::vector<std::string> links = launch.links();
  std::vector<std::string> words{program.string()};
  for (const std::string& argument : launch.arguments) {
    if (argument != "--hidden" && std::ranges::find(links, argument) == links.end())
      words.push_back(argument);
  }
  return words;
}

// Nobody is kept from signing in by a database that fails.
void claim_what_has_no_owner(Database& db, const std::string& account) {
  // Both share one try: if claiming the chats fails, the rules are not claimed either.
  try {
    claim_chat_conversations(db, account);
    sync::claim_rules(db, account);
  } catch (const DatabaseError& error) {
    log_warn("Some chats or rules have no owner yet: {}", error.what());
  }
}

}  // namespace

App::App(Desktop& desktop, Launch launch)
    : desktop_(desktop),
      launch_(std::move(launch)),
      program_(program_file()),
      links_(desktop, analytics_, pending_sign_ins_.web),
      commands_(desktop, analytics_.tracker()) {
  add_app_commands(*this);
  add_window_commands(commands_, desktop_);
  add_link_commands(commands_, links_, launch_);
  add_account_commands(commands_, pending_sign_ins_,
                       {.at_sign_in =
                            [this] {
                              claim_what_has_no_owner(*database_, tokens_->account());
                              clio_->claim_older();
                            },
                        // Or assistants would go on reading after a sign-out.
                        .at_sign_out = [this] { relay_->disconnect_without_waiting(); }});
  rules::add_commands(commands_, automation_guards_);
}

App::~App() {
  life_.stop("end");
  pending_sign_ins_.browser.cancel();
  // Work that is being joined may start more work, so this repeats until a round finds no threads.
  // The joining happens without the lock, or in_background() in such a thread would wait forever.
  while (true) {
    std::vector<std::thread> running;
    {
      std::lock_guard lock(mutex_);
      running.swap(background_);
    }
    if (running.empty()) return;
    for (std::thread& thread : running) thread.join();
  }
}

void App::start() {
  in_background("set-up", [this](const Run&) { set_up(*this); });
}

void App::in_background(std::string name, std::function<void(const Run&)> body) {
  std::lock_guard lock(mutex_);
  // Started under the lock, so that the destructor can't miss a thread that already runs.
  background_.push_back(start_thread(std::move(name), [this, body = std::move(body)] { body(life_); }));
}

void App::launched_again(const Launch& second) {
  // The links are captured by value, since this may run after `second` is gone.
  commands_.when_open([this, links = second.links()] { links_.open(links); });
  // The info window goes when it loses the focus, so the main one must not come over it.
  if (!second.activation.empty()) desktop_.take_activation(second.activation);
  if (std::ranges::none_of(second.links(), is_info_link)) desktop_.show_window("main");
}

void App::before_end(std::function<void()> last) {
  std::lock_guard lock(mutex_);
  last_things_.push_back(std::move(last));
}

void App::do_last_things() {
  std::vector<std::function<void()>> last_things;
  {
    std::lock_guard lock(mutex_);
    // Taken out of the member, so no step runs twice, and a step may itself call before_end()
    // without a deadlock.
    last_things.swap(last_things_);
  }
  // Last registered, first run, so a step can still rely on what was registered before it.
  for (const std::function<void()>& last : last_things | std::views::reverse) {
    try {
      last();
    } catch (const std::exception& fault) {
      log_warn("Something was left undone at the end: {}", fault.what());
    }
  }
}

void App::end(int code) {
  do_last_things();
  // Runs no destructors, so nothing waits for background threads here.
  std::_Exit(code);
}

void App::restart() {
  // Checked before the last steps, while the program can still go on if this throws.
  if (access(program_.c_str(), X_OK) != 0) throw system_error();
  do_last_things();

  std::vector<std::string> words = words_for_restart(program_, launch_);
  std::vector<char*> raw_words;
  // The pointers lead into `words`, which must stay unchanged until execv. The list has to end
  // with a null pointer.
  for (std::string& word : words) raw_words.push_back(word.data());
  raw_words.push_back(nullptr);
  sigset_t none;  // Or the new program would never hear what this thread does not want to hear.
  sigemptyset(&none);
  pthread_sigmask(SIG_SETMASK, &none, nullptr);
  execv(program_.c_str(), raw_words.data());
  // Reached only when execv fails. The last steps are done by then, so the program tells the
  // person and quits.
  give_up({kCannotRestart, {{"cause", system_error().sentence()}}});
}

void App::give_up(Sentence reason) {
  // Quits in the callback, not right away, so that the message can be shown first.
  desktop_.tell(std::move(reason), [&desktop = desktop_] { desktop.quit(kFatalEnd); });
}

}  // namespace quorva
