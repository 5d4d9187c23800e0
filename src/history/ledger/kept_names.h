// Names that a person has given to files and folders since a run had moved them. They keep these when they
// come home. So they don't lie exactly where they were, and the check, the undo and Activity all tell it.
// They also tell where something else has that name at home, so that an old one comes back.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "db/ledger/file_operations.h"
#include "history/ledger/file_lines.h"

namespace quorva {

inline constexpr Phrase kKeepsNewName{"undo.keeps_new_name", "{file} keeps its new name: {name}"};
inline constexpr Phrase kGetsOldName{
    "undo.gets_old_name", "{name} gets its old name {file} back, because the new one belongs to another"};

// Of what the first step of a run had taken from home, and that comes back to `home`. Nothing when it is
// called there as it was before this run, or before the earlier ones that are undone with it, or has another
// name because its own is taken.
std::optional<Sentence> kept_name(const FileLines& lines, int first, std::string_view home);

// The same for Activity: by the last row of each run that these steps of one file or folder belong to.
Reasons kept_names(const FileLines& lines, const std::vector<int>& steps, std::string_view home);

// Of what comes back to `home` and can't keep the name that a person or another run has given it. Nothing
// when that is one of the program's own, or when it gets such a one.
std::optional<Sentence> old_name(const FileLines& lines, FileLines::Item item, std::string_view lost,
                                 std::string_view home);

}  // namespace quorva
