// Everything that happens between the start of the program and the moment when pages get answers.
#pragma once

#include "app/app.h"

namespace quorva {

inline constexpr Phrase kNoDatabase{
    "program.no_database",
    "Quorva cannot read its database: it is damaged, or was encrypted on another computer. None of your "
    "files was touched. You can start with a new database. Activity, rules, settings and search then begin "
    "anew, and earlier moves can no longer be undone. The old database is kept under another name."};

inline constexpr Phrase kDatabaseNotOpened{"start.database_not_opened",
                                           "Quorva cannot open its database {file}: {cause}"};
inline constexpr Phrase kStartAnew{"start.new_database", "Start with a new database"};

// When a step fails for good, the person is told why and the program ends.
void set_up(App& app);

}  // namespace quorva
