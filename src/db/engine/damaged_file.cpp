/*
 * Saves what can still be read from a damaged database into another one. While the database is
 * healthy, keep_copy_of_schema() stores a second copy of its schema and notes the copy's root page
 * in user_version. A DamagedFile first maps all pages by their raw bytes, then collects the schema
 * from its own pages and, if some are damaged, from that copy. copy_rows() reads each table
 * through its root, then page by page, then from pages that nothing leads to, and uses a sound
 * index to tell which rows didn't make it.
 */
#include "db/engine/damaged_file.h"

#include <fmt/format.h>
#include <sqlite3.h>

#include <algorithm>
#include <memory>

#include "base/log.h"
#include "base/text.h"
#include "db/engine/damage.h"
#include "db/engine/handle.h"

namespace quorva {
namespace {

constexpr const char* kSchemaColumns = "type, name, tbl_name, rootpage, sql";
constexpr const char* kSchemaLayout = "(type, name, tbl_name, rootpage, sql)";
constexpr uint32_t kFirstFreePage = 32;  // Places in the file's head.
constexpr uint32_t kFreePages = 36;

// The most significant byte comes first: 01 02 gives 258. Without the cast a byte from 0x80 up
// could turn negative and spoil the higher bits. Nothing checks the length, so the caller must
// know that `size` bytes are there.
uint32_t number_at(std::string_view bytes, size_t place, int size) {
  uint32_t number = 0;
  for (int i = 0; i < size; ++i) number = number << 8 | static_cast<uint8_t>(bytes[place + i]);
  return number;
}

// A number in 7 bits of each byte, as far as 32 bits of it matter. Moves `place` behind it.
uint32_t short_number_at(std::string_view bytes, size_t& place) {
  // A byte from 0x80 up says that another follows: 81 00 gives 1 << 7 | 0 = 128. The loop also
  // ends with the text, since a damaged row may promise more bytes than there are.
  uint32_t number = 0;
  for (int i = 0; i < 9 && place < bytes.size(); ++i) {
    const auto byte = static_cast<uint8_t>(bytes[place++]);
    number = number << 7 | (byte & 0x7F);
    if (byte < 0x80) break;
  }
  return number;
}

size_t columns_of_row(std::string_view bytes, size_t place, bool has_rowid) {
  short_number_at(bytes, place);  // The row's size.
  if (has_rowid) short_number_at(bytes, place);
  // The head of a row begins with its own size, which counts itself, followed by one type number
  // for each column. With 03 01 01 the end lies 3 bytes behind `begin`, and the two numbers left
  // make 2 columns.
  const size_t begin = place;
  const size_t end = begin + short_number_at(bytes, place);
  size_t columns = 0;
  for (; place < std::min(end, bytes.size()); ++columns) short_number_at(bytes, place);
  return columns;
}

// Doubles quotes within the name: a"b becomes "a""b".
std::string in_quotes(std::string_view name) {
  std::string quoted = "\"";
  for (char c : name) quoted.append(c == '"' ? 2 : 1, c);
  return quoted + "\"";
}

struct Finalize {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Prepared = std::unique_ptr<sqlite3_stmt, Finalize>;

Prepared prepare(sqlite3* engine, const std::string& sql) {
  sqlite3_stmt* made = nullptr;
  const int code = sqlite3_prepare_v2(engine, sql.c_str(), -1, &made, nullptr);
  if (code != SQLITE_OK) throw_engine_error(engine, code);
  return Prepared(made);
}

// False behind the last row.
bool next(const Prepared& statement) {
  const int code = sqlite3_step(statement.get());
  if (code != SQLITE_ROW && code != SQLITE_DONE) throw_engine_error(sqlite3_db_handle(statement.get()), code);
  return code == SQLITE_ROW;
}

// Read as a blob, so that whole pages and texts with zero bytes keep their length. NULL and an
// empty value both give "".
std::string text_of(sqlite3_stmt* row, int column) {
  const auto* bytes = static_cast<const char*>(sqlite3_column_blob(row, column));
  return bytes ? std::string(bytes, sqlite3_column_bytes(row, column)) : "";
}

// Gives 0 for NULL and when there is no row, which callers take as "none".
int64_t number_from(sqlite3* engine, const std::string& sql) {
  const Prepared statement = prepare(engine, sql);
  return next(statement) ? sqlite3_column_int64(statement.get(), 0) : 0;
}

SchemaEntry entry_of(sqlite3_stmt* row) {
  return {text_of(row, 0), text_of(row, 1), text_of(row, 2),
          static_cast<uint32_t>(sqlite3_column_int64(row, 3)), text_of(row, 4)};
}

}  // namespace

void keep_copy_of_schema(const Connection& db) {
  try {
    db.transaction([&] {
      // The table has to exist before the comparison, because its own entry is part of the schema
      // that it copies.
      if (!db.exists("SELECT 1 FROM sqlite_schema WHERE name = 'schema_copy'"))
        db.batch("CREATE TABLE schema_copy (type, name, tbl_name, rootpage, sql)");
      // One direction finds entries that are new or changed, the other those that were dropped.
      // Root pages are compared along with the rest, so a moved table calls for a new copy, too.
      // When both find nothing, the transaction ends without a write to the copy.
      if (!db.exists("SELECT * FROM sqlite_schema EXCEPT SELECT * FROM schema_copy") &&
          !db.exists("SELECT * FROM schema_copy EXCEPT SELECT * FROM sqlite_schema"))
        return;
      db.run("DELETE FROM schema_copy");
      db.run("INSERT INTO schema_copy SELECT * FROM sqlite_schema");
      // The head of the file tells where it is.
      const auto root = db.first("SELECT rootpage FROM sqlite_schema WHERE name = 'schema_copy'",
                                 [](const Row& row) { return row.integer(0); });
      db.batch(fmt::format("PRAGMA user_version = {}", root.value()));
    });
  } catch (const DatabaseError& error) {
    log_warn("The database has no new copy of its schema: {}", error.what());  // The disk may be full.
  }
}

// How one table is read from the damaged file and written to the other. `entry` points into the
// schema_ of the DamagedFile, which must not change while a Table lives.
struct DamagedFile::Table {
  Table(const SchemaEntry& entry, sqlite3* into);

  const SchemaEntry* entry;
  size_t column_count = 0;  // 0 when the other file has no such table.
  bool has_rowid = true;
  std::string layout;      // How its rows are stored, for an imposter.
  std::string wanted;      // The columns that are copied.
  std::string last_first;  // The order.
  Prepared insert;
};

// The columns come from the table of the same name in the other file, not from the damaged one.
DamagedFile::Table::Table(const SchemaEntry& entry, sqlite3* into) : entry(&entry) {
  const std::string name = sql_literal(entry.name);
  has_rowid =
      number_from(into, "SELECT wr FROM pragma_table_list WHERE schema = 'main' AND name = " + name) == 0;
  std::vector<std::string> columns;
  std::vector<std::string> copied;
  std::vector<std::string> key;
  // An INTEGER PRIMARY KEY is stored as NULL in the row itself, as its value is the row's number.
  // Copying that number also lets find_lost_rows() look rows up by it.
  if (has_rowid) copied.emplace_back("rowid");
  const Prepared info =
      prepare(into, "SELECT name, type, dflt_value, pk FROM pragma_table_info(" + name + ")");
  while (next(info)) {
    const std::string column = in_quotes(text_of(info.get(), 0));
    const std::string type = text_of(info.get(), 1);
    const std::string otherwise = text_of(info.get(), 2);  // In rows that are older than the column.
    const auto place_in_key = static_cast<size_t>(sqlite3_column_int64(info.get(), 3));
    // A row written before a column was added ends early, and SQLite fills the gap from the
    // DEFAULT. So the imposter has to declare it.
    columns.push_back(column + " " + type + (otherwise.empty() ? "" : " DEFAULT (" + otherwise + ")"));
    // The place in the key counts from 1 and needn't follow the order of the columns. For columns
    // a, b with PRIMARY KEY (b, a), a comes first with place 2 and makes room for two, then b
    // fills the place before it.
    key.resize(std::max(key.size(), place_in_key));
    if (place_in_key > 0) key[place_in_key - 1] = column;
    const bool is_rowid = has_rowid && place_in_key == 1 && to_lower(type) == "integer";
    if (!is_rowid) copied.push_back(column);
  }
  column_count = columns.size();
  if (column_count == 0) return;
  layout = fmt::format("({})", fmt::join(columns, ", "));
  last_first = "rowid DESC";
  if (!has_rowid) {
    // Such a table is stored in the order of its key with the key's columns in front, so the
    // imposter needs the same key to find each value.
    layout =
        fmt::format("({}, PRIMARY KEY ({})) WITHOUT ROWID", fmt::join(columns, ", "), fmt::join(key, ", "));
    // The separator carries DESC for all but the last column: "b" DESC, "a" DESC.
    last_first = fmt::format("{} DESC", fmt::join(key, " DESC, "));
  }
  wanted = fmt::format("{}", fmt::join(copied, ", "));
  const std::vector<std::string> places(copied.size(), "?");
  // The same row can arrive several times, from both directions of each_row() and from single
  // pages read after the whole tree. The first one stays.
  insert = prepare(into, fmt::format("INSERT OR IGNORE INTO {} ({}) VALUES ({})", in_quotes(entry.name),
                                     wanted, fmt::join(places, ", ")));
}

DamagedFile::DamagedFile(const std::filesystem::path& file, const DatabaseKey& key)
    : opened_(open_engine(file, SQLITE_OPEN_READWRITE, key)), engine_(opened_.get()) {
  sqlite3_busy_timeout(engine_, 5000);
  // Closing would otherwise write the log into the damaged file. This way both stay as they were
  // found.
  sqlite3_db_config(engine_, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
  run_batch(engine_,
            "PRAGMA locking_mode = EXCLUSIVE;"  // The log is read without a file beside it (-shm).
            "PRAGMA writable_schema = ON;"      // Goes on with what can be read of a damaged schema.
            "BEGIN; PRAGMA user_version;");     // Reads the first page, and fails when that isn't one.
  // SQLCipher refuses all that follows a bad page, unless the first one counts as plain from now on. It was
  // read above, and is kept.
  if (key) run_batch(engine_, "PRAGMA cipher_plaintext_header_size = 4016");
  sqlite3_exec(engine_, "SELECT 1 FROM sqlite_schema", nullptr, nullptr, nullptr);  // Fails only once.
  // Has to come before read_schema(), which follows the tree in pages_ and marks has_owner_, sized
  // here.
  read_pages();
  read_schema();
}

bool DamagedFile::has_most_tables() const {
  // Indexes count as well as tables. It takes more than half: 2 of 4 are too few, and an empty
  // schema gives false.
  const auto is_there = [&](const SchemaEntry& entry) { return page(entry.root).kind != 0; };
  return std::ranges::count_if(schema_, is_there) > std::ssize(schema_) / 2;
}

std::string DamagedFile::bytes_of(uint32_t page) const {
  const Prepared found =
      prepare(engine_, fmt::format("SELECT data FROM sqlite_dbpage WHERE pgno = {}", page));
  return next(found) ? text_of(found.get(), 0) : "";
}

void DamagedFile::read_pages() {
  // A page's number is its place in pages_, so place 0 belongs to no page, and an unsound page is
  // kept as an empty one to hold its place. Its kind is then 0, which the other methods take as
  // damaged.
  const Prepared all = prepare(engine_, "SELECT data FROM sqlite_dbpage ORDER BY pgno");
  while (next(all)) {
    const std::string_view bytes(static_cast<const char*>(sqlite3_column_blob(all.get(), 0)),
                                 sqlite3_column_bytes(all.get(), 0));
    // The first page starts with the 100 bytes of the file's head.
    const size_t head = pages_.size() == 1 ? 100 : 0;
    Page page;
    page.kind = bytes[head];
    page.rows = number_at(bytes, head + 3, 2);
    const bool is_inner = page.kind == 0x02 || page.kind == 0x05;
    // An inner page has a longer head, because it also names its last child there.
    const size_t first = head + (is_inner ? 12 : 8);
    // The list of row places must fit into the page before it is read.
    bool is_sound = (is_inner || page.is_leaf()) && first + 2 * page.rows <= bytes.size();
    for (uint32_t row = 0; is_sound && row < page.rows; ++row) {
      const uint32_t place = number_at(bytes, first + 2 * row, 2);
      // A row lies behind the list and has at least 4 bytes, enough for the child's number read
      // below. On a leaf with 10 rows, other than page 1, the list ends at 8 + 2 * 10 = 28, so no
      // row may start before 28.
      is_sound = place >= first + 2 * page.rows && place + 4 <= bytes.size();
      if (!is_sound) break;
      if (is_inner) page.below.push_back(number_at(bytes, place, 4));
      // The first row speaks for the page. In an inner page the child's number stands before the
      // row. For kind 0x05 the result means nothing, as those pages hold no rows; copy_rows()
      // doesn't use it.
      if (row == 0) page.columns = columns_of_row(bytes, is_inner ? place + 4 : place, page.kind == 0x0D);
    }
    if (is_inner && is_sound) page.below.push_back(number_at(bytes, head + 8, 4));
    pages_.push_back(is_sound ? std::move(page) : Page());
  }
  has_owner_.resize(pages_.size());
}

void DamagedFile::read_schema() {
  const auto add = [&](sqlite3_stmt* row) {
    SchemaEntry entry = entry_of(row);
    const auto is_same = [&](const SchemaEntry& known) {
      return known.type == entry.type && known.name == entry.name;
    };
    // The first entry found stays. each_row() may bring one twice, and entries of the damaged
    // schema take precedence over those of the copy.
    if (std::ranges::none_of(schema_, is_same)) schema_.push_back(std::move(entry));
  };
  bool is_whole = true;
  for (const uint32_t number : pages_below(1)) {
    has_owner_[number] = true;
    if (page(number).kind == 0) is_whole = false;
    if (!page(number).is_leaf()) continue;
    // Page 1 is a leaf only when the whole schema fits on it, and then a plain query reads
    // everything. Otherwise its leaves are read one by one, so a damaged one costs only its own
    // entries.
    if (number == 1) {
      const Prepared all = prepare(engine_, fmt::format("SELECT {} FROM sqlite_schema", kSchemaColumns));
      while (next(all)) add(all.get());
    } else {
      each_row(kSchemaLayout, kSchemaColumns, "rowid DESC", number, add);
    }
  }
  // Free pages and those of the known tables must be marked before the copy is read: an entry of
  // the copy whose root now has another owner is out of date.
  are_free_pages_known_ = note_free_pages();
  for (const SchemaEntry& entry : schema_) note_pages_of(entry);
  const auto copy = static_cast<uint32_t>(number_from(engine_, "PRAGMA user_version"));
  // A schema without damage needs no copy, and adding one could bring back what was dropped since.
  // A user_version of 0 means that none was kept.
  if (is_whole || copy <= 1 || page(copy).kind == 0) return;
  // Of the copy only what is still true.
  each_row(kSchemaLayout, kSchemaColumns, "rowid DESC", copy, [&](sqlite3_stmt* row) {
    const SchemaEntry entry = entry_of(row);
    if (entry.root == 0 || (entry.root < pages_.size() && !has_owner_[entry.root])) add(row);
  });
  for (const SchemaEntry& entry : schema_) note_pages_of(entry);
}

// Answers false when the list of free pages is damaged, too.
bool DamagedFile::note_free_pages() {
  // Free pages may still hold deleted rows, so copy_rows() must know them. The list is a chain of
  // pages, each with the next page's number, a count and that many numbers of free pages.
  const std::string first = bytes_of(1);
  uint32_t missing = number_at(first, kFreePages, 4);
  for (uint32_t list = number_at(first, kFirstFreePage, 4); list != 0 && missing > 0;) {
    if (list >= pages_.size()) return false;
    const std::string bytes = bytes_of(list);
    const uint32_t count = number_at(bytes, 4, 4);
    // A page of the chain counts itself, too: 5 missing and a count of 4 leave 0. As each round
    // takes off at least 1, a chain that runs in a circle comes to an end.
    if (count + 1 > missing || 8 + 4 * size_t{count} > bytes.size()) return false;
    has_owner_[list] = true;
    for (uint32_t i = 0; i < count; ++i) {
      const uint32_t free = number_at(bytes, 8 + 4 * i, 4);
      if (free >= pages_.size()) return false;
      has_owner_[free] = true;
    }
    missing -= count + 1;
    list = number_at(bytes, 0, 4);
  }
  return missing == 0;
}

void DamagedFile::note_pages_of(const SchemaEntry& entry) {
  if (entry.root == 0) return;
  for (const uint32_t number : pages_below(entry.root)) has_owner_[number] = true;
}

std::vector<uint32_t> DamagedFile::pages_below(uint32_t root) const {
  // Breadth first, with the root in front. A number beyond the file becomes 0 and so counts as a
  // damaged page. Damaged pages may point in circles; the loop stops once it has found as many as
  // the file holds.
  std::vector<uint32_t> found{root < pages_.size() ? root : 0};
  for (size_t i = 0; i < found.size() && found.size() < pages_.size(); ++i) {
    for (const uint32_t below : pages_[found[i]].below) found.push_back(below < pages_.size() ? below : 0);
  }
  return found;
}

// All leaves lie equally deep. So a damaged page beside a leaf was one, and nothing lay below it.
bool DamagedFile::has_lost_branch(uint32_t root) const {
  if (page(root).kind == 0) return true;
  // For the children of one page: a leaf and a damaged one give false, an inner page and a damaged
  // one give true, and so do damaged ones alone, since nothing tells how deep they lie.
  return std::ranges::any_of(pages_below(root), [&](uint32_t number) {
    const std::vector<uint32_t>& below = pages_[number].below;
    return std::ranges::any_of(below, [&](uint32_t child) { return page(child).kind == 0; }) &&
           std::ranges::none_of(below, [&](uint32_t child) { return page(child).is_leaf(); });
  });
}

// One that has an entry for each row.
const SchemaEntry* DamagedFile::sound_index_of(const std::string& table) const {
  for (const SchemaEntry& entry : schema_) {
    // A partial index, one with WHERE, leaves rows out and would hide losses. Looking for the bare
    // word may pass over a complete index as well, which merely costs its help.
    const bool has_all = entry.type == "index" && entry.table == table &&
                         to_lower(entry.definition).find("where") == std::string::npos;
    if (has_all &&
        std::ranges::all_of(pages_below(entry.root), [&](uint32_t number) { return pages_[number].kind; }))
      return &entry;
  }
  return nullptr;
}

// The engine takes the page for the first one of a table: SQLite calls that an imposter. Backwards too, so
// that a row which can't be read costs none of those behind it.
template <class Take>
bool DamagedFile::each_row(const std::string& layout, const std::string& wanted,
                           const std::string& last_first, uint32_t page, Take take) {
  const std::string name = fmt::format("page_{}", page);
  // While this is on, CREATE TABLE takes the given page as its root instead of a new one. It is
  // switched off again before the result is checked, so that an error can't leave it on. IF NOT
  // EXISTS is there because copy_rows() reads a tree's root a second time.
  sqlite3_test_control(SQLITE_TESTCTRL_IMPOSTER, engine_, "main", 1, page);
  const int code =
      sqlite3_exec(engine_, fmt::format("CREATE TABLE IF NOT EXISTS {} {}", name, layout).c_str(), nullptr,
                   nullptr, nullptr);
  sqlite3_test_control(SQLITE_TESTCTRL_IMPOSTER, engine_, "main", 0, 0);
  if (code != SQLITE_OK) throw_engine_error(engine_, code);
  // If the leaf with rows 11 to 20 of 30 is damaged, the first pass gives 1 to 10 and the second
  // 30 down to 21. `take` may see a row twice and must bear it.
  for (const std::string& order : {std::string(), " ORDER BY " + last_first}) {
    const Prepared rows = prepare(engine_, fmt::format("SELECT {} FROM {}{}", wanted, name, order));
    int step;
    while ((step = sqlite3_step(rows.get())) == SQLITE_ROW) take(rows.get());
    // True only when the first pass reached the end, so true means that nothing was skipped.
    if (step == SQLITE_DONE) return order.empty();
    // Only damage leads on to the second pass. Other errors, such as a failing disk, end the
    // rescue.
    if ((step & 0xff) != SQLITE_CORRUPT) throw_engine_error(engine_, step);
  }
  return false;
}

bool DamagedFile::copy_tree(const Table& table, uint32_t page) {
  sqlite3_stmt* insert = table.insert.get();
  return each_row(table.layout, table.wanted, table.last_first, page, [&](sqlite3_stmt* row) {
    // The SELECT and the INSERT name their columns from the same `wanted`, so places match one to
    // one.
    for (int i = 0; i < sqlite3_column_count(row); ++i)
      sqlite3_bind_value(insert, i + 1, sqlite3_column_value(row, i));
    next(table.insert);
    sqlite3_reset(insert);
  });
}

void DamagedFile::find_lost_rows(const Table& of, sqlite3* into, std::vector<LostRow>& lost) {
  const std::string& table = of.entry->name;
  const SchemaEntry* index = sound_index_of(table);
  // Without such an index nobody can tell which rows are gone, or whether any are, so the table is
  // reported without a key or number.
  if (!index) return lost.push_back({table, std::nullopt, std::nullopt});
  const size_t columns = page(index->root).columns;
  if (columns < 2) return;         // It is empty, and so was the table.
  std::vector<std::string> names;  // The last one is the row's number.
  for (size_t i = 0; i < columns; ++i) names.push_back(fmt::format("c{}", i));
  const std::string all = fmt::format("{}", fmt::join(names, ", "));
  // An index is stored like a table WITHOUT ROWID whose key is all of its columns. One on a single
  // column of a table with row numbers reads as c0, the value, and c1, the row's number.
  const std::string layout = fmt::format("({0}, PRIMARY KEY ({0})) WITHOUT ROWID", all);
  if (!of.has_rowid) {  // Then only their count tells.
    int64_t missing = 0;
    each_row(layout, "c0", "c0 DESC", index->root, [&](sqlite3_stmt*) { ++missing; });
    // 100 entries in the index and 97 rows copied leave 3, which makes one report for the table
    // and not three.
    missing -= number_from(into, fmt::format("SELECT count(*) FROM {}", in_quotes(table)));
    if (missing > 0) lost.push_back({table, std::nullopt, std::nullopt});
    return;
  }
  const Prepared found = prepare(into, fmt::format("SELECT 1 FROM {} WHERE rowid = ?", in_quotes(table)));
  each_row(layout, "c0, " + names.back(), "c0 DESC", index->root, [&](sqlite3_stmt* row) {
    const int64_t rowid = sqlite3_column_int64(row, 1);
    sqlite3_bind_int64(found.get(), 1, rowid);
    if (!next(found)) lost.push_back({table, text_of(row, 0), rowid});
    // A statement takes new values only after a reset.
    sqlite3_reset(found.get());
  });
}

std::vector<LostRow> DamagedFile::copy_rows(sqlite3* into, std::string_view needed) {
  size_t torn = 0;  // Trees that have lost what leads to some of their pages.
  std::vector<Table> tables;
  for (const SchemaEntry& entry : schema_) {
    // Indexes count, too: a page that nothing leads to could be theirs.
    if (entry.root > 0 && has_lost_branch(entry.root)) ++torn;
    if (entry.is_table()) tables.emplace_back(entry, into);
  }
  std::erase_if(tables, [](const Table& table) { return table.column_count == 0; });
  // Adding rows writes there, too.
  std::ranges::stable_partition(tables,
                                [](const Table& table) { return table.entry->name != "sqlite_sequence"; });

  // To whom a page belongs that nothing leads to. With several torn trees its columns must tell.
  const auto may_own = [&](const Table& table, const Page& page) {
    // In a table WITHOUT ROWID the inner pages, 0x02, hold rows as well as the leaves, 0x0A.
    // Otherwise rows lie only in leaves, 0x0D.
    const bool has_its_rows = table.has_rowid ? page.kind == 0x0D : page.kind == 0x0A || page.kind == 0x02;
    return has_its_rows && (torn == 1 || page.columns == table.column_count);
  };
  std::vector<LostRow> lost;
  for (const Table& table : tables) {
    const std::string& name = table.entry->name;
    // Copying into AUTOINCREMENT tables has made entries here, which would get in the way of the
    // file's own.
    if (name == "sqlite_sequence") run_batch(into, "DELETE FROM sqlite_sequence");
    // A tree read to its end needs no more, except the table named by `needed`, which goes through
    // all the steps.
    if (copy_tree(table, table.entry->root) && name != needed) continue;
    for (const uint32_t number : pages_below(table.entry->root)) {
      // Each sound page is read as a root of its own, which gets past a damaged page above it.
      // Pages of kind 0x05 only lead to others.
      if (page(number).kind != 0 && page(number).kind != 0x05) copy_tree(table, number);
    }
    // Without a sound list of free pages, deleted rows could come back from them.
    if (are_free_pages_known_ && has_lost_branch(table.entry->root)) {
      for (uint32_t number = 2; number < pages_.size(); ++number) {
        if (!has_owner_[number] && may_own(table, pages_[number])) copy_tree(table, number);
      }
    }
    // Comes last because it compares the index with what has arrived in `into`.
    find_lost_rows(table, into, lost);
  }
  return lost;
}

}  // namespace quorva
