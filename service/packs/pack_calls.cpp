/*
 * Answers the web calls about rule packs by asking the catalogue and turning its Pack values into
 * JSON. add_pack_calls creates the tables and then binds the paths. The plain calls go through
 * for_accounts, which finds the caller's account and wraps the JSON that an Answer function
 * returns; import and publish are coroutines that find the account themselves and wait for the
 * catalogue. Lists, single packs, votes, published packs and notices all describe a pack through
 * summary_of, so its fields are the same in each.
 */
#include "service/packs/calls.h"
#include "service/packs/catalogue.h"

namespace quorva::service {
namespace {

using Object = json::Value::Object;
using Array = json::Value::Array;

// A creator without a name gets a null username, not an empty string.
Object creator_of(const Pack& pack) {
  return {{"id", pack.creator_id},
          {"username", pack.creator_name.empty() ? json::Value() : json::Value(pack.creator_name)}};
}

// The caller's id is needed only for is_own; the vote and import fields were filled in when the
// pack was read, so the pack must have been read for this same caller. has_imported is false while
// copies are lacking, even though imported_version has a value. With imported_version 2, version 3
// and no copies lacking, has_imported and update_available are both true.
Object summary_of(const Pack& pack, const std::string& caller) {
  return {{"id", pack.id},
          {"title", pack.title},
          {"description", pack.description},
          {"vertical", pack.vertical},
          {"tags", json::to_json_value(pack.tags)},
          {"version", pack.version},
          {"is_published", true},
          {"creator", creator_of(pack)},
          {"is_own", pack.creator_id == caller},
          {"rule_count", pack.rule_count},
          {"vote_count", pack.votes},
          {"user_voted", pack.caller_voted},
          {"created_at", pack.created_at},
          {"has_imported", pack.imported_version && !pack.lacks_copies},
          {"update_available", pack.has_update()}};
}

// The whole list goes out in one reply, in the order of best_packs, so count is the length of
// results.
json::Value list_packs(const Connection& db, const std::string& account, const Request&) {
  Array packs;
  for (const Pack& pack : best_packs(db, account)) packs.emplace_back(summary_of(pack, account));
  return Object{{"count", packs.size()}, {"results", packs}};
}

json::Value show_pack(const Connection& db, const std::string& account, const Request& request) {
  const Pack pack = find_pack(db, account, request.parts[0]);
  Array rules;
  for (const SharedRule& rule : rules_of(db, pack)) {
    rules.emplace_back(Object{{"id", rule.id},
                              {"name", rule.name},
                              {"conditions", json::to_json_value(rule.conditions)},
                              {"actions", json::to_json_value(rule.actions)},
                              {"scope_glob_pattern", json::to_json_value(rule.scope_glob_pattern)},
                              // For older programs, which say nothing in their person's language:
                              {"condition_summary", condition_summary(rule)},
                              {"action_summary", action_summary(rule)}});
  }
  // The detailed view is the summary plus one key, so a field added to summary_of shows up here
  // too.
  Object shown = summary_of(pack, account);
  shown["rules"] = std::move(rules);
  return shown;
}

// The direction is a template argument because an Answer is a plain function pointer and cannot
// carry a captured value.
template <bool is_for_it>
json::Value vote(const Connection& db, const std::string& account, const Request& request) {
  set_vote(db, account, find_pack(db, account, request.parts[0]), is_for_it);
  // The pack is read a second time because set_vote takes it as const and cannot update its votes
  // or caller_voted.
  return summary_of(find_pack(db, account, request.parts[0]), account);
}

Steps<> copy_pack(Office& office, const Request& request) {
  // account and pack are locals of the coroutine, so they stay alive while import_pack, which
  // takes both by reference, is awaited.
  const std::string account = office.caller(request).id;
  const Pack pack = find_pack(office.database, account, request.parts[0]);
  const Imported imported = co_await import_pack(*office.database, account, pack);
  co_return json_reply(Object{{"imported_rules", imported.added.size()},
                              {"rule_ids", json::to_json_value(imported.added)},
                              {"refreshed_rules", imported.refreshed.size()},
                              {"refreshed_rule_ids", json::to_json_value(imported.refreshed)},
                              {"duplicates_skipped", imported.unchanged.size()},
                              {"duplicate_rule_ids", json::to_json_value(imported.unchanged)},
                              {"no_op", imported.added.empty() && imported.refreshed.empty()}});
}

Steps<> publish(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  const Pack pack = co_await publish_pack(*office.database, account, request.read<Listing>());
  co_return json_reply(summary_of(pack, account));
}

// Notices are worked out from the imported packs on each call, not stored, so is_read is a
// constant and the pack's id serves as the notice's id. A pack imported at version 2 and now at 3
// gives old_version 2 and new_version 3.
json::Value list_notices(const Connection& db, const std::string& account, const Request&) {
  Array notices;
  for (const Pack& pack : imported_packs(db, account)) {
    // This check also guarantees that imported_version has a value before it is dereferenced
    // below.
    if (!pack.has_update()) continue;
    notices.emplace_back(Object{{"id", pack.id},
                                {"rulepack", summary_of(pack, account)},
                                {"old_version", *pack.imported_version},
                                {"new_version", pack.version},
                                {"is_read", false},
                                {"created_at", pack.updated_at}});
  }
  return Object{{"results", notices}};
}

json::Value show_creator(const Connection& db, const std::string& account, const Request& request) {
  const std::vector<Pack> packs = packs_of_creator(db, account, request.parts[0]);
  Object creator = creator_of(packs.front());
  creator["total_rulepacks"] = packs.size();
  return creator;
}

using Answer = json::Value (*)(const Connection&, const std::string& account, const Request&);

// The handler keeps a reference to office, which therefore has to outlive the server's use of it.
Server::Handler for_accounts(Office& office, Answer answer) {
  return [&office, answer](const Request& request) {
    const std::string account = office.caller(request).id;
    return json_reply(answer(office.database, account, request));
  };
}

}  // namespace

void add_pack_calls(Server& server, Office& office) {
  create_account_rules_table(office.database);
  create_catalogue_tables(office.database);
  server.get("/api/rulepacks/", for_accounts(office, list_packs));
  server.get("/api/rulepacks/<id>/", for_accounts(office, show_pack));
  server.post("/api/rulepacks/<id>/vote/", for_accounts(office, vote<true>));
  server.remove("/api/rulepacks/<id>/unvote/", for_accounts(office, vote<false>));
  server.post_in_steps("/api/rulepacks/<id>/import_pack/",
                       [&](const Request& request) { return copy_pack(office, request); });
  server.post_in_steps("/api/discovery/publish/",
                       [&](const Request& request) { return publish(office, request); });
  server.get("/api/discovery/notifications/", for_accounts(office, list_notices));
  server.get("/api/discovery/creators/<id>/", for_accounts(office, show_creator));
}

}  // namespace quorva::service
