// The pages that people see in their browser, in the look of the program.
//
//   return page_reply("reset", {{"email", email}, {"error", "Please enter a whole email address."}});
//
// pages/reset.html holds the page. In it {{email}} stands for that value, and what stands between {{#error}}
// and
// {{/error}} is there only when the value is; between {{^error}} and {{/error}}, only when it is not.
#pragma once

#include <string_view>

#include "service/http/server.h"

namespace quorva::service {

Reply page_reply(std::string_view name, const Fields& values, unsigned status = 200);
Reply message_page(const std::string& title, const std::string& text, unsigned status = 200);

Reply redirect_to(const std::string& address);  // Also after a form, whose fields do not go there.

void add_page_assets(Server& server);  // What all pages are drawn with.

}  // namespace quorva::service
