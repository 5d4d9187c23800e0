/*
 * Opens a new database in a folder of its own and counts what the schema has created.
 */
#include "db/database.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

namespace quorva {
namespace {

std::filesystem::path fresh_folder() {
  static int count = 0;
  // The process id keeps apart programs that run at once, the counter the calls within one.
  std::filesystem::path folder = "/tmp/quorva-db-" + std::to_string(getpid()) + "-" + std::to_string(count++);
  std::filesystem::create_directories(folder);
  return folder;
}

TEST(Database, Smoke) {
  auto folder = fresh_folder();
  auto db = Database::open(folder / "quorva.db", {});
  Connection c(db);
  // Names beginning with sqlite_ belong to the engine itself, such as automatic indexes.
  std::vector<std::string> names = c.all("SELECT name FROM sqlite_master WHERE name NOT LIKE 'sqlite_%'",
                                         [](const Row& row) { return row.text(0); });
  // 99 in all; the sum changes with each table, index or other named object of the schema.
  EXPECT_EQ(names.size(), 34 + 3 + 3 + 47 + 12);
}

}  // namespace
}  // namespace quorva
