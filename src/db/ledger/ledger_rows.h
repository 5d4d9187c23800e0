// What the files over the ledger share: how its rows are read, and how its paths are compared.
#pragma once

#include <string>
#include <string_view>

#include "db/ledger/file_operations.h"

namespace quorva {

// The columns that `read_operation` takes, in its order, of file_operations as `o`.
inline constexpr std::string_view kOperationColumns =
    "o.id, o.session_id, o.file_name, o.source_path, o.target_path, o.rename_to, o.operation_type, "
    "o.created_at, o.undone, o.file_size, o.file_hash, o.identity, o.rowid";
inline constexpr int kOperationColumnCount = 13;

FileOperation read_operation(const Row& row);

// What puts a folder back has rows of the same kind as for a file, but they tell no size.
inline constexpr std::string_view kIsWholeFolder =
    "(+operation_type = 'folder_move' "
    "OR (file_size IS NULL AND +operation_type IN ('undo_move', 'revert_move')))";

// A query: the operations of a session, without those that carry on from one of its earlier ones. So each
// file counts once, and none that still waits for its place as "taxes (moving)", or has got another name
// because that was taken. Like `session`, `condition` is SQL.
std::string count_files(std::string_view session, std::string_view condition = "TRUE");

// The form in which the ledger keeps a path. A separator at its end goes, or a folder that was moved as
// "/a/b/" would not be found above "/a/b/c".
std::string ledger_path(std::string_view path);

// The condition that a column holds the path ?1. Paths of this system are equal only byte for byte, all
// others also in another letter case. The first comparison is the one that finds its index.
std::string holds_path(std::string_view column);

}  // namespace quorva
