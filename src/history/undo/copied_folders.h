// Copies that have taken the place of folders which a person has deleted: a backup was restored, or a folder
// went over another disk. The system takes each for a new folder, so only what it holds tells.
//
// Never another one: most of what the ledger knows to lie in the folder must lie there, unchanged. So an
// empty folder is known by the one around it alone, and so is one of which an older version has noted
// nothing. Any other empty folder of that name may be a new one, and stays. If no run has put anything else
// into the one around it, what had lain there by then tells.
#pragma once

#include <map>
#include <string>

#include "db/engine/database.h"
#include "history/ledger/file_lines.h"
#include "history/undo/undo_context.h"

namespace quorva {

// Of these folders, which are found nowhere, by their identities. Notes the copies among the found folders of
// the context, and answers whether there are any. Where files were looked for, copies are.
[[nodiscard]] bool find_copies(Database& db, UndoContext& context,
                               const std::map<std::string, FileLines::LostFolder>& gone);

// Before anything moves out of these copies or into them: from now on the ledger knows no other folders. A
// check doesn't do that, as the person may still get back what they have deleted.
void keep_copies(Database& db, FoundFolders& found);

}  // namespace quorva
