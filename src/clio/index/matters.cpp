/*
 * Fills and queries the table of matters and the FTS5 index that goes with it. An upsert takes the
 * old entry out of the index, changes the row, then makes a new entry from it; row and entry are
 * tied by rowid. Searches turn words into quoted FTS5 expressions and come back ordered by rank.
 * Ids are Clio's numbers as decimal text, also in the sets of ids to keep.
 */
#include "clio/index/matters.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <utility>

#include "base/clock.h"
#include "base/text.h"
#include "clio/api/failures.h"
#include "db/or_throw.h"

namespace quorva::clio {

const json::Record ClientRef::record{
    "ClientRef",
    json::field("id", &ClientRef::id).defaulted(),
    json::field("name", &ClientRef::name).defaulted(),
};

const json::Record Matter::record{
    "Matter",
    json::field("id", &Matter::id),
    json::field("display_number", &Matter::display_number).defaulted(),
    json::field("description", &Matter::description).defaulted(),
    json::field("status", &Matter::status).defaulted(),
    json::field("client", &Matter::client).defaulted(),
    json::field("updated_at", &Matter::updated_at).defaulted(),
};

const json::Record ClioMatterBrief::record{
    "ClioMatterBrief",
    json::field("id", &ClioMatterBrief::id),
    json::field("display_number", &ClioMatterBrief::display_number),
    json::field("description", &ClioMatterBrief::description),
    json::field("client_name", &ClioMatterBrief::client_name),
    json::field("party_names", &ClioMatterBrief::party_names),
};

namespace {

// Counts the words taken into the query, after repeats and single characters are dropped.
constexpr size_t kMostQueryWords = 64;

// Compared with a lower-cased last word, so each must be in lower case.
constexpr auto kEndsOfCompanies = std::to_array<std::string_view>(
    {"ag",   "co",    "company",  "corp",     "corporation",  "estate",  "foundation",
     "gmbh", "group", "holdings", "inc",      "incorporated", "limited", "llc",
     "llp",  "lp",    "ltd",      "partners", "plc",          "pllc",    "trust"});

constexpr const char* kSelectBriefs =
    "SELECT m.id, m.display_number, m.description, m.client_name, m.party_names FROM clio_matters m";

// FTS5 takes an entry out only by exactly the values that it was made of, which the row still holds.
constexpr const char* kRemoveEntry = R"sql(
INSERT INTO clio_matters_fts (clio_matters_fts, rowid, display_number, description, client_name, party_names)
  SELECT 'delete', rowid, display_number, description, client_name, party_names FROM clio_matters WHERE id = ?
)sql";

// Reads the row as it stands, so it must run after the upsert. The entry gets the row's own rowid,
// on which searches join index and table.
constexpr const char* kAddEntry = R"sql(
INSERT INTO clio_matters_fts (rowid, display_number, description, client_name, party_names)
  SELECT rowid, display_number, description, client_name, party_names FROM clio_matters WHERE id = ?
)sql";

// `party_names` starts empty and is not touched by an update, so a value already there stays.
// Updating in place also keeps the row's rowid, which ties it to its index entry.
constexpr const char* kUpsertMatter = R"sql(
INSERT INTO clio_matters (id, display_number, description, status, client_name, party_names, updated_at, raw_json)
  VALUES (?1, ?2, ?3, ?4, ?5, '', ?6, ?7)
  ON CONFLICT (id) DO UPDATE
  SET display_number = ?2, description = ?3, status = ?4, client_name = ?5, updated_at = ?6, raw_json = ?7
)sql";

ClioMatterBrief read_brief(const Row& row) {
  const auto text = [&](int column) { return row.maybe_text(column).value_or(""); };
  return {row.text(0), text(1), text(2), text(3), text(4)};
}

void upsert_matter(const Connection& db, const Matter& matter) {
  const std::string id = std::to_string(matter.id);
  // Must come before the upsert, which overwrites the old values. For a new matter it selects no
  // row and does nothing.
  db.run(kRemoveEntry, id);
  db.run(kUpsertMatter, id, matter.display_number.value_or(""), matter.description.value_or(""),
         matter.status.value_or(""), matter.client.value_or(ClientRef{}).name.value_or(""),
         matter.updated_at.value_or(""), json::to_json_string(json::to_json_value(matter)));
  db.run(kAddEntry, id);
}

// `query` has to be a valid FTS5 expression, so the callers put each word in quotes. A lower rank
// is a better match in FTS5, hence the ascending order.
std::vector<ClioMatterBrief> search(const Connection& db, const std::string& query, int64_t limit) {
  static const std::string sql = fmt::format(
      "{} JOIN clio_matters_fts f ON m.rowid = f.rowid WHERE clio_matters_fts MATCH ? ORDER BY rank LIMIT ?",
      kSelectBriefs);
  return or_throw(kRecordsFailed, {{"step", "read fts row"}},
                  [&] { return db.all(sql, read_brief, query, limit); });
}

// Within quotes "OR" and "NOT" are words like any other. "OBrien" also finds O'Brien, two words in the index.
std::string in_quotes(std::string_view word, std::string_view end = "") {
  // A word must hold no double quote, which would end the FTS5 string.
  const std::string_view first = first_characters(word, 1);
  if (first == word) return fmt::format("\"{}\"{}", word, end);
  // `first` may be several bytes long, so the rest is cut by its size. With " *" as `end`, "har"
  // becomes ("har" * OR "h ar" *), where the star makes the last word of a phrase a prefix.
  return fmt::format("(\"{}\"{} OR \"{} {}\"{})", word, end, first, word.substr(first.size()), end);
}

// Numbers each client's matters from 0 in the order given, then sorts by that number. Matters of
// the clients A, A, B, A get 0, 1, 0, 2 and come out as A, B, A, A.
std::vector<ClioMatterBrief> each_client_first(std::vector<ClioMatterBrief> matters) {
  std::map<std::string, int> seen;
  std::vector<std::pair<int, ClioMatterBrief>> by_turn;
  for (ClioMatterBrief& matter : matters) {
    const int turn = seen[matter.client_name]++;
    by_turn.emplace_back(turn, std::move(matter));
  }
  // Only a stable sort keeps the better match first among equal turns.
  std::ranges::stable_sort(by_turn, {}, &std::pair<int, ClioMatterBrief>::first);
  // `matters` still has its length, though its elements were moved from, so it can take them back.
  std::ranges::transform(by_turn, matters.begin(), [](auto& entry) { return std::move(entry.second); });
  return matters;
}

std::vector<ClioMatterBrief> first_of_each(std::vector<ClioMatterBrief> matters, size_t most) {
  std::unordered_set<std::string> seen;
  // insert reports false in `second` for an id already seen, so the earliest place of a matter
  // wins.
  std::erase_if(matters, [&](const ClioMatterBrief& matter) { return !seen.insert(matter.id).second; });
  matters.resize(std::min(matters.size(), most));
  return matters;
}

}  // namespace

void upsert_clio_matters(const Connection& db, const std::vector<Matter>& matters) {
  or_throw(kRecordsFailed, {{"step", "upsert matter"}}, [&] {
    db.transaction([&] {
      for (const Matter& matter : matters) upsert_matter(db, matter);
    });
  });
}

void remove_other_matters(const Connection& db, const std::unordered_set<std::string>& kept_ids) {
  or_throw(kRecordsFailed, {{"step", "remove matter"}}, [&] {
    db.transaction([&] {
      for (const auto& id :
           db.all("SELECT id FROM clio_matters", [](const Row& row) { return row.text(0); })) {
        if (kept_ids.contains(id)) continue;
        // The index entry goes first: once the row is deleted, nothing can supply its values.
        db.run(kRemoveEntry, id);
        db.run("DELETE FROM clio_matters WHERE id = ?", id);
      }
    });
  });
}

void clear_clio_index(const Connection& db) {
  or_throw(kRecordsFailed, {{"step", "clear clio index"}}, [&] {
    db.transaction([&] {
      // 'delete-all' empties the index without being given the values of the rows. With the meta
      // table empty too, last_full_refresh answers nothing until the next full run.
      db.batch(
          "INSERT INTO clio_matters_fts (clio_matters_fts) VALUES ('delete-all');"
          "DELETE FROM clio_matters; DELETE FROM clio_index_meta;");
    });
  });
}

std::vector<ClioMatterBrief> search_clio_matters(const Connection& db, std::string_view typed,
                                                 int64_t limit) {
  const std::vector<std::string_view> all = words(typed);
  if (all.empty()) return {};
  std::vector<std::string> wanted;
  for (const std::string_view word : all) {
    // Addresses are compared, not text, so in "smith smith" only the second is unfinished. "j
    // smith har" becomes "j" * AND ("smith" OR "s mith") AND ("har" * OR "h ar" *).
    const bool is_whole = first_characters(word, 1) != word && word.data() != all.back().data();
    wanted.push_back(in_quotes(word, is_whole ? "" : " *"));
  }
  return search(db, fmt::to_string(fmt::join(wanted, " AND ")), limit);
}

// Runs one search for each short name and then one for the text alone, and joins the answers in
// that order. Each search may bring up to `limit` matters, so repeats are removed and the list is
// cut only at the end.
std::vector<ClioMatterBrief> clio_matters_fts_query(const Connection& db, std::string_view text,
                                                    const std::vector<ShortName>& short_names,
                                                    int64_t limit) {
  std::vector<std::string> chosen;
  std::unordered_set<std::string> seen;
  for (const std::string_view word : words(text)) {
    const bool is_one_character = first_characters(word, 1) == word;
    // Repeats are found regardless of case, but the word goes in as first written.
    if (!is_one_character && seen.insert(to_lower(word)).second) chosen.push_back(in_quotes(word));
    if (chosen.size() == kMostQueryWords) break;
  }
  // This ends it even when there are short names: their query would hold empty parentheses, which
  // FTS5 refuses.
  if (chosen.empty()) return {};
  const std::string any = fmt::to_string(fmt::join(chosen, " OR "));
  std::vector<ClioMatterBrief> fitting;
  for (const auto& [letter, name] : short_names) {
    // For "s" and "hartley" the first part is {client_name party_names} : (("hartley" OR "h
    // artley") AND "s" *), which finds Simon Hartley. The column filter covers only that part; of
    // the words in `any` at least one must match, in whichever column.
    std::ranges::move(search(db,
                             fmt::format(R"({{client_name party_names}} : ({} AND "{}" *) AND ({}))",
                                         in_quotes(name), letter, any),
                             limit),
                      std::back_inserter(fitting));
  }
  // Done before the general matches are added, so that these stay behind, in order of rank.
  fitting = each_client_first(std::move(fitting));
  std::ranges::move(search(db, any, limit), std::back_inserter(fitting));
  // A negative limit becomes a huge size here and so cuts nothing.
  return first_of_each(std::move(fitting), static_cast<size_t>(limit));
}

// Takes the last word before the first comma, or of the whole text without one; "Hartley Ltd"
// gives nothing. The answer is a view into `client`, which has to outlive it.
std::string_view family_name(std::string_view client) {
  const std::vector<std::string_view> names = words(client.substr(0, client.find(',')));
  // The test for no words comes first, as back() needs at least one.
  const bool is_company = names.empty() || std::ranges::count(kEndsOfCompanies, to_lower(names.back())) > 0;
  return is_company ? std::string_view() : names.back();
}

// The index finds the name anywhere in a client's name; the filter then keeps those whose family
// name it is. Of "Simon Hartley", "Hartley Jones" and "Hartley Ltd" only the first stays for
// "hartley".
std::vector<std::string> clients_called(const Connection& db, std::string_view name) {
  std::vector<std::string> clients = or_throw(kRecordsFailed, {{"step", "read clients"}}, [&] {
    return db.all(
        "SELECT DISTINCT client_name FROM clio_matters WHERE rowid IN"
        " (SELECT rowid FROM clio_matters_fts WHERE clio_matters_fts MATCH ?)",
        [](const Row& row) { return row.text(0); }, fmt::format(R"(client_name : "{}")", name));
  });
  std::erase_if(clients,
                [&](const std::string& client) { return to_lower(family_name(client)) != to_lower(name); });
  return clients;
}

std::vector<ClioMatterBrief> recent_clio_matters(const Connection& db, int64_t limit) {
  return or_throw(kRecordsFailed, {{"step", "query recent matters"}}, [&] {
    // Times are compared as text. A matter that came without one was stored with an empty text and
    // sorts behind those that have one.
    return db.all(fmt::format("{} ORDER BY updated_at DESC LIMIT ?", kSelectBriefs), read_brief, limit);
  });
}

std::optional<ClioMatterBrief> get_clio_matter(const Connection& db, std::string_view id) {
  try {
    return db.first(fmt::format("{} WHERE id = ?", kSelectBriefs), read_brief, id);
  } catch (const DatabaseError&) {
    return std::nullopt;  // Pages then show the matter by its id.
  }
}

int64_t count_clio_matters(const Connection& db) {
  return or_throw(kRecordsFailed, {{"step", "count matters"}}, [&] {
    // COUNT(*) gives one row even for an empty table, so there is a value to dereference.
    return *db.first("SELECT COUNT(*) FROM clio_matters", [](const Row& row) { return row.integer(0); });
  });
}

std::optional<std::string> last_full_refresh(const Connection& db) {
  return or_throw(kRecordsFailed, {{"step", "read clio meta"}}, [&] {
    // A null value is filtered out in the query and so counts as no refresh, like a missing key.
    return db.first(
        "SELECT value FROM clio_index_meta WHERE key = 'last_full_refresh_at' AND value IS NOT NULL",
        [](const Row& row) { return row.text(0); });
  });
}

void note_full_refresh(const Connection& db) {
  db.try_run("INSERT OR REPLACE INTO clio_index_meta (key, value) VALUES ('last_full_refresh_at', ?)",
             time_text(wall_now()));
}

}  // namespace quorva::clio
