// The built pages, kept inside the program as they are. The windows and the host's small server show the
// same.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

struct PageFile {
  std::string_view type;  // Such as "text/html".
  std::string_view bytes;
};

// The file at the path of an address, such as "/assets/main.js"; no bytes when there is none. Every route of
// the pages ("/", "/search", "/invite/abc") is answered with the one document, which then shows that route.
PageFile find_page_file(std::string_view path);

// Where the web service is. Pages learn it from /_app/env.js. Told once, before any page is asked for.
void tell_pages_service(const std::string& address);

}  // namespace quorva
