// The catalogue of rule packs, asked over HTTP with the calls that the program makes.
#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "net/endpoints.h"
#include "rules/authoring/rule_packs.h"
#include "service/packs/account_rules.h"
#include "service/packs/calls.h"
#include "service/packs/catalogue.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using namespace quorva::rules;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::ThrowsMessage;

// Runs a real office and server in a sandbox. Calls that take a token go over HTTP and need tell,
// while those that take the database or the office work directly.
class PacksTest : public testing::Test {
 protected:
  // The id is for calls straight to the database, the token for calls over HTTP.
  struct Person {
    std::string id;
    std::string token;
  };

  PacksTest() {
    add_pack_calls(server, office);
    // Sends the program's own calls to this server instead of the public service.
    replace_endpoints("service=" + server.address());
  }

  Person person(const std::string& name) {
    const Account account =
        office.accounts.create(name + "@example.org", "correct horse battery", name, "Lee");
    return {account.id, office.sign_ins.start(account).access_token};
  }

  // Saves a rule in the owner's account; giving the same id again replaces it. The JSON uses short
  // names such as "ext", "is" and "to", which a pack shows in their full form. The destination is
  // pasted in as it is, so it must hold no quote or backslash.
  SyncRulePayload give_rule(const Person& owner, const std::string& id, const std::string& destination) {
    auto rule = json::from_json<SyncRulePayload>(
        R"({"name": "Invoices", "enabled": false, "trigger_type": "on_change", "scope_folder_path": "/home/ann/in",
            "conditions": {"conditions": [{"field": "ext", "op": "is", "value": ".pdf"},
                                          {"field": "name", "op": "has", "value": "draft", "negate": true}]},
            "actions": [{"type": "MOVE", "params": {"to": ")" +
        destination + R"("}}], "id": ")" + id + "\"}");
    put_account_rule(office.database, owner.id, rule);
    return rule;
  }

  // Each text here is long enough to be accepted, so a test need change only the part it is about.
  static json::Value::Object listing(json::Value::Array rule_ids) {
    return {{"title", "Paperwork"},
            {"description", "Invoices go where they belong."},
            {"vertical", "Finance"},
            {"rule_ids", rule_ids}};
  }

  // The server answers on this thread while the story is told on another.
  void tell(const std::function<void()>& story) {
    // The calls wait for their answers, so on this thread they would keep the server from giving
    // any. The last get passes on what the story threw.
    auto told = std::async(std::launch::async, story);
    while (told.wait_for(1ms) != std::future_status::ready) g_main_context_iteration(nullptr, false);
    told.get();
  }

  Sandbox folder;
  Office office{folder.path()};
  Server server{listen_anywhere(), folder.path()};
  // Both accounts are made after the office, as members are built in the order in which they are
  // declared.
  const Person ann = person("Ann");
  const Person bob = person("Bob");
};

TEST_F(PacksTest, OnePublishesAndAnotherFindsVotesImportsAndHearsOfTheUpdate) {
  tell([&] {
    // The person's device has its own database, apart from that of the office, and an import
    // touches both.
    const auto device = Database::open(folder / "device.db", std::nullopt);
    EXPECT_TRUE(get_rule_packs(bob.token).empty());
    give_rule(ann, "a", "Invoices");
    give_rule(ann, "b", "Bills");
    publish_rule_pack(ann.token, listing({"a", "b"}));
    auto newer = listing({"a"});
    // A new title makes a second pack; the same title would make a new version of the first.
    newer["title"] = "A newer pack";
    publish_rule_pack(ann.token, newer);

    // Without votes the newest comes first, so the older pack is second.
    const std::string id = get_rule_packs(bob.token).at(1).id;
    vote_rule_pack(bob.token, id);
    // The second vote of the same person changes nothing: one vote is counted below, and it lifts
    // the pack to the front.
    vote_rule_pack(bob.token, id);
    const RulePackSummary best = get_rule_packs(bob.token).at(0);
    EXPECT_EQ(std::tuple(best.name, best.author, best.votes, best.user_voted),
              std::tuple("Paperwork", "Ann", 1, true));
    EXPECT_EQ(get_creator(bob.token, ann.id).packs_count, 2);
    const json::Value shown = get_rule_pack(bob.token, id).rules->at(0);
    EXPECT_EQ(*shown.text_at("/condition_summary"),
              R"(file.extension equals ".pdf" and not file.name contains "draft")");
    EXPECT_EQ(*shown.text_at("/action_summary"), R"(move: destination "Invoices")");
    EXPECT_EQ(*shown.text_at("/conditions/conditions/0/field"), "file.extension");
    EXPECT_EQ(*shown.text_at("/actions/0/params/destination"), "Invoices");

    const json::Value first = import_rule_pack(*device, bob.token, id);
    const std::string copy = *first.text_at("/rule_ids/0");
    // Reads the copy anew on each call, so the same check can follow it through update and
    // removal.
    const auto copied = [&] { return json::to_json_string(account_rule(office.database, bob.id, copy)); };
    EXPECT_NE(copy, "a");
    // The original was switched off, ran on changes and was bound to Ann's folder. The copy is on,
    // runs by hand and does not carry her path.
    EXPECT_THAT(copied(),
                AllOf(HasSubstr(R"("enabled":true)"), HasSubstr("manual"), Not(HasSubstr("/home/ann"))));
    EXPECT_EQ(*import_rule_pack(*device, bob.token, id).find("no_op"), true);

    // A deleted copy comes back, and no tombstone on the device takes it away again.
    delete_account_rule(office.database, bob.id, copy);
    Connection(device).run("INSERT INTO rule_deletions (rule_id, deleted_at) VALUES (?, '')", copy);
    // Only the deleted copy is added again, as the copy of the other rule is still there.
    EXPECT_EQ(import_rule_pack(*device, bob.token, id).count_at("/imported_rules"), 1u);
    EXPECT_FALSE(Connection(device).exists("SELECT 1 FROM rule_deletions"));

    EXPECT_TRUE(get_discovery_notifications(bob.token).empty());
    give_rule(ann, "a", "Paid");
    // The title is that of the older pack, so this is its version 2, now with one rule instead of
    // two.
    publish_rule_pack(ann.token, listing({"a"}));
    EXPECT_EQ(get_discovery_notifications(bob.token).at(0).message, "Paperwork has an update (v1 to v2)");
    EXPECT_TRUE(get_rule_pack(bob.token, id).summary.update_available);
    // The copy keeps its id and takes the new content, so copied() still finds it.
    EXPECT_EQ(import_rule_pack(*device, bob.token, id).count_at("/refreshed_rules"), 1u);
    EXPECT_THAT(copied(), HasSubstr("Paid"));
    // The second rule is no longer in the pack, so the update takes its copy away too.
    EXPECT_FALSE(account_rule(office.database, bob.id, *first.text_at("/rule_ids/1")));
    EXPECT_TRUE(get_discovery_notifications(bob.token).empty());

    unvote_rule_pack(bob.token, id);
    EXPECT_EQ(get_rule_pack(bob.token, id).summary.votes, 0);
    office.accounts.remove(ann.id);
    EXPECT_TRUE(get_rule_packs(bob.token).empty());
    // The packs go with their author's account, but copies belong to whoever imported them.
    EXPECT_THAT(copied(), HasSubstr("Paid"));
  });
}

TEST_F(PacksTest, AnImportAddsNoRuleThatDoesTheSameAsOneOfThePersons) {
  tell([&] {
    const auto device = Database::open(folder / "device.db", std::nullopt);
    give_rule(ann, "a", "Invoices");
    give_rule(ann, "b", "Bills");
    publish_rule_pack(ann.token, listing({"a", "b"}));
    EXPECT_TRUE(get_rule_packs(ann.token).at(0).is_own);
    EXPECT_FALSE(get_rule_packs(bob.token).at(0).is_own);
    const std::string id = get_rule_packs(bob.token).at(0).id;
    // Ann already has these rules, so her own pack has nothing to add.
    EXPECT_EQ(*import_rule_pack(*device, ann.token, id).find("no_op"), true);

    SyncRulePayload own = give_rule(bob, "mine", "Bills");
    // Only the name differs from Ann's rule, and names do not count when two rules are compared.
    own.name = "My bills";
    put_account_rule(office.database, bob.id, own);
    const json::Value imported = import_rule_pack(*device, bob.token, id);
    EXPECT_EQ(imported.count_at("/imported_rules"), 1u);
    EXPECT_EQ(*imported.text_at("/duplicate_rule_ids/0"), "mine");
    // Bob's own rule and the copy of "a".
    EXPECT_EQ(changed_account_rules(office.database, bob.id, std::nullopt).size(), 2u);

    // The next version changes the copy, and leaves the person's own rule alone.
    give_rule(ann, "a", "Paid");
    give_rule(ann, "b", "Unpaid");
    publish_rule_pack(ann.token, listing({"a", "b"}));
    import_rule_pack(*device, bob.token, id);
    EXPECT_EQ(account_rule(office.database, bob.id, "mine")->name, "My bills");
    // Ann's second rule now leads to "Unpaid" and no longer matches Bob's, so this time it is
    // added as a third.
    EXPECT_EQ(changed_account_rules(office.database, bob.id, std::nullopt).size(), 3u);
  });
}

TEST_F(PacksTest, AnImportForWhichThereIsNoRoomAddsNothing) {
  json::Value::Array ids;
  for (int i = 0; i < 400; ++i) {
    ids.emplace_back(std::to_string(i));
    // Each rule has its own destination, so none is left out as doing the same as another.
    give_rule(ann, std::to_string(i), "Bills " + std::to_string(i));
  }
  const auto rules_of_bob = [&] { return changed_account_rules(office.database, bob.id, {}).size(); };
  tell([&] {
    publish_rule_pack(ann.token, listing(ids));
    SyncRulePayload large = give_rule(bob, "large", "Invoices");
    // With 100,000 bytes left, all 400 copies would fit only at 250 bytes each or less.
    large.name = std::string(kMostRuleBytes - 100'000, 'x');  // Leaves room for some of them.
    put_account_rule(office.database, bob.id, large);
    const auto device = Database::open(folder / "device.db", std::nullopt);
    const std::string pack = get_rule_packs(bob.token).at(0).id;
    EXPECT_THAT([&] { import_rule_pack(*device, bob.token, pack); }, ThrowsMessage<Error>(HasSubstr("4 MB")));
    // Only the large rule is there: the copies that would have fitted were not kept either.
    EXPECT_EQ(rules_of_bob(), 1);
    delete_account_rule(office.database, bob.id, "large");
    import_rule_pack(*device, bob.token, pack);
    // The 400 copies and the entry that the deleted rule leaves behind, which still counts as a
    // change.
    EXPECT_EQ(rules_of_bob(), 401);
  });
}

TEST_F(PacksTest, AnAccountSharesAHundredPacksAndCanStillChangeThem) {
  give_rule(ann, "a", "Invoices");
  // Goes straight to the catalogue and carries its steps through at once, so no server has to run.
  const auto publish = [&](int number) {
    return publish_pack(*office.database, ann.id,
                        {"Paperwork " + std::to_string(number),
                         "Invoices go where they belong.",
                         "Finance",
                         {},
                         {"a"}})
        .finish();
  };
  for (int number = 1; number <= 100; ++number) publish(number);
  EXPECT_THROW(publish(101), Refusal);
  // At the limit a known title still passes, since it changes a pack instead of adding one: the
  // count below stays at 100.
  EXPECT_EQ(publish(100).version, 2);
  EXPECT_EQ(packs_of_creator(office.database, bob.id, ann.id).size(), 100u);
}

// Rules lay in the row of their pack before.
TEST_F(PacksTest, OlderPacksKeepTheirRules) {
  give_rule(ann, "a", "Invoices");
  const Connection db(office.database);
  const Pack pack = publish_pack(*office.database, ann.id,
                                 {"Paperwork", "Invoices go where they belong.", "Finance", {}, {"a"}})
                        .finish();
  // Puts the tables back into their older form, with the rules as a column of packs and no count.
  // The inner SELECT needs no condition because there is just one pack.
  db.batch(R"(ALTER TABLE packs DROP COLUMN rule_count; ALTER TABLE packs ADD COLUMN rules TEXT;
              UPDATE packs SET rules = (SELECT rules FROM pack_rules); DELETE FROM pack_rules;)");
  // Running this on tables that exist must move the rules out of the packs and count them again.
  create_catalogue_tables(db);
  const Pack found = find_pack(db, bob.id, std::to_string(pack.id));
  EXPECT_EQ(found.rule_count, 1);
  EXPECT_EQ(rules_of(db, found).at(0).name, "Invoices");
}

TEST_F(PacksTest, RefusalsReachThePersonAsSentences) {
  give_rule(ann, "anns", "Invoices");
  give_rule(bob, "plain", "Invoices");
  SyncRulePayload nested = give_rule(bob, "nested", "Invoices");
  // Makes the former conditions the only child of a new group, which is one level too deep for a
  // pack.
  nested.conditions = json::Value::Object{{"children", json::Value::Array(1, nested.conditions)}};
  put_account_rule(office.database, bob.id, nested);
  SyncRulePayload linked = give_rule(bob, "linked", "Invoices");
  linked.else_rule_id = "plain";
  put_account_rule(office.database, bob.id, linked);

  SyncRulePayload named = give_rule(bob, "named", "Invoices");
  named.name = std::string(201, 'a');
  put_account_rule(office.database, bob.id, named);
  // The destination alone fills 64 KB, so the rule as a whole is over the limit.
  give_rule(bob, "huge", std::string(64 * 1024, 'a'));
  const auto long_listing = [](const char* key, size_t length) {
    return json::to_json_string(json::Value(json::Value::Object{{key, std::string(length, 'a')}}));
  };

  // Each entry changes one part of a good listing and names words from the refusal. Lengths are
  // one over the limit: 121 for 120, 41 for 40. " äöüß " has four letters once trimmed, but eight
  // bytes in UTF-8, so it is refused only if characters are counted.
  const std::pair<std::string, const char*> kListings[] = {
      {R"({"rule_ids": ["plain", "anns"]})", "not in your account"},
      {R"({"rule_ids": ["nested"]})", "nested condition groups"},
      {R"({"rule_ids": ["linked"]})", "fallback rule"},
      {R"({"rule_ids": []})", "at least one saved rule"},
      {R"({"title": " äöüß "})", "at least 5 characters"},
      {R"({"description": "Too short"})", "at least 20 characters"},
      {R"({"vertical": " "})", "Enter a category"},
      {R"({"tags": ["1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11"]})", "no more than 10 tags"},
      {R"({"rule_ids": ["named"]})", "its name has more than 200 characters"},
      {R"({"rule_ids": ["huge"]})", "it is larger than 64 KB"},
      {long_listing("title", 121), "at most 120 characters for the listing title"},
      {long_listing("description", 5'001), "at most 5,000 characters for the description"},
      {long_listing("vertical", 61), "at most 60 characters for the category"},
      {R"({"tags": [")" + std::string(41, 'a') + "\"]}", "at most 40 characters for a tag"},
  };
  tell([&] {
    for (const auto& [change, sentence] : kListings) {
      auto data = *json::parse(change).get<json::Value::Object>();
      // merge leaves keys that are already there, so the change wins and the listing fills in the
      // rest.
      data.merge(listing({"plain"}));
      EXPECT_THAT([&] { publish_rule_pack(bob.token, data); }, ThrowsMessage<Error>(HasSubstr(sentence)));
    }
    EXPECT_TRUE(get_rule_packs(bob.token).empty());
    // The id has characters with a meaning of their own in a URL, and must still arrive as one id
    // that no pack has.
    EXPECT_THAT([&] { vote_rule_pack(bob.token, "7?x=#"); },
                ThrowsMessage<Error>("There is no such rule pack."));
    EXPECT_THAT([&] { get_rule_pack(bob.token, "7"); },
                ThrowsMessage<Error>(HasSubstr("API error 404 Not Found")));
    // Ann has an account, but without a pack she is no creator.
    EXPECT_THAT([&] { get_creator(bob.token, ann.id); }, ThrowsMessage<Error>("There is no such creator."));
    EXPECT_THAT([&] { get_rule_packs("forged"); }, ThrowsMessage<Error>(HasSubstr("API error 401")));
  });
}

}  // namespace
}  // namespace quorva::service
