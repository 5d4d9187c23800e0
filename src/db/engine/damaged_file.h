// A database file with damaged pages, read as far as that goes. SQLite gives a table up at its first bad
// page, and all of it when that is the page which leads to the others. Here a table that can't be read in one
// go is read page by page, also those to which nothing leads any more. Neither the file nor its log (-wal) is
// changed.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/handle.h"

namespace quorva {

// A row of sqlite_schema.
struct SchemaEntry {
  std::string type;
  std::string name;
  std::string table;       // Of an index or a trigger: the one that it belongs to.
  uint32_t root = 0;       // The first page of its b-tree. A virtual table has none.
  std::string definition;  // Empty for the index of a PRIMARY KEY or UNIQUE.

  bool is_table() const { return type == "table" && root > 0; }
  bool is_virtual_table() const { return type == "table" && root == 0; }
};

// What an index still tells of a row that is lost: its first column, such as the key, and its number. Without
// a sound index there is one for all that a table may lack, and it tells neither.
struct LostRow {
  std::string table;
  std::optional<std::string> key;
  std::optional<int64_t> rowid;
};

// A copy of the schema inside the database, because each of its pages leads to ten tables. Called whenever
// the database was opened; writes only what has changed.
void keep_copy_of_schema(const Connection& db);

class DamagedFile {
 public:
  // Throws DatabaseError: one that says_damaged() when the file is no database, or has another key.
  DamagedFile(const std::filesystem::path& file, const DatabaseKey& key);

  const std::vector<SchemaEntry>& schema() const { return schema_; }
  bool has_most_tables() const;  // Else its first page is of another database.

  // Copies the rows of all tables into those that `into` has with the same names and columns. Answers what
  // these lack afterwards. Of the table `needed` an index must show that it has all, even if it reads well:
  // it may be an older state. Throws DatabaseError when they can't be written.
  std::vector<LostRow> copy_rows(sqlite3* into, std::string_view needed = "");

 private:
  // The head of a page of a b-tree.
  struct Page {
    uint8_t kind = 0;  // 0 for all that is something else: damaged, free, or the rest of a long row.
    uint32_t rows = 0;
    size_t columns = 0;  // Of its first row.
    std::vector<uint32_t> below;

    bool is_leaf() const { return kind == 0x0A || kind == 0x0D; }
  };
  struct Table;  // What is copied, and into what.

  std::string bytes_of(uint32_t page) const;
  void read_pages();
  void read_schema();
  bool note_free_pages();
  void note_pages_of(const SchemaEntry& entry);

  const Page& page(uint32_t number) const { return pages_[number < pages_.size() ? number : 0]; }
  std::vector<uint32_t> pages_below(uint32_t root) const;  // With itself, damaged ones too.
  bool has_lost_branch(uint32_t root) const;               // Pages to which nothing leads now.
  const SchemaEntry* sound_index_of(const std::string& table) const;

  // Answers false when it could not read all that lies below the page.
  template <class Take>
  bool each_row(const std::string& layout, const std::string& wanted, const std::string& last_first,
                uint32_t page, Take take);
  bool copy_tree(const Table& table, uint32_t page);
  void find_lost_rows(const Table& of, sqlite3* into, std::vector<LostRow>& lost);

  const Engine opened_;
  sqlite3* const engine_;
  std::vector<Page> pages_{1};  // By their number, which begins with 1.
  std::vector<bool> has_owner_;
  bool are_free_pages_known_ = false;  // Else deleted rows would come back.
  std::vector<SchemaEntry> schema_;
};

}  // namespace quorva
