#include "service/integrations/zotero/library.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "base/patterns.h"
#include "base/text.h"
#include "net/endpoints.h"
#include "sort/plan/input_file.h"

namespace quorva::service::integrations {
namespace {

constexpr size_t kMostInOneRead = 50;
constexpr size_t kMostInOneWrite = 50;
constexpr int kMostRetries = 5;
constexpr std::chrono::seconds kLongestWait{120};

constinit const FixedPattern kApiKey("^[A-Za-z0-9]{1,128}$");  // It goes into a header.

Answer ask_with_key(std::string_view api_key, HttpRequest request, const Run& run) {
  request.headers.emplace_back("Zotero-API-Version: 3");
  request.headers.push_back(fmt::format("Zotero-API-Key: {}", api_key));
  return ask_outside(kZotero, std::move(request), run);
}

bool asks_to_come_again(const HttpResponse& head) {
  return head.status() == 429 || head.status() == 503;
}

uint32_t number_in(const HttpResponse& head, const char* header) {
  return parse_number<uint32_t>(head.header(header).value_or("")).value_or(0);
}

bool is_set(const json::Value* flag) {
  return flag && (*flag == json::Value(true) || *flag == json::Value(1));
}

Item item_in(const json::Value& data) {
  Item item{std::string(text_of(data, "title")),
            std::string(text_of(data, "DOI")),
            data.count_at("/version").value_or(0),
            {}};
  const json::Value* collections = data.find("collections");
  const auto* keys = collections ? collections->get<json::Value::Array>() : nullptr;
  for (const json::Value& key : keys ? *keys : json::Value::Array()) {
    if (const auto* text = key.get<std::string>()) item.collections.insert(*text);
  }
  return item;
}

// A collection whose parent is in the trash is there too. So is one in a circle, should Zotero tell of one.
std::vector<Collection> with_paths(const std::map<std::string, Collection>& by_key) {
  std::vector<Collection> collections;
  for (const auto& [key, own] : by_key) {
    Collection collection = own;
    collection.path = own.name;
    const Collection* level = &own;
    for (size_t depth = 0; by_key.contains(level->parent) && depth < by_key.size(); ++depth) {
      level = &by_key.at(level->parent);
      collection.path = level->name + " / " + collection.path;
    }
    if (level->parent.empty()) collections.push_back(std::move(collection));
  }
  std::ranges::sort(collections, {}, &Collection::path);
  return collections;
}

// The reply is 200 also when some objects fail. With code 412 that key is there already.
bool is_there(const json::Value& reply, size_t index) {
  return reply.at(fmt::format("/successful/{}", index)) || reply.at(fmt::format("/unchanged/{}", index)) ||
         reply.count_at(fmt::format("/failed/{}/code", index)) == 412u;
}

}  // namespace

void Pauses::note(const std::string& user, const HttpResponse& head) {
  uint32_t seconds = number_in(head, "Backoff");
  if (asks_to_come_again(head)) seconds = std::max({seconds, number_in(head, "Retry-After"), 1u});
  const std::lock_guard hold(lock_);
  ends_[user] = std::max(ends_[user], steady_now() + std::chrono::seconds(seconds));
}

void Pauses::wait_out(const std::string& user, const Run& run) {
  for (;;) {
    std::unique_lock hold(lock_);
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(ends_[user] - steady_now());
    hold.unlock();
    if (left.count() <= 0) return;
    if (left > kLongestWait) {
      throw Refusal(503, refusals::kZoteroPause,
                    {{"count", std::chrono::ceil<std::chrono::minutes>(left).count()}});
    }
    if (!run.wait_for(left)) throw Stopped();
  }
}

Grant grant_of_key(const std::string& account, std::string_view api_key, const Run& run) {
  const Refusal unknown = Refusal::as_error(400, refusals::kUnknownZoteroKey);
  if (!kApiKey->matches(api_key)) throw unknown;
  const Answer answer = ask_with_key(api_key, {.url = address_of(Endpoint::kZotero) + "/keys/current"}, run);
  if (answer.status() == 403 || answer.status() == 404) throw unknown;
  const auto user = answer.read<json::Value>().count_at("/userID");
  if (!user) throw unknown;
  if (!is_set(answer.body.at("/access/user/write"))) {
    throw Refusal::as_error(400, refusals::kZoteroKeyReadsOnly);
  }
  return {.integration = &kZotero,
          .account = account,
          .user = std::to_string(*user),
          .label = answer.text_at("/username"),
          .tokens = {.access = std::string(api_key)}};
}

std::string new_object_key() {
  constexpr std::string_view kLetters = "23456789ABCDEFGHIJKLMNPQRSTUVWXYZ";
  std::string key = random_bytes(8);
  for (char& letter : key) letter = kLetters[static_cast<unsigned char>(letter) % kLetters.size()];
  return key;
}

std::vector<Collection> Library::collections() {
  std::map<std::string, Collection> by_key;
  read_all("collections?", [&](const std::string& key, const json::Value& data) {
    by_key[key] = {key, std::string(text_of(data, "name")), std::string(text_of(data, "parentCollection")),
                   ""};
  });
  return with_paths(by_key);
}

Items Library::items() {
  Items items;
  read_all("items/top?",
           [&](const std::string& key, const json::Value& data) { items[key] = item_in(data); });
  return items;
}

Items Library::find_items(std::span<const std::string> keys) {
  Items there;
  while (!keys.empty()) {
    const auto some = keys.first(std::min(keys.size(), kMostInOneRead));
    keys = keys.subspan(some.size());
    read_all(fmt::format("items?itemKey={}&", fmt::join(some, ",")),
             [&](const std::string& key, const json::Value& data) { there[key] = item_in(data); });
  }
  return there;
}

std::set<std::string> Library::create(std::string_view kind, std::span<const json::Value> objects) {
  std::set<std::string> there;
  while (!objects.empty()) {
    const auto some = objects.first(std::min(objects.size(), kMostInOneWrite));
    objects = objects.subspan(some.size());
    const std::string body = json::to_json_string(json::Value(json::Value::Array(some.begin(), some.end())));
    const auto reply = ask(json_post(address(kind), body)).read<json::Value>();
    for (size_t index = 0; index < some.size(); ++index) {
      if (is_there(reply, index)) there.emplace(text_of(some[index], "key"));
    }
  }
  return there;
}

void Library::read_all(const std::string& path, const TakeObject& take) {
  for (size_t start = 0;;) {
    const Answer answer = ask({.url = address(fmt::format("{}start={}&limit=100", path, start))});
    const auto page = answer.read<std::vector<json::Value>>();
    for (const json::Value& entry : page) {
      const json::Value* data = entry.find("data");
      if (data && !is_set(data->find("deleted"))) take(std::string(text_of(entry, "key")), *data);
    }
    start += page.size();
    if (page.empty() || start >= number_in(answer.head, "Total-Results")) return;
  }
}

Answer Library::ask(HttpRequest request) {
  for (int retries = 0;; ++retries) {
    pauses_.wait_out(grant_.user, run_);
    Answer answer = ask_with_key(grant_.tokens.access, request, run_);
    pauses_.note(grant_.user, answer.head);
    if (answer.status() == 403) desk_.grants.end(grant_);
    if (!asks_to_come_again(answer.head) || retries == kMostRetries) return answer;
  }
}

std::string Library::address(std::string_view path) const {
  return fmt::format("{}/users/{}/{}", address_of(Endpoint::kZotero), grant_.user, path);
}

}  // namespace quorva::service::integrations
