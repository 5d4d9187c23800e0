// Deep links: what happens when somebody opens a link with the program's own URL scheme, such as
// "com.quorva.quorva://invite/abc". Anybody can make such links, so what they carry is only handed to the
// pages, and a sign-in is taken only when the program waits for it.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "account/web_sign_up.h"
#include "analytics/analytics.h"
#include "app/desktop.h"
#include "app/launch.h"
#include "base/task.h"
#include "base/workers.h"
#include "bridge/command_table.h"
#include "net/url.h"

namespace quorva {

bool is_info_link(const std::string& link);  // It shows one file's facts, in place of the main window.

class DeepLinks {
 public:
  DeepLinks(Desktop& desktop, AnalyticsService& analytics, WebSignUp& sign_up);
  ~DeepLinks();

  // One after another; none when one of them is no link at all. Never waits.
  void open(const std::vector<std::string>& links);

 private:
  void follow(const Url& link);
  void show_info(const std::string& path);
  void finish_sign_up(const Url& link, const std::string& path);
  void tell_integration(const Url& link, const std::string& path);
  void soon(std::function<void()> what);

  Desktop& desktop_;
  AnalyticsService& analytics_;
  WebSignUp& sign_up_;
  const Run life_;
  Workers later_;  // Last: its threads use all of the above.
};

// A link that the program was started with is opened when the pages first ask for it: before, nobody would
// hear of it.
void add_link_commands(CommandTable& table, DeepLinks& links, const Launch& launch);

}  // namespace quorva
