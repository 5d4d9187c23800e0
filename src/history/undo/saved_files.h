// Editors that save a new file in place of the old one, and keep that as a copy: "taxes.txt~", "taxes.bak".
// The ledger knows the old one, but a person's work goes on in the new one, so that has to go home. For the
// undo.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "history/undo/undo_context.h"

namespace quorva {

struct SavedFile {  // Without a place nobody can tell which it is. Then both stay.
  std::filesystem::path place = {};
  std::string identity = {};
};

// What was saved when the file that a run had moved became that copy. `last` is the last move before that.
// Nothing if its person has only called it so.
std::optional<SavedFile> find_saved_file(UndoContext& context, const std::filesystem::path& copy, int last);

}  // namespace quorva
