#include "service/http/page.h"

#include <algorithm>
#include <string>

#include "pages/embedded_files.h"

namespace quorva::service {
namespace {

// Nothing but our own styles, scripts and forms. A form may lead back to the program, which waits on port
// 3000.
constexpr const char* kPolicy =
    "default-src 'none'; img-src 'self' data:; style-src 'self'; script-src 'self'; base-uri 'none'; "
    "frame-ancestors 'none'; form-action 'self' http://localhost:3000 http://127.0.0.1:3000";

std::string_view find_file(std::string_view path) {
  const auto files = embedded_files();
  const auto file = std::ranges::find(files, path, &EmbeddedFile::path);
  return file == files.end() ? std::string_view() : std::string_view(file->begin, file->end);
}

std::string escape(std::string_view text) {
  std::string safe;
  for (const char character : text) {
    switch (character) {
      case '&':
        safe += "&amp;";
        break;
      case '<':
        safe += "&lt;";
        break;
      case '>':
        safe += "&gt;";
        break;
      case '"':
        safe += "&quot;";
        break;
      default:
        safe += character;
    }
  }
  return safe;
}

std::string fill_in(std::string_view text, const Fields& values, const Lists& lists) {
  const auto take_until = [&](std::string_view end) {
    const std::string_view taken = text.substr(0, text.find(end));
    text.remove_prefix(std::min(taken.size() + end.size(), text.size()));
    return taken;
  };
  std::string page;
  while (!text.empty()) {
    page += take_until("{{");
    std::string_view name = take_until("}}");
    const char kind = name.empty() ? ' ' : name.front();
    if (kind == '#' || kind == '^' || kind == '*') name.remove_prefix(1);
    const auto value = values.find(name);
    const bool is_there = value != values.end() && !value->second.empty();
    if (kind == '*') {
      const std::string_view part = take_until("{{/" + std::string(name) + "}}");
      for (Fields row : lists.at(std::string(name))) {
        row.insert(values.begin(), values.end());
        page += fill_in(part, row, lists);
      }
    } else if (kind == '#' || kind == '^') {
      const std::string_view part = take_until("{{/" + std::string(name) + "}}");
      if (is_there == (kind == '#')) page += fill_in(part, values, lists);
    } else if (is_there) {
      page += escape(value->second);
    }
  }
  return page;
}

}  // namespace

Reply page_reply(std::string_view name, const Fields& values, unsigned status, const Lists& lists) {
  const std::string file = "/" + std::string(name) + ".html";
  return {.status = status,
          .type = "text/html; charset=utf-8",
          .body = std::string(find_file("/top.html")) + fill_in(find_file(file), values, lists) +
                  std::string(find_file("/bottom.html")),
          .headers = {{"Content-Security-Policy", kPolicy}, {"Referrer-Policy", "same-origin"}}};
}

Reply message_page(const std::string& title, const std::string& text, unsigned status) {
  return page_reply("message", {{"title", title}, {"text", text}, {"done", flag(status == 200)}}, status);
}

void allow_form_redirect(Reply& page, const std::string& origin) {
  if (origin.find_first_of(" \t\r\n;,'") != std::string::npos) return;  // It would begin another rule.
  for (auto& [name, value] : page.headers) {
    if (name == "Content-Security-Policy") value += " " + origin;  // `form-action` is its last rule.
  }
}

Reply redirect_to(const std::string& address) {
  return {.status = 303, .type = "text/plain", .headers = {{"Location", address}}};
}

void add_page_assets(Server& server) {
  server.get("/look/<file>", [](const Request& request) {
    const std::string& name = request.parts.front();
    const std::string_view bytes = find_file("/" + name);
    if (bytes.empty() || name.ends_with(".html")) throw Refusal(404, "There is no such file.");
    const char* type = name.ends_with(".css")  ? "text/css"
                       : name.ends_with(".js") ? "text/javascript"
                                               : "image/svg+xml";
    return Reply{.type = type, .body = std::string(bytes)};
  });
}

}  // namespace quorva::service
