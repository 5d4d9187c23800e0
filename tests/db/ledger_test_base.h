// A database with a ledger in which tests write what happened to files.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "tests/sandbox.h"

namespace quorva {

class LedgerTestBase : public testing::Test {
 protected:
  // Records one operation and answers its id; the session is begun where it is missing.
  std::string record(const std::string& session, std::string_view from, std::string_view to,
                     std::string_view kind = "move") {
    if (!get_session_status(db, session)) create_in_progress_session(db, session, "/home/t/" + session, {});
    std::string id = "op" + std::to_string(++operations_);
    insert_file_operation(db, session, kind,
                          {.id = id,
                           .file_name = std::string(from.substr(from.find_last_of("/\\") + 1)),
                           .source_path = std::string(from),
                           .target_path = std::string(to)});
    return id;
  }
  void mark_undone(const std::string& operation) {
    Connection(db).run("UPDATE file_operations SET undone = 1 WHERE id = ?", operation);
  }

  Sandbox sandbox_;
  std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});

 private:
  int operations_ = 0;
};

}  // namespace quorva
