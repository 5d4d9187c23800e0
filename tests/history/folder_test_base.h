// A person's folder, with a History beside it.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "db/ledger/file_operations.h"
#include "tests/sandbox.h"

namespace quorva {

class FolderTestBase : public testing::Test {
 protected:
  void put(std::string_view file, std::string_view content) {
    sandbox_.write("folder/" + std::string(file), content);
  }
  std::string read(std::string_view file) { return sandbox_.read("folder/" + std::string(file)); }
  // Works on the text of the path alone, so the file need not exist, and one outside the folder
  // begins with "../".
  std::string short_path(const std::filesystem::path& path) { return path.lexically_relative(folder); }

  // Every file with its content, and every empty folder: "2024/a.txt: a", "2025/"
  std::vector<std::string> tree() {
    std::vector<std::string> tree;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      const std::string name = short_path(entry.path());
      if (entry.is_regular_file()) tree.push_back(name + ": " + read(name));
      // A folder that holds only other folders is not listed itself; the innermost empty one
      // stands for it.
      if (entry.is_directory() && std::filesystem::is_empty(entry)) tree.push_back(name + "/");
    }
    // The order in which a directory is read is not specified, so tests could not compare the list
    // unsorted.
    std::ranges::sort(tree);
    return tree;
  }

  // What History says of a run: "a.txt -> 2024/a.txt"
  std::vector<std::string> rows(std::string_view session) {
    std::vector<std::string> rows;
    for (const FileOperation& row : list_session_operations(db, session)) {
      rows.push_back(short_path(row.source_path) + " -> " + short_path(row.target_path));
    }
    return rows;
  }

  // Must stay the first member: folder and db are built from it, and it is destroyed after them.
  Sandbox sandbox_;
  const std::filesystem::path folder = sandbox_ / "folder";
  // Lies beside the folder and not in it, so tree() does not list the database.
  std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});
};

}  // namespace quorva
