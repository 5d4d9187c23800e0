// What the catalogue of rule packs tells, as the pages get it. Services name these things in more than one
// way, so the readers take what is there and never fail.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva::rules {

struct RulePackSummary {
  std::string id;
  std::string name;
  std::optional<std::string> description;
  std::optional<std::string> author;
  std::optional<int32_t> rules_count;
  std::optional<int32_t> votes;
  std::optional<bool> user_voted;
  std::optional<std::string> created_at;
  bool has_imported = false;
  bool update_available = false;
  bool is_own = false;
  static const json::Record record;
};
RulePackSummary read_rule_pack_json(const json::Value& pack);

struct RulePack {
  RulePackSummary summary;
  std::optional<std::vector<json::Value>> rules;  // As the service sent them.
  static const json::Record record;
};

struct PackCreator {
  std::string id;
  std::optional<std::string> username;
  std::optional<int32_t> packs_count;
  static const json::Record record;
};
PackCreator read_creator_json(const json::Value& creator);

struct DiscoveryNotification {
  std::string id;
  std::string message;
  bool read = false;
  std::string created_at;
  static const json::Record record;
};
std::vector<DiscoveryNotification> read_notifications_json(const json::Value& reply);

std::optional<std::vector<json::Value>> list_under(const json::Value& object, const char* key);

}  // namespace quorva::rules
