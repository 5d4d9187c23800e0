/*
 * Checks how the service counts the bytes it keeps for people and teams, and how it refuses writes
 * once a limit is reached. The fixture runs an office in a sandbox folder and writes rules and
 * sync events straight into its database, without going through the server. One test sets a limit
 * of 12,000 and follows two accounts by hand. The other makes random changes and, after each step,
 * compares the running count in the room table with one made anew.
 */
#include "service/accounts/room.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "net/endpoints.h"
#include "service/calls.h"
#include "service/packs/catalogue.h"
#include "service/sync/team_log.h"
#include "service/teams/invitations.h"
#include "service/teams/teams.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

class RoomTest : public testing::Test {
 protected:
  RoomTest() { add_calls(server, office, models); }

  Account person(const std::string& name) {
    return office.accounts.create(name + "@example.org", "correct horse battery", name, "");
  }
  void put_rule(const Account& account, const std::string& id, size_t size) {
    SyncRulePayload rule;
    rule.id = id;
    rule.name = "Invoices";
    rule.description = std::string(size, 'a');
    rule.conditions = json::Value::Object{};
    rule.actions = json::Value::Array{};
    put_account_rule(office.database, account.id, rule);
  }
  void push(const std::string& team, const std::string& id, size_t size) {
    const sync::SyncEvent event{
        .id = id,
        .hlc = "1:0:d",
        .operation = "update",
        .target_type = "entity",
        .target_id = id,
        .payload = json::Value::Object{{"name", std::string(size, 'a')}, {"kind", "person"}}};
    const Connection connection(db);
    connection.transaction([&] { take_event(connection, team, "d", event); });
  }
  static std::map<std::string, int64_t> count(const Connection& db) {
    std::map<std::string, int64_t> room;
    // Rows at zero are left out, so a keeper whose bytes are all gone equals one that has no row.
    db.each("SELECT keeper, bytes FROM room WHERE bytes <> 0",
            [&](const Row& row) { room[row.text(0)] = row.integer(1); });
    return room;
  }

  const Sandbox folder;
  Office office{folder.path()};  // Of one person, so nothing is limited yet.
  Models models;
  Server server{listen_anywhere(), folder.path()};
  // Bound to what office owns, so it has to be declared after office.
  Database& db = *office.database;
};

TEST_F(RoomTest, WhoHasNoneLeftIsTheOnlyOneToNoticeAndCanMakeSome) {
  const Account ann = person("ann"), bob = person("bob");
  const std::string team = create_team(db, ann.id, "Team", ann.email).id;
  limit_room(db, 12'000);

  // About 6,000 bytes, and they weigh on Ann, who made the team. With rule "a" she is near 10,000,
  // so another rule of 4,000 or event of 6,000 would pass 12,000.
  push(team, "one", 2'000);  // Counts three times: in the event, and in what is searched.
  put_rule(ann, "a", 4'000);
  EXPECT_THROW(put_rule(ann, "b", 4'000), DatabaseError);
  EXPECT_THROW(push(team, "two", 2'000), DatabaseError);
  EXPECT_FALSE(account_rule(db, ann.id, "b"));
  // With Ann's 10,000 this would be 18,000, so it only passes if the limit holds for each person
  // alone.
  put_rule(bob, "b", 8'000);

  office.sign_ins.start(ann);
  // Replacing a rule has to free the old bytes: near the limit, 3,900 must not be added to the
  // 4,000 it replaces.
  put_rule(ann, "a", 3'900);
  delete_account_rule(db, ann.id, "a");
  put_rule(ann, "b", 4'000);
}

TEST_F(RoomTest, WhateverHappensTheCountIsWhatCountingAnewGives) {
  limit_room(db);
  // A fixed seed draws the same numbers on each run, so a failing step can be repeated.
  std::mt19937 dice(7);
  std::vector<Account> people;
  std::vector<std::string> teams;
  const auto pick = [&](const auto& all) { return all[dice() % all.size()]; };
  for (int step = 0; step < 150; ++step) {
    // Only nine ids, so that steps often overwrite or delete what an earlier one wrote.
    const std::string id = std::to_string(dice() % 9);
    // Runs before anything is picked: case 5 can remove the last person, and pick would then take
    // a remainder by zero.
    if (people.size() < 3) {
      people.push_back(person("p" + std::to_string(step)));
      teams.push_back(create_team(db, people.back().id, "Team", "a@example.org").id);
      put_rule(people.back(), "0", 10);
    }
    const Account account = pick(people);
    switch (dice() % 8) {
      case 0:
        delete_account_rule(db, account.id, id);
        break;
      case 1:
        push(pick(teams), std::to_string(step), dice() % 500);
        break;
      case 2:
        invite(db, teams.back(), people.back().id, id + "@example.org", "member");
        break;
      case 3:
        // Case 0 may have deleted rule "0", which the pack is about to name.
        put_rule(account, "0", dice() % 500);
        publish_pack(db, account.id, {"Paperwork " + id, "Invoices go where they belong.", "Work", {}, {"0"}})
            .finish();
        break;
      case 4:
        for (const Pack& pack : best_packs(db, account.id)) import_pack(db, account.id, pack).finish();
        break;
      case 5:
        // One draw in eight on every fifth step makes about four removals in 150 steps. Odd steps
        // such as 15 clear the room first, even ones such as 20 leave that to the removal.
        if (step % 5 > 0) break;
        if (step % 2 > 0) clear_room(db, people.front().id).finish();
        office.accounts.remove(people.front().id);
        people.erase(people.begin());
        // Both lists lose the same index, so that a team stays beside the person who made it.
        teams.erase(teams.begin());
        break;
      default:
        put_rule(account, id, dice() % 500);
    }
    const auto anew = db.beside();
    limit_room(anew);
    ASSERT_EQ(count(db), count(anew)) << "at step " << step;
  }
}

}  // namespace
}  // namespace quorva::service
