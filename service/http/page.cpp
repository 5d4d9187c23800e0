/*
 * Builds HTML answers from templates and texts that are embedded in the program. A template is
 * walked from front to back, and each tag gives way to an escaped value, to a text in the reader's
 * language, or to a part that goes through the same walk again. `page_reply` sets a page between a
 * common top and bottom and adds the headers; messages and refusals go through it, too.
 * `allow_form_redirect` changes a reply that is already made, so it comes after these.
 */
#include "service/http/page.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>

#include "base/braces.h"
#include "base/patterns.h"
#include "json/value.h"
#include "net/refusals.h"
#include "pages/embedded_files.h"

namespace quorva::service {
namespace {

// Nothing but our own styles, scripts and forms. A form may lead back to the program, which waits on port
// 3000.
constexpr const char* kPolicy =
    "default-src 'none'; img-src 'self' data:; style-src 'self'; script-src 'self'; base-uri 'none'; "
    "frame-ancestors 'none'; form-action 'self' http://localhost:3000 http://127.0.0.1:3000";

// The path begins with a slash. An unknown file gives an empty view, which callers cannot tell
// from an empty file.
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

constinit const FixedPattern kStrong(R"(\*\*(.+?)\*\*)");
constinit const FixedPattern kCode("`(.+?)`");
constinit const FixedPattern kLink(R"(\[(.+?)\]\((\S+?)\))");

const std::string& english_text(std::string_view key) {
  // Parsed once, at the first call, and kept; the references given out stay valid because of that.
  static const json::Value texts = json::parse(find_file("/texts.json"));
  const json::Value* text = texts.find(key);
  if (!text) throw ProgramError(fmt::format("No page has the text {}.", key));
  return *text->get<std::string>();
}

// `write` decides what becomes of a value on its way in: `marked_up` escapes it, `page_text`
// leaves it as it is.
std::string with_values(std::string_view text, const Fields& values, std::string (*write)(std::string_view)) {
  return fill_braces(text, [&](std::string_view name, std::string_view&) -> std::optional<std::string> {
    const auto value = values.find(name);
    if (value == values.end()) return std::nullopt;
    return write(value->second);
  });
}

std::string text_for(const Language& language, std::string_view key) {
  const std::string* translation = language.find("service." + std::string(key));
  return translation ? *translation : english_text(key);
}

// A value may be anybody's name: <bdi> keeps one that is written from right to left from turning the
// sentence.
std::string marked_up(const std::string& text, const Fields& values, std::string_view link_target) {
  // The text is escaped first, since afterwards the tags made here would be escaped with it. So
  // **now** becomes <strong>now</strong>, while a < in the text is shown as a sign.
  std::string html = kStrong->replace_all(escape(text), [](const PatternMatch& match) {
    return fmt::format("<strong>{}</strong>", match.groups[1]);
  });
  html = kCode->replace_all(
      html, [](const PatternMatch& match) { return fmt::format("<code>{}</code>", match.groups[1]); });
  html = kLink->replace_all(html, [&](const PatternMatch& match) {
    return fmt::format(R"(<a href="{}"{}>{}</a>)", match.groups[2], link_target, match.groups[1]);
  });
  // Values come last, so that their own marks mean nothing: somebody called **Ann** keeps the
  // stars. For the same reason each is escaped by itself here, having missed the first step.
  return with_values(html, values, [](std::string_view value) { return "<bdi>" + escape(value) + "</bdi>"; });
}

// Holds references to the language and the lists and owns neither, so it must not outlive the call
// that made it.
class PageTemplate {
 public:
  PageTemplate(std::string_view name, const Language& language, const Lists& lists)
      : text_(find_file(fmt::format("/{}.html", name))),
        // What was typed into a form stays there when somebody reads the terms.
        link_target_(text_.find("<form") == text_.npos ? "" : R"( target="_blank")"),
        language_(language),
        lists_(lists) {}

  std::string filled_with(const Fields& values) const { return fill_in(text_, values); }

 private:
  // Cuts `text` down from the front until nothing is left. "Hi {{name}}!" gives "Hi ", then the
  // value of `name`, then "!" with an empty name after it.
  std::string fill_in(std::string_view text, const Fields& values) const {
    const auto take_until = [&](std::string_view end) {
      const std::string_view taken = text.substr(0, text.find(end));
      // Without an end mark everything left is taken, and adding the length of the mark would lead
      // past the end of the view.
      text.remove_prefix(std::min(taken.size() + end.size(), text.size()));
      return taken;
    };
    std::string page;
    while (!text.empty()) {
      page += take_until("{{");
      std::string_view name = take_until("}}");
      // After the last tag the name is empty, and `front()` must not be called on an empty view.
      const char kind = name.empty() ? ' ' : name.front();
      if (kind != '#' && kind != '^' && kind != '*') {
        page += what_stands_for(name, values);
        continue;
      }
      name.remove_prefix(1);
      // The part ends at the first closing tag of that name, so it cannot hold another part with
      // the same name. Parts with other names may stand inside.
      const std::string_view part = take_until("{{/" + std::string(name) + "}}");
      if (kind == '*') {
        // A name that isn't among the lists makes `at` throw.
        for (Fields row : lists_.at(std::string(name))) {
          // `insert` keeps what is there, so a row's own field wins over the page's field of the
          // same name.
          row.insert(values.begin(), values.end());
          page += fill_in(part, row);
        }
      } else if (value_of(values, name).empty() == (kind == '^')) {
        // With the value "yes", `empty()` is false and so is the test for '^': a '#' part is
        // shown. With an empty value both must be true, which shows a '^' part.
        page += fill_in(part, values);
      }
    }
    return page;
  }

  std::string what_stands_for(std::string_view name, const Fields& values) const {
    constexpr std::string_view kText = "text ", kPlain = "plain ";
    if (name.starts_with(kText))
      return marked_up(text_for(language_, name.substr(kText.size())), values, link_target_);
    if (name.starts_with(kPlain)) return escape(page_text(language_, name.substr(kPlain.size()), values));
    return escape(value_of(values, name));
  }

  const std::string_view text_;
  const std::string_view link_target_;
  const Language& language_;
  const Lists& lists_;
};

}  // namespace

// The result is not escaped, values included. Whoever puts it into HTML has to do that, as a
// template does when it gets the text as a field.
std::string page_text(const Language& language, std::string_view key, const Fields& values) {
  return with_values(text_for(language, key), values,
                     [](std::string_view value) { return std::string(value); });
}

Reply page_reply(const Language& language, std::string_view name, const Fields& values, unsigned status,
                 const Lists& lists) {
  // Each of the three files is filled by itself: the top knows just the language, and the page's
  // values and lists don't reach the bottom's fields.
  const auto part = [&](std::string_view file, const Fields& filling) {
    return PageTemplate(file, language, lists).filled_with(filling);
  };
  return {.status = status,
          .type = "text/html; charset=utf-8",
          .body = part("top", {{"language", std::string(language.code())}}) + part(name, values) +
                  part("bottom", {}),
          .headers = {{"Content-Security-Policy", kPolicy}, {"Referrer-Policy", "same-origin"}}};
}

Reply message_page(const Language& language, std::string_view name, unsigned status) {
  const std::string key = fmt::format("message.{}", name);
  return page_reply(language, "message",
                    {{"title", page_text(language, key + ".title")},
                     {"text", page_text(language, key + ".text")},
                     {"done", flag(status == 200)}},
                    status);
}

Reply refusal_page(const Language& language, std::string_view name, const Refusal& refusal) {
  return page_reply(language, "message",
                    {{"title", page_text(language, fmt::format("message.{}.title", name))},
                     {"text", language.say(refusal.sentence())}},
                    refusal.status);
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
    // The templates and the texts lie in the same store, but they are no files for a browser.
    if (bytes.empty() || name.ends_with(".html") || name.ends_with(".json"))
      throw Refusal(404, refusals::kNothingHere);
    // Whatever is neither a style nor a script counts as an SVG image, so an asset of another kind
    // needs its type added here.
    const char* type = name.ends_with(".css")  ? "text/css"
                       : name.ends_with(".js") ? "text/javascript"
                                               : "image/svg+xml";
    return Reply{.type = type, .body = std::string(bytes)};
  });
}

}  // namespace quorva::service
