// The pages that people see in their browser, in the look of the program and in their language.
//
//   return page_reply(request.language(), "reset", {{"email", email}, {"error", "Please enter …"}});
//
// pages/reset.html holds the page, and pages/texts.json what it says in English: {{text reset.title}} stands
// for that text, or its translation from ui/text/languages. The text may have **strong** words, `code` and
// [links](/download), and {email} stands in it for that value. Inside of a tag or a title, {{plain
// reset.title}} is the same without any marks.
//
// {{email}} stands for the value itself, and what stands between {{#error}} and {{/error}} is there only when
// the value is; between {{^error}} and {{/error}}, only when it is not. Between {{*members}} and {{/members}}
// stands what is there once for each row of that list.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "service/http/server.h"

namespace quorva::service {

inline std::string flag(bool is_set) {
  return is_set ? "yes" : "";
}
using Lists = std::map<std::string, std::vector<Fields>, std::less<>>;

Reply page_reply(const Language& language, std::string_view name, const Fields& values, unsigned status = 200,
                 const Lists& lists = {});
std::string page_text(const Language& language, std::string_view key, const Fields& values = {});

// A page that says no more than "message.allDone.title" and "message.allDone.text".
Reply message_page(const Language& language, std::string_view name, unsigned status = 200);
// The same with what the refusal says in place of that text.
Reply refusal_page(const Language& language, std::string_view name, const Refusal& refusal);

// A browser follows the redirect after a form only to where the page has allowed it: "https://example.org".
void allow_form_redirect(Reply& page, const std::string& origin);

Reply redirect_to(const std::string& address);  // Also after a form, whose fields do not go there.

void add_page_assets(Server& server);  // What all pages are drawn with.

}  // namespace quorva::service
