/*
 * Turns links with the program's own scheme into windows and events for the pages. open() parses
 * the whole list, then follow() goes by the host of each link: facts about a file, a sign-up, an
 * integration or an invitation. What has to wait until a window has come or gone passes through
 * soon(), which hands it to later_ with a delay of 200 milliseconds. The events carry the link's
 * values mostly as they are; a sign-up is the exception that must first match a state that
 * sign_up_ accepts.
 */
#include "app/deep_links.h"

#include <charconv>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "app/window_commands.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/query.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using Text = std::optional<std::string>;  // null when the link does not have it.

struct AuthComplete {
  Text access_token;
  Text refresh_token;
  static const json::Record record;
};
struct InviteReceived {
  std::string token;
  static const json::Record record;
};
struct FoldersGranted {
  std::string provider;
  uint32_t count = 0;
  static const json::Record record;
};
struct PickerResult {
  std::string provider;
  Text folder_id;
  Text folder_name;
  static const json::Record record;
};
// Handed on without a look at `error`: whether the connection came about is for the page to find
// out.
struct IntegrationConnected {
  Text provider;
  Text connection_id;
  Text label;
  Text error;
  Text ticket;
  static const json::Record record;
};
struct ClioOpenMatter {
  Text ticket;
  static const json::Record record;
};

// The strings in these records are the names that pages read in the JSON. A member can be renamed
// freely, its string only together with the pages.
const json::Record AuthComplete::record{
    "AuthComplete",
    json::field("access_token", &AuthComplete::access_token),
    json::field("refresh_token", &AuthComplete::refresh_token),
};
const json::Record InviteReceived::record{
    "InviteReceived",
    json::field("token", &InviteReceived::token),
};
const json::Record FoldersGranted::record{
    "FoldersGranted",
    json::field("provider", &FoldersGranted::provider),
    json::field("count", &FoldersGranted::count),
};
const json::Record PickerResult::record{
    "PickerResult",
    json::field("provider", &PickerResult::provider),
    json::field("folder_id", &PickerResult::folder_id),
    json::field("folder_name", &PickerResult::folder_name),
};
const json::Record IntegrationConnected::record{
    "IntegrationConnected",
    json::field("provider", &IntegrationConnected::provider),
    json::field("connection_id", &IntegrationConnected::connection_id),
    json::field("label", &IntegrationConnected::label),
    json::field("error", &IntegrationConnected::error),
    json::field("ticket", &IntegrationConnected::ticket),
};
const json::Record ClioOpenMatter::record{
    "ClioOpenMatter",
    json::field("ticket", &ClioOpenMatter::ticket),
};

constexpr Event<AuthComplete> kAuthComplete{"auth-complete"};
constexpr Event<InviteReceived> kInviteReceived{"invite-received"};
constexpr Event<FoldersGranted> kFoldersGranted{"integration-folders-granted"};
constexpr Event<PickerResult> kPickerResult{"integration-picker-result"};
constexpr Event<IntegrationConnected> kIntegrationConnected{"integration-connected"};
constexpr Event<ClioOpenMatter> kClioOpenMatter{"clio-open-matter"};

// The windows need a moment to come or go.
constexpr std::chrono::milliseconds kMoment{200};

// Takes a whole number or nothing: "12" and "+12" give 12, while "12a" gives 0 because reading
// stops before the end. An empty text, "-1" and "4294967296", which is one more than fits, give 0
// as well. The plus is removed by hand because from_chars doesn't accept one.
uint32_t read_count(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  uint32_t count = 0;
  const char* const end = text.data() + text.size();
  const auto [read, error] = std::from_chars(text.data(), end, count);
  return error == std::errc() && read == end ? count : 0;
}

// Both conditions must hold: "/info" somewhere in the link's text, and a query value named "path".
// When several have that name, the first one counts.
Text file_to_show(const Url& link) {
  if (link.text.find("/info") == std::string::npos) return std::nullopt;
  for (const auto& [name, value] : read_query(link.query)) {
    if (name == "path") return value;
  }
  return std::nullopt;
}

}  // namespace

// Asks the same function as follow(), so the two agree on which links show a file. A text that
// can't be parsed is no such link.
bool is_info_link(const std::string& link) {
  const auto url = parse_url(link);
  return url && file_to_show(*url);
}

DeepLinks::DeepLinks(Desktop& desktop, AnalyticsService& analytics, WebSignUp& sign_up)
    : desktop_(desktop), analytics_(analytics), sign_up_(sign_up), later_("links", 1) {}

// Wakes whatever still waits in soon(), and its event is then dropped. Without this, the end of
// later_, which goes before the other members, could be held up by the waiting.
DeepLinks::~DeepLinks() {
  life_.stop("end");
}

void DeepLinks::soon(std::function<void()> what) {
  // The time is fixed when the work is asked for, not when its turn comes. Of two asked for
  // together, the first waits 200 ms and the second then finds hardly anything left, instead of
  // waiting another 200.
  later_.add([this, when = steady_now() + kMoment, what = std::move(what)] {
    // Rounded up, so 199.4 ms become 200 and nothing comes early. When the time has already
    // passed, the difference is negative and max() makes it 0.
    const auto left = std::chrono::ceil<Run::Milliseconds>(when - steady_now());
    if (life_.wait_for(std::max(left, 0ms))) what();
  });
}

void DeepLinks::open(const std::vector<std::string>& links) {
  std::vector<Url> parsed;
  // All are parsed before the first is followed. Otherwise the links before a broken one would
  // already have opened windows.
  for (const std::string& link : links) {
    const auto url = parse_url(link);
    if (!url) return;
    parsed.push_back(*url);
  }
  for (const Url& url : parsed) follow(url);
}

void DeepLinks::follow(const Url& link) {
  // The rest stays out of this line: the query can hold the tokens of a sign-in, and the path of
  // an invitation is its token.
  log_info("[deep-link] received: {}://{}", link.scheme, link.host);
  if (link.host == "info" || link.host == "preview") {
    analytics_.track("finder_extension_used", json::Value::Object{{"action", link.host}});
  }
  // Doesn't return, but a link with the host "info" or "preview" ends at the check of hosts below,
  // so the main window isn't shown for it.
  if (const Text file = file_to_show(link)) show_info(*file);

  // Removes leading slashes: "/connected" becomes "connected". For "" or "/" nothing is found, and
  // min() turns npos into the size, so substr() gives an empty text instead of throwing.
  const std::string path = link.path.substr(std::min(link.path.find_first_not_of('/'), link.path.size()));
  if (link.host != "auth" && link.host != "invite" && link.host != "integrations") return;
  // Comes before the events, which soon() delays, so that the page has a moment to be there.
  desktop_.show_window("main");
  if (link.host == "auth") {
    finish_sign_up(link, path);
  } else if (link.host == "integrations") {
    tell_integration(link, path);
  } else if (!path.empty()) {
    soon([this, path] { desktop_.send(kInviteReceived, InviteReceived{path}); });
  }
}

void DeepLinks::show_info(const std::string& path) {
  show_file_info(desktop_, path);
  soon([this] { desktop_.hide_window("main"); });
}

void DeepLinks::finish_sign_up(const Url& link, const std::string& path) {
  if (path != "complete") return log_warn("[deep-link] unknown auth path: {}", path);
  const std::vector<QueryPair> query = read_query(link.query);
  // Checked before any token is read. A link whose state isn't accepted, or that has none, sends
  // nothing to the pages.
  if (!sign_up_.consume(find_value(query, "state"))) {
    return log_warn("[deep-link] auth/complete rejected: missing or mismatched state nonce");
  }
  // The tokens are copied into the closure, because `link` and `query` are gone when it runs. One
  // that is missing goes out as null.
  soon([this, tokens = AuthComplete{find_value(query, "access_token"), find_value(query, "refresh_token")}] {
    desktop_.send(kAuthComplete, tokens);
  });
}

void DeepLinks::tell_integration(const Url& link, const std::string& path) {
  const std::vector<QueryPair> query = read_query(link.query);
  const auto value = [&](const char* name) { return find_value(query, name); };
  // Takes any event with its payload. The payload is moved into the closure and so doesn't depend
  // on the link any more.
  const auto tell = [&](auto event, auto payload) {
    soon([this, event, payload = std::move(payload)] { desktop_.send(event, payload); });
  };
  if (path == "google-drive/folders-granted") {
    // The event is sent even without a usable count: "count=3" gives 3, while "count=three" or no
    // count gives 0.
    tell(kFoldersGranted, FoldersGranted{"google-drive", read_count(value("count").value_or(""))});
  } else if (path == "google-drive/sort") {
    tell(kPickerResult, PickerResult{"google-drive", value("folder_id"), value("folder_name")});
  } else if (path == "connected") {
    tell(kIntegrationConnected, IntegrationConnected{value("provider"), value("conn"), value("label"),
                                                     value("error"), value("ticket")});
  } else if (path == "clio/open") {
    tell(kClioOpenMatter, ClioOpenMatter{value("ticket")});
  } else {
    log_warn("[deep-link] unknown integrations path: {}", path);
  }
}

void add_link_commands(CommandTable& table, DeepLinks& links, const Launch& launch) {
  // Shared, because a once_flag can't be copied and the lambda that holds it has to be.
  const auto is_opened = std::make_shared<std::once_flag>();
  table.urgent("plugin:deep-link|get_current", {}, [&links, first = launch.links(), is_opened] {
    // Each call returns the links, but the first alone opens them. A page that is loaded again and
    // asks once more doesn't set off the same invitation twice.
    std::call_once(*is_opened, [&] { links.open(first); });
    return first;
  });
  // Each event that this code sends is made known to the table here; a new one needs its line too.
  table.event(kAuthComplete);
  table.event(kInviteReceived);
  table.event(kFoldersGranted);
  table.event(kPickerResult);
  table.event(kIntegrationConnected);
  table.event(kClioOpenMatter);
}

}  // namespace quorva
