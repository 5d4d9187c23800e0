/*
 * Reads the JSON of a rule pack catalogue into plain records, and writes those records out under
 * one fixed set of names. The readers fetch each value through member(), which tries up to two
 * keys and gives nothing for a value that is missing or of another type. Each reader then either
 * leaves the field unset or puts a default in its place, so odd input costs a field and not the
 * whole record.
 */
#include "rules/authoring/pack_records.h"

#include <fmt/format.h>

namespace quorva::rules {
namespace {

// The first key that is there decides, also when its value is of another type.
template <class T>
std::optional<T> member(const json::Value& object, const char* key, const char* other_key = nullptr) {
  const json::Value* value = object.find(key);
  if (!value && other_key) value = object.find(other_key);
  // With {"title": 5, "name": "Taxes"} the title is there but is no text, so the result is empty
  // and "Taxes" is not tried.
  if (!value || !value->get<T>()) return std::nullopt;
  return *value->get<T>();
}

// Ids become text whichever way they are sent: 42 and "42" both give "42". An id that is missing
// or of another type gives an empty string, so callers can't count on having one.
std::string id_of(const json::Value& object) {
  if (const auto number = member<int64_t>(object, "id")) return std::to_string(*number);
  return member<std::string>(object, "id").value_or("");
}

// The notice's own message wins, even an empty one. Otherwise a sentence is built, such as
// "Receipts has an update (v2 to v3)"; a version that is missing shows as 0.
std::string update_message(const json::Value& notice) {
  if (auto message = member<std::string>(notice, "message")) return *message;
  const std::string* title = notice.text_at("/rulepack/title");
  return fmt::format("{} has an update (v{} to v{})", title ? *title : "A pack you imported",
                     member<int64_t>(notice, "old_version").value_or(0),
                     member<int64_t>(notice, "new_version").value_or(0));
}

}  // namespace

const json::Record RulePackSummary::record{
    "RulePackSummary",
    json::field("id", &RulePackSummary::id),
    json::field("name", &RulePackSummary::name),
    json::field("description", &RulePackSummary::description),
    json::field("author", &RulePackSummary::author),
    json::field("rules_count", &RulePackSummary::rules_count),
    json::field("votes", &RulePackSummary::votes),
    json::field("user_voted", &RulePackSummary::user_voted),
    json::field("created_at", &RulePackSummary::created_at),
    json::field("has_imported", &RulePackSummary::has_imported),
    json::field("update_available", &RulePackSummary::update_available),
    json::field("is_own", &RulePackSummary::is_own),
};

// The summary is written flat, so its fields stand beside "rules" and not in an object of their
// own.
const json::Record RulePack::record{"RulePack", json::flat(&RulePack::summary),
                                    json::field("rules", &RulePack::rules)};

const json::Record PackCreator::record{
    "PackCreator",
    json::field("id", &PackCreator::id),
    json::field("username", &PackCreator::username),
    json::field("packs_count", &PackCreator::packs_count),
};

const json::Record DiscoveryNotification::record{
    "DiscoveryNotification",
    json::field("id", &DiscoveryNotification::id),
    json::field("message", &DiscoveryNotification::message),
    json::field("read", &DiscoveryNotification::read),
    json::field("created_at", &DiscoveryNotification::created_at),
};

// Empty when the key is missing or holds something other than a list, which lets a caller tell
// that from a list without elements.
std::optional<std::vector<json::Value>> list_under(const json::Value& object, const char* key) {
  return member<json::Value::Array>(object, key);
}

RulePackSummary read_rule_pack_json(const json::Value& pack) {
  const std::string* creator = pack.text_at("/creator/username");
  // The initializers must keep the order in which the header declares the members. A username
  // under "creator" goes before a plain "author". The vote and the counts stay unset when they are
  // unknown, while the last three flags fall back to false.
  return {.id = id_of(pack),
          .name = member<std::string>(pack, "title", "name").value_or("Untitled"),
          .description = member<std::string>(pack, "description"),
          .author = creator ? std::optional(*creator) : member<std::string>(pack, "author"),
          .rules_count = member<int64_t>(pack, "rule_count", "rules_count"),
          .votes = member<int64_t>(pack, "vote_count", "votes"),
          .user_voted = member<bool>(pack, "user_voted", "has_voted"),
          .created_at = member<std::string>(pack, "created_at"),
          .has_imported = member<bool>(pack, "has_imported").value_or(false),
          .update_available = member<bool>(pack, "update_available").value_or(false),
          .is_own = member<bool>(pack, "is_own").value_or(false)};
}

PackCreator read_creator_json(const json::Value& creator) {
  return {.id = id_of(creator),
          .username = member<std::string>(creator, "username"),
          .packs_count = member<int64_t>(creator, "total_rulepacks", "packs_count")};
}

std::vector<DiscoveryNotification> read_notifications_json(const json::Value& reply) {
  std::vector<DiscoveryNotification> notices;
  // A reply without a list of results gives no notices and no error. Each element of the list
  // gives one notice, with defaults for what can't be read.
  for (const json::Value& notice : list_under(reply, "results").value_or(json::Value::Array())) {
    notices.push_back({.id = id_of(notice),
                       .message = update_message(notice),
                       .read = member<bool>(notice, "is_read", "read").value_or(false),
                       .created_at = member<std::string>(notice, "created_at").value_or("")});
  }
  return notices;
}

}  // namespace quorva::rules
