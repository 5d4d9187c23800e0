/*
 * Carries a folder's new place into the ledger, with all that is recorded below it. The disk is
 * asked before the transaction begins.
 */
#include "history/ledger/told_folder.h"

#include <utility>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/whole_ledger.h"
#include "history/ledger/identity.h"

namespace quorva {

void follow_folder_in_history(Database& database, const std::string& from, const std::string& to) {
  try {
    const auto sorted = list_sorted_folders(database);
    std::vector<std::string> copied;
    for (const auto& [folder, identity] : sorted) {
      if (!is_within(folder, from) || identity.empty()) continue;
      std::string now = to + folder.substr(from.size());
      // From "/a" to "/x", "/a/b" becomes "/x/b". Another identity there means a copy; it is
      // forgotten by its new place, so after the ledger has followed.
      if (identity_of(now) != identity) copied.push_back(std::move(now));
    }
    const Connection db(database);
    db.transaction([&] {
      follow_folder_in_ledger(db, from, to);
      for (const std::string& folder : copied) forget_sorted_folder(db, folder);
    });
  } catch (const DatabaseError& error) {
    log_warn("Activity keeps the old place of a folder: {}", error.what());
  }
}

}  // namespace quorva
