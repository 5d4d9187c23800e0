// The pages that people see in their browser, in the look of the program.
//
//   return page_reply("reset", {{"email", email}, {"error", "Please enter a whole email address."}});
//
// pages/reset.html holds the page. In it {{email}} stands for that value, and what stands between {{#error}}
// and {{/error}} is there only when the value is; between {{^error}} and {{/error}}, only when it is not.
// Between {{*members}} and {{/members}} stands what is there once for each row of that list.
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

Reply page_reply(std::string_view name, const Fields& values, unsigned status = 200, const Lists& lists = {});
Reply message_page(const std::string& title, const std::string& text, unsigned status = 200);

// A browser follows the redirect after a form only to where the page has allowed it: "https://example.org".
void allow_form_redirect(Reply& page, const std::string& origin);

Reply redirect_to(const std::string& address);  // Also after a form, whose fields do not go there.

void add_page_assets(Server& server);  // What all pages are drawn with.

}  // namespace quorva::service
