// What runs each time a database is opened: missing tables, indexes and columns are added, and what earlier
// versions left is put right. Every step may run again on a file that needs nothing.
#pragma once

#include "db/database.h"

namespace quorva {

void upgrade(const Connection& db, const OpenRepairs& repairs);

}  // namespace quorva
