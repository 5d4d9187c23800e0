/*
 * Talks to the service under /api/rulepacks/ and /api/discovery/ and turns its answers into
 * records or passes them on as JSON. Reads of the catalogue go through read_catalogue, whose
 * refusals quote the start of the raw reply; the other calls go through discovery_request, whose
 * refusals prefer the service's own error text. Ids of packs and creators get into a path by way
 * of segment. No state is kept between calls. Importing also touches the local database, once the
 * service has accepted.
 */
#include "rules/authoring/rule_packs.h"

#include <fmt/format.h>

#include "account/service_calls.h"
#include "base/query.h"
#include "db/rules.h"
#include "net/http.h"

namespace quorva::rules {
namespace {

constexpr CallTexts kPlainTexts{"{why}", "{why}", "{why}"};

// An id is one segment of a path, whatever it holds. No encoding keeps ".." from leading elsewhere.
std::string segment(const std::string& id) {
  if (id == "." || id == "..") throw ProgramError("There is nothing with this id.");
  return encode_query_value(id);
}

// pack_path("7", "vote/") gives "/api/rulepacks/7/vote/", and without `rest` it ends in "7/". Only
// the id is encoded, so `rest` has to be fixed text that already has its closing slash.
std::string pack_path(const std::string& id, std::string_view rest = "") {
  return fmt::format("/api/rulepacks/{}/{}", segment(id), rest);
}

// Enough of an answer to tell what it is, cut between two characters.
std::string_view beginning_of(std::string_view body) {
  // Counted in bytes. A byte of the form 10xxxxxx continues a UTF-8 character, so the cut moves
  // back to where that character starts: with one of three bytes at 198 to 200, `end` goes from
  // 200 to 198. A body of 200 bytes or less comes back whole, since substr stops at its end.
  size_t end = 200;
  while (end > 0 && end < body.size() && (body[end] & 0xC0) == 0x80) --end;
  return body.substr(0, end);
}

std::string read_catalogue(const std::string& token, const std::string& path) {
  try {
    return call_service(request_as(token, "GET", path), kPlainTexts);
  } catch (const ServiceRefusal& refusal) {
    // Still a ServiceRefusal with the same status and reply, so that a caller can go on telling
    // refusals apart by them.
    throw ServiceRefusal(
        meaning(refusal.sentence(), fmt::format("API error {}: {}", http_status_text(refusal.status),
                                                beginning_of(refusal.reply))),
        refusal.status, refusal.reply);
  }
}

// `doing` starts a sentence, hence the capital in what callers pass. It shows only when the reply
// has no text at "/error": "Vote failed (HTTP 409)".
json::Value discovery_request(std::string_view doing, HttpRequest request) {
  try {
    return call_service<json::Value>(std::move(request), kPlainTexts);
  } catch (const ServiceRefusal& refusal) {
    throw ServiceRefusal(
        meaning(refusal.sentence(), text_in(refusal.reply, "/error")
                                        .value_or(fmt::format("{} failed (HTTP {})", doing, refusal.status))),
        refusal.status, refusal.reply);
  }
}

std::vector<std::string> imported_rule_ids(const json::Value& reply) {
  std::vector<std::string> ids;
  // A list that is missing counts as empty, and an entry that isn't a string is passed over.
  // Duplicates count too: a rule that the account already had may still have a tombstone here.
  for (const char* key : {"rule_ids", "refreshed_rule_ids", "duplicate_rule_ids"}) {
    for (const json::Value& id : list_under(reply, key).value_or(json::Value::Array())) {
      if (const auto* text = id.get<std::string>()) ids.push_back(*text);
    }
  }
  return ids;
}

}  // namespace

std::vector<RulePackSummary> get_rule_packs(const std::string& token) {
  // This asks for one page, so at most 100 packs are requested. What isn't JSON becomes null,
  // which is no array, and so ends in the same error as JSON of the wrong shape.
  const std::string body = read_catalogue(token, "/api/rulepacks/?page_size=100");
  const json::Value reply = json::parse_if_json(body).value_or(nullptr);
  const json::Value* page = reply.find("results");
  // The list may stand under "results" or be the whole answer. `listed` points into `reply`, which
  // must live until the loop is done.
  const auto* listed = (page ? *page : reply).get<json::Value::Array>();
  if (!listed) {
    throw Error(meaning(kServiceUnreadable,
                        fmt::format("Failed to parse rule packs response: {}", beginning_of(body))));
  }
  std::vector<RulePackSummary> packs;
  for (const json::Value& pack : *listed) packs.push_back(read_rule_pack_json(pack));
  return packs;
}

RulePack get_rule_pack(const std::string& token, const std::string& pack_id) {
  // Only unreadable JSON is reworded here. A refusal from read_catalogue passes through with its
  // status.
  try {
    const json::Value pack = json::parse(read_catalogue(token, pack_path(pack_id)));
    return {read_rule_pack_json(pack), list_under(pack, "rules")};
  } catch (const json::ReadError& error) {
    throw Error(
        meaning(kServiceUnreadable, fmt::format("Failed to parse rule pack response: {}", error.what())));
  }
}

json::Value vote_rule_pack(const std::string& token, const std::string& pack_id) {
  return discovery_request("Vote", request_as(token, "POST", pack_path(pack_id, "vote/"), "{}"));
}

json::Value unvote_rule_pack(const std::string& token, const std::string& pack_id) {
  return discovery_request("Removing the vote", request_as(token, "DELETE", pack_path(pack_id, "unvote/")));
}

json::Value import_rule_pack(Database& db, const std::string& token, const std::string& pack_id) {
  // The service goes first: if it refuses, this throws and the tombstones stay as they were.
  json::Value reply =
      discovery_request("Import", request_as(token, "POST", pack_path(pack_id, "import_pack/"), "{}"));
  // When this fails, so does the import: with a tombstone left, the next sync would delete the rule again.
  for (const std::string& id : imported_rule_ids(reply)) forget_rule_deletion(db, id);
  return reply;
}

json::Value publish_rule_pack(const std::string& token, const json::Value& data) {
  return discovery_request("Publishing",
                           request_as(token, "POST", "/api/discovery/publish/", json::to_json_string(data)));
}

std::vector<DiscoveryNotification> get_discovery_notifications(const std::string& token) {
  return read_notifications_json(
      discovery_request("Loading notifications", request_as(token, "GET", "/api/discovery/notifications/")));
}

PackCreator get_creator(const std::string& token, const std::string& creator_id) {
  // The creator's id gets the same treatment as a pack's, so "." and ".." are refused before
  // anything is sent.
  const std::string path = fmt::format("/api/discovery/creators/{}/", segment(creator_id));
  return read_creator_json(discovery_request("Loading the creator", request_as(token, "GET", path)));
}

}  // namespace quorva::rules
