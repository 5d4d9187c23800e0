/*
 * Empties the copied matters and categories when the stored account is not the given one, then
 * stores the new owner, all in one transaction.
 */
#include "clio/index/owner.h"

#include "clio/index/categories.h"
#include "clio/index/matters.h"
#include "db/settings.h"

namespace quorva::clio {

void take_index_for(const Connection& db, const ClioAuth& auth) {
  constexpr const char* kOwner = "clio_index_account";
  if (read_setting(db, kOwner) == auth.account()) return;
  db.transaction([&] {
    clear_clio_index(db);
    remove_other_categories(db, {});
    write_setting(db, kOwner, auth.account());
  });
}

}  // namespace quorva::clio
