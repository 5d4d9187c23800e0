#include "service/packs/catalogue.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "base/bytes.h"
#include "base/text.h"
#include "net/pack_refusals.h"
#include "net/refusals.h"
#include "service/http/refusal.h"

namespace quorva::service {

const json::Record Listing::record{
    "Listing",
    json::field("title", &Listing::title).defaulted(),
    json::field("description", &Listing::description).defaulted(),
    json::field("vertical", &Listing::vertical).defaulted(),
    json::field("tags", &Listing::tags).defaulted(),
    json::field("rule_ids", &Listing::rule_ids).defaulted(),
};

namespace {

// The rules lie apart: SQLite reads through a long text to reach the columns behind it.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS packs (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    vertical TEXT NOT NULL,
    tags TEXT NOT NULL,
    version INTEGER NOT NULL DEFAULT 1,
    rule_count INTEGER NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    UNIQUE (account, title)
  );
  CREATE TABLE IF NOT EXISTS pack_rules (
    pack INTEGER PRIMARY KEY REFERENCES packs (id) ON DELETE CASCADE,
    rules TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS pack_votes (
    pack INTEGER NOT NULL REFERENCES packs (id) ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    PRIMARY KEY (pack, account)
  );
  CREATE TABLE IF NOT EXISTS pack_imports (
    pack INTEGER NOT NULL REFERENCES packs (id) ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    version INTEGER NOT NULL,
    copies TEXT NOT NULL,  -- JSON: the id of each copy by that of its rule in the pack.
    PRIMARY KEY (pack, account)
  );
)";

constexpr const char* kMoveRulesApart = R"(
  INSERT OR REPLACE INTO pack_rules (pack, rules) SELECT id, rules FROM packs;
  ALTER TABLE packs ADD COLUMN rule_count INTEGER NOT NULL DEFAULT 0;
  UPDATE packs SET rule_count = json_array_length(rules);
  ALTER TABLE packs DROP COLUMN rules;
)";

// In characters, as people count them.
constexpr size_t kShortestTitle = 5;
constexpr size_t kLongestTitle = 120;
constexpr size_t kShortestDescription = 20;
constexpr size_t kLongestDescription = 5'000;
constexpr size_t kLongestCategory = 60;
constexpr size_t kLongestTag = 40;
constexpr size_t kMostTags = 10;
constexpr int64_t kMostPacks = 100;  // Of one account.

using Texts = std::vector<std::string>;
using Copies = std::map<std::string, std::string>;

Pack pack_of(const Row& row) {
  return {row.integer(0),
          row.text(1),
          row.text(2),
          row.text(3),
          json::from_json<Texts>(row.text(4)),
          row.integer(5),
          row.integer(6),
          row.text(7),
          row.text(8),
          row.text(9),
          row.text(10),
          row.integer(11),
          row.flag(12),
          row.maybe_integer(13),
          row.flag(14)};
}

// In `rest`, ?1 is the caller.
template <class... Values>
std::vector<Pack> select_packs(const Connection& db, const char* rest, const Values&... values) {
  const std::string select = R"(
    SELECT p.id, title, description, vertical, tags, p.version, rule_count, p.created_at, p.updated_at, p.account, first_name,
           (SELECT count(*) FROM pack_votes WHERE pack = p.id) AS votes,
           EXISTS (SELECT 1 FROM pack_votes WHERE pack = p.id AND account = ?1), mine.version,
           EXISTS (SELECT 1 FROM json_each(mine.copies) copy JOIN account_rules own ON own.id = copy.value
                   WHERE own.account = ?1 AND own.rule IS NULL)
    FROM packs p JOIN accounts ON accounts.id = p.account
    LEFT JOIN pack_imports mine ON mine.pack = p.id AND mine.account = ?1 )";
  return db.all(select + rest, pack_of, values...);
}

Texts distinct(const Texts& given) {
  Texts texts;
  std::set<std::string_view> seen = {""};
  for (const std::string& text : given) {
    if (seen.insert(trim(text)).second) texts.emplace_back(trim(text));
  }
  return texts;
}

Listing checked(const Listing& given) {
  const Listing listing{std::string(trim(given.title)), std::string(trim(given.description)),
                        std::string(trim(given.vertical)), distinct(given.tags), distinct(given.rule_ids)};
  const auto has_characters = [](const std::string& text, size_t count) {
    return first_characters(text, count - 1) != text;
  };
  const auto require = [](bool holds, const Phrase& otherwise, Sentence::Facts facts = {}) {
    if (!holds) throw Refusal::as_error(400, otherwise, std::move(facts));
  };
  const auto require_at_least = [&](const std::string& text, size_t count, const Phrase& otherwise) {
    require(has_characters(text, count), otherwise, {{"least", count}});
  };
  const auto require_at_most = [&](const std::string& text, size_t count, const Phrase& otherwise) {
    require(!has_characters(text, count + 1), otherwise, {{"most", count}});
  };
  require_at_least(listing.title, kShortestTitle, refusals::kPackTitleShort);
  require_at_least(listing.description, kShortestDescription, refusals::kPackDescriptionShort);
  require(!listing.vertical.empty(), refusals::kPackNeedsCategory);
  require(!listing.rule_ids.empty(), refusals::kPackNeedsRule);
  require(listing.tags.size() <= kMostTags, refusals::kPackTags, {{"most", kMostTags}});
  require_at_most(listing.title, kLongestTitle, refusals::kPackTitleLong);
  require_at_most(listing.description, kLongestDescription, refusals::kPackDescriptionLong);
  require_at_most(listing.vertical, kLongestCategory, refusals::kPackCategoryLong);
  for (const std::string& tag : listing.tags) require_at_most(tag, kLongestTag, refusals::kPackTagLong);
  return listing;
}

int64_t count_of_packs(const Connection& db, const std::string& account) {
  return db
      .first(
          "SELECT count(*) FROM packs WHERE account = ?", [](const Row& row) { return row.integer(0); },
          account)
      .value();
}

Copies copies_of(const Connection& db, const std::string& account, const Pack& pack) {
  const auto read = [](const Row& row) { return json::from_json<Copies>(row.text(0)); };
  return db.first("SELECT copies FROM pack_imports WHERE pack = ? AND account = ?", read, pack.id, account)
      .value_or(Copies());
}

void store_import(const Connection& db, const std::string& account, const Pack& pack, int64_t version,
                  const Copies& copies) {
  db.run("INSERT OR REPLACE INTO pack_imports (pack, account, version, copies) VALUES (?, ?, ?, ?)", pack.id,
         account, version, json::to_json_string(copies));
}

// The ids of the account's rules, by what they do.
Steps<std::multimap<std::string, std::string>> own_rules(Database& database, const std::string& account) {
  std::multimap<std::string, std::string> rules;
  const std::vector<std::string> ids = changed_account_rules(database, account, std::nullopt);
  const auto add = [&](const Connection& db, const std::string& id) {
    const auto rule = account_rule(db, account, id);
    if (!rule) return;
    try {
      rules.emplace(logic_text(share_rule(*rule)), id);
    } catch (const Refusal&) {
      // What a pack can't hold equals no rule in one.
    }
  };
  for (auto next = ids.begin(); take_some(database, next, ids.end(), add);) co_await others_go_first;
  co_return rules;
}

}  // namespace

void create_catalogue_tables(const Connection& db) {
  db.batch(kTables);
  if (db.exists("SELECT 1 FROM pragma_table_info('packs') WHERE name = 'rules'")) {
    db.transaction([&] { db.batch(kMoveRulesApart); });
  }
}

std::vector<Pack> best_packs(const Connection& db, const std::string& account) {
  return select_packs(db, "ORDER BY votes DESC, p.id DESC LIMIT 100", account);
}

std::vector<Pack> imported_packs(const Connection& db, const std::string& account) {
  return select_packs(db, "WHERE mine.version IS NOT NULL ORDER BY p.updated_at DESC", account);
}

std::vector<Pack> packs_of_creator(const Connection& db, const std::string& account,
                                   const std::string& creator) {
  std::vector<Pack> packs = select_packs(db, "WHERE p.account = ?2", account, creator);
  if (packs.empty()) throw Refusal::as_error(404, refusals::kNoCreator);
  return packs;
}

Pack find_pack(const Connection& db, const std::string& account, const std::string& id) {
  std::vector<Pack> packs = select_packs(db, "WHERE p.id = ?2", account, id);
  if (packs.empty()) throw Refusal::as_error(404, refusals::kNoPack);
  return std::move(packs.front());
}

std::vector<SharedRule> rules_of(const Connection& db, const Pack& pack) {
  return json::from_json<std::vector<SharedRule>>(db.first(
                                                        "SELECT rules FROM pack_rules WHERE pack = ?",
                                                        [](const Row& row) { return row.text(0); }, pack.id)
                                                      .value());
}

void set_vote(const Connection& db, const std::string& account, const Pack& pack, bool is_for_it) {
  db.run(is_for_it ? "INSERT OR IGNORE INTO pack_votes (pack, account) VALUES (?, ?)"
                   : "DELETE FROM pack_votes WHERE pack = ? AND account = ?",
         pack.id, account);
}

Steps<Pack> publish_pack(Database& database, const std::string& account, Listing listing) {
  listing = checked(listing);
  std::vector<SharedRule> rules;
  const auto add = [&](const Connection& db, const std::string& id) {
    const auto own = account_rule(db, account, id);
    if (!own) throw Refusal::as_error(404, refusals::kRuleNotInAccount);
    rules.push_back(share_rule(*own));
  };
  for (auto next = listing.rule_ids.begin(); take_some(database, next, listing.rule_ids.end(), add);)
    co_await others_go_first;

  const Connection db(database);
  co_return db.transaction([&] {
    db.run(R"(
      INSERT INTO packs (account, title, description, vertical, tags, rule_count, created_at, updated_at)
      VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7)
      ON CONFLICT (account, title) DO UPDATE
      SET description = ?3, vertical = ?4, tags = ?5, rule_count = ?6, updated_at = ?7, version = version + 1)",
           account, listing.title, listing.description, listing.vertical, json::to_json_string(listing.tags),
           rules.size(), stored_now());
    if (count_of_packs(db, account) > kMostPacks) {
      throw Refusal::as_error(400, refusals::kTooManyPacks, {{"most", kMostPacks}});
    }
    Pack pack = select_packs(db, "WHERE p.account = ?1 AND title = ?2", account, listing.title).front();
    db.run("INSERT OR REPLACE INTO pack_rules (pack, rules) VALUES (?, ?)", pack.id,
           json::to_json_string(rules));
    return pack;
  });
}

Steps<Imported> import_pack(Database& database, const std::string& account, const Pack& pack) {
  Imported imported;
  const std::multimap<std::string, std::string> own = co_await own_rules(database, account);
  const std::vector<SharedRule> rules = rules_of(database, pack);
  Copies before = copies_of(database, account, pack);
  Copies copies = before;
  std::vector<SyncRulePayload> new_copies;  // Nothing is written before all of them are known to have room.
  int64_t size = account_rules_size(database, account);
  const auto choose = [&](const Connection& db, const SharedRule& rule) {
    const auto known = before.extract(rule.id);
    const auto [first, last] = own.equal_range(logic_text(rule));
    const auto twin = std::find_if(
        first, last, [&](const auto& other) { return !known || other.second != known.mapped(); });
    if (twin != last && (!known || !account_rule(db, account, known.mapped()))) {
      imported.unchanged.push_back(twin->second);
      copies.erase(rule.id);
      return;
    }
    const std::string& id = copies[rule.id] = known ? known.mapped() : random_uuid();
    const bool is_there = account_rule(db, account, id).has_value();
    (!is_there ? imported.added : pack.has_update() ? imported.refreshed : imported.unchanged).push_back(id);
    if (is_there && !pack.has_update()) return;
    new_copies.push_back(copy_of(rule, id));
    size += std::ssize(json::to_json_string(new_copies.back())) - account_rule_size(db, account, id);
  };
  for (auto next = rules.begin(); take_some(database, next, rules.end(), choose);) co_await others_go_first;
  if (size > kMostRuleBytes) throw Refusal::as_error(413, refusals::kNoRoomForPack);

  store_import(database, account, pack, 0, copies);  // An older version, until all of it is there.
  const auto take = [&](const Connection& db, SyncRulePayload& copy) {
    edit_account_rule(db, account, std::move(copy));
  };
  for (auto next = new_copies.begin(); take_some(database, next, new_copies.end(), take);)
    co_await others_go_first;

  const Connection db(database);
  db.transaction([&] {
    for (const auto& [no_longer_in_pack, id] : before) {
      delete_account_rule(db, account, id);
      copies.erase(no_longer_in_pack);
    }
    store_import(db, account, pack, pack.version, copies);
  });
  co_return imported;
}

}  // namespace quorva::service
