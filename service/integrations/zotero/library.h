// One person's Zotero library (Web API v3). A key that Zotero no longer takes ends the grant: NeedsReauth.
// A request without an answer throws NoAnswer, and is not repeated here.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "service/integrations/grants/desk.h"
#include "service/integrations/grants/outside.h"

namespace quorva::service::integrations {

// Zotero says when it wants to be left alone ("Backoff", "Retry-After"). That outlasts the call that heard
// it.
class Pauses {
 public:
  void note(const std::string& user, const HttpResponse& head);
  void wait_out(const std::string& user, const Run& run);  // Throws Refusal when that would take minutes.

 private:
  std::mutex lock_;
  std::map<std::string, SteadyTime> ends_;
};

struct Collection {
  std::string key;
  std::string name;
  std::string parent;  // Empty at the top.
  std::string path;    // "Thesis / Methods"
};

struct Item {
  std::string title;
  std::string doi;  // As somebody typed it: "https://doi.org/10.1000/ABC".
  uint64_t version = 0;
  std::set<std::string> collections;  // Their keys.
};
using Items = std::map<std::string, Item>;  // By their keys, without those in the trash.

// Whose key it is; the grant is not stored yet. Throws 400 for a bad key, and for one that may not write.
Grant grant_of_key(const std::string& account, std::string_view api_key, const Run& run);

std::string new_object_key();

class Library {
 public:
  Library(Desk& desk, Pauses& pauses, Grant grant, Run run)
      : desk_(desk), pauses_(pauses), grant_(std::move(grant)), run_(std::move(run)) {}

  std::vector<Collection> collections();  // By their paths, without those in the trash.

  Items items();                                        // All but those below others, such as attachments.
  Items find_items(std::span<const std::string> keys);  // Also attachments.

  // Makes "collections" or "items", each under its own `key`, or changes those of that version. Answers the
  // keys that are there afterwards, be it from an earlier try: so sending them again doubles nothing.
  std::set<std::string> create(std::string_view kind, std::span<const json::Value> objects);

 private:
  using TakeObject = std::function<void(const std::string& key, const json::Value& data)>;
  void read_all(const std::string& path, const TakeObject& take);  // `path` ends with "?" or "&".
  Answer ask(HttpRequest request);
  std::string address(std::string_view path) const;

  Desk& desk_;
  Pauses& pauses_;
  const Grant grant_;
  const Run run_;
};

}  // namespace quorva::service::integrations
