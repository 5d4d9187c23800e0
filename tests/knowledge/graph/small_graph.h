// A database into which a test writes a graph by hand. An entity's id is its name.
#pragma once

#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/text.h"
#include "knowledge/graph/entity_text_row.h"
#include "tests/sandbox.h"

namespace quorva {

// Base of the graph tests, whose helpers write rows by plain SQL instead of reading a document.
class SmallGraph : public testing::Test {
 protected:
  // The first file also becomes the entity's own source_file_path, which is NULL when the list is
  // empty.
  void entity(const std::string& name, const std::string& kind, const std::vector<std::string>& files) {
    const Connection connection(db);
    // The rows are written inside the callback so that the full-text row for this id can follow
    // them.
    swap_entity_text_row(connection, name, [&] {
      connection.run(
          "INSERT INTO entities (id, name, normalized_name, kind, source_file_path, created_at, updated_at)"
          " VALUES (?1, ?1, ?2, ?3, ?4, ?5, ?5)",
          name, to_lower(name), kind, files.empty() ? std::nullopt : std::optional(files[0]), stored_now());
      for (const std::string& file : files) {
        connection.run(
            "INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?, ?, '')", name,
            file);
      }
    });
  }

  // Each call stores a row of its own under a random id, so repeating a relationship raises its
  // corroboration. Without a file the row names no source.
  void relate(const std::string& source, const char* kind, const std::string& target,
              std::optional<std::string> file = std::nullopt) {
    Connection(db).run(
        "INSERT INTO relationships (id, source_entity_id, kind, target_entity_id, source_file_path, "
        "created_at)"
        " VALUES (?, ?, ?, ?, ?, '')",
        random_uuid(), source, kind, target, file);
  }

  template <class Item>
  static std::vector<std::string> each(const std::vector<Item>& items, std::string Item::*member) {
    std::vector<std::string> texts;
    for (const Item& item : items) texts.push_back(item.*member);
    return texts;
  }

  // Declared before db, which lies in it: the database is opened after the folder exists and
  // released before the folder goes.
  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

}  // namespace quorva
