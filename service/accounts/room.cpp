#include "service/accounts/room.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace quorva::service {
namespace {

constexpr int kBytesOfRow = 50;  // Beside its texts: numbers, and what indexes need.

// Ways in. They end by themselves or are few, and nobody could delete anything without them.
constexpr std::array<std::string_view, 6> kUncounted{"sign_ins",          "console_visits",
                                                     "console_passwords", "assistant_grants",
                                                     "assistant_tokens",  "integration_grants"};

struct Table {
  std::string name;
  std::vector<std::string> columns;
  // Through which it belongs to another table, if it names no account and no team itself.
  std::string link, parent;

  bool has(std::string_view column) const { return std::ranges::count(columns, column) > 0; }

  // Of a row, which `row` names with a dot, or as an empty text in a query.
  std::string size(std::string_view row) const {
    std::vector<std::string> sizes{std::to_string(kBytesOfRow)};
    for (const std::string& column : columns) {
      sizes.push_back(fmt::format(R"(coalesce(octet_length({}"{}"), 0))", row, column));
    }
    return fmt::format("({})", fmt::join(sizes, " + "));
  }
  std::string keeper(std::string_view row) const {
    if (has("account")) return fmt::format("{}account", row);
    if (has("team")) return fmt::format("{}team", row);
    return fmt::format(R"((SELECT account FROM "{}" WHERE id = {}"{}"))", parent, row, link);
  }
};

std::vector<Table> counted_tables(const Connection& db) {
  const auto text = [](const Row& row) { return row.text(0); };
  std::vector<Table> tables;
  for (const std::string& name :
       db.all("SELECT name FROM main.sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite%'", text)) {
    if (std::ranges::count(kUncounted, name) > 0) continue;
    tables.push_back({name, db.all("SELECT name FROM pragma_table_info(?)", text, name), "", ""});
  }
  std::vector<Table> counted;
  for (Table& table : tables) {
    if (!table.has("account") && !table.has("team")) {
      db.each(R"(SELECT "from", "table" FROM pragma_foreign_key_list(?))",
              [&](const Row& row) {
                const auto parent = std::ranges::find(tables, row.text(1), &Table::name);
                if (parent != tables.end() && parent->has("account")) {
                  table.link = row.text(0);
                  table.parent = row.text(1);
                }
              },
              table.name);
      if (table.parent.empty()) continue;
    }
    counted.push_back(std::move(table));
  }
  return counted;
}

}  // namespace

// All of it is temporary (TEMP): counted anew at each start, and without a trace in the file.
void limit_room(const Connection& db, int64_t most) {
  // What another row replaces (OR REPLACE) counts as deleted only with this.
  db.batch(R"(
    PRAGMA recursive_triggers = ON;
    CREATE TEMP TABLE room (keeper TEXT PRIMARY KEY, bytes INTEGER NOT NULL) WITHOUT ROWID;)");
  // An outer OR REPLACE or OR IGNORE also holds for the statements of a trigger, so these meet no conflict.
  constexpr const char* kCount = R"(
    INSERT INTO room SELECT {keeper}, sum({size}) FROM main."{table}" WHERE {keeper} IS NOT NULL GROUP BY 1
      ON CONFLICT (keeper) DO UPDATE SET bytes = bytes + excluded.bytes;
    CREATE TEMP TRIGGER "room_grows_with_{table}" AFTER INSERT ON main."{table}" BEGIN
      INSERT INTO room SELECT {new_keeper}, 0
        WHERE {new_keeper} IS NOT NULL AND NOT EXISTS (SELECT 1 FROM room WHERE keeper = {new_keeper});
      UPDATE room SET bytes = bytes + {new_size} WHERE keeper = {new_keeper};
    END;
    CREATE TEMP TRIGGER "room_changes_with_{table}" AFTER UPDATE ON main."{table}" BEGIN
      UPDATE room SET bytes = bytes + {new_size} - {old_size} WHERE keeper = {new_keeper};
    END;
    CREATE TEMP TRIGGER "room_shrinks_with_{table}" AFTER DELETE ON main."{table}" BEGIN
      UPDATE room SET bytes = bytes - {old_size} WHERE keeper = {old_keeper};
    END;)";
  // When a row goes with its parent (ON DELETE CASCADE), that has gone already, and tells no account any
  // more.
  constexpr const char* kCountWithParent = R"(
    CREATE TEMP TRIGGER "room_shrinks_with_parent_of_{table}" BEFORE DELETE ON main."{parent}" BEGIN
      UPDATE room SET bytes = bytes - (SELECT coalesce(sum({size}), 0) FROM "{table}" WHERE "{link}" = old.id)
        WHERE keeper = old.account;
    END;)";
  for (const Table& table : counted_tables(db)) {
    const auto fill = [&](const char* sql) {
      return fmt::format(fmt::runtime(sql), fmt::arg("table", table.name), fmt::arg("parent", table.parent),
                         fmt::arg("link", table.link), fmt::arg("keeper", table.keeper("")),
                         fmt::arg("size", table.size("")), fmt::arg("new_keeper", table.keeper("new.")),
                         fmt::arg("new_size", table.size("new.")),
                         fmt::arg("old_keeper", table.keeper("old.")),
                         fmt::arg("old_size", table.size("old.")));
    };
    db.batch(fill(kCount));
    if (!table.parent.empty()) db.batch(fill(kCountWithParent));
  }
  // A team's room is that of its owner.
  db.batch(fmt::format(R"(
    CREATE TEMP TRIGGER room_is_limited AFTER UPDATE ON room WHEN new.bytes > old.bytes BEGIN
      SELECT raise(ABORT, 'There is no more room') FROM (
        SELECT coalesce((SELECT account FROM team_members WHERE team = new.keeper AND role = 'owner'),
                        new.keeper) AS owner)
      WHERE {} < (SELECT total(bytes) FROM room WHERE keeper = owner OR keeper IN (
                    SELECT team FROM team_members WHERE account = owner AND role = 'owner'));
    END;)",
                       most));
}

Steps<int64_t> clear_room(Database& database, const std::string& account) {
  const std::vector<std::string> teams = Connection(database).all(
      "SELECT team FROM team_members own WHERE account = ? AND NOT EXISTS ("
      " SELECT 1 FROM team_members other WHERE other.team = own.team AND other.account <> own.account)",
      [](const Row& row) { return row.text(0); }, account);
  const std::vector<Table> tables = counted_tables(database);
  int64_t deleted = 0;
  for (const Table& table : tables) {
    const bool has_rowid = !Connection(database).exists(
        "SELECT 1 FROM pragma_table_list WHERE schema = 'main' AND name = ? AND wr", table.name);
    if (!table.parent.empty() || table.name == "team_members" || !has_rowid)
      continue;  // They go with others.
    const bool is_of_teams = !table.has("account");
    const std::string some =
        fmt::format(R"(DELETE FROM "{0}" WHERE rowid IN (SELECT rowid FROM "{0}" WHERE {1} = ? LIMIT 5))",
                    table.name, is_of_teams ? "team" : "account");
    for (const std::string& keeper : is_of_teams ? teams : std::vector{account}) {
      const auto delete_some = [&](const Connection& db) {
        const Step step;
        return db.transaction([&] {
          int64_t now = 0;
          do {
            deleted += now = db.run(some, keeper);
          } while (now > 0 && !step.is_over());
          return now > 0;
        });
      };
      while (delete_some(database)) co_await others_go_first;
    }
  }
  co_return deleted;
}

}  // namespace quorva::service
