// The tables, indexes and triggers of the database file. Everything is created
// only where it is missing, so all of it runs at every start. Columns that came
// later stand apart: each is added by a statement of its own.
#pragma once

#include <vector>

namespace quorva::schema {

extern const char* const kBaseTables;
extern const char* const kSearchTables;
extern const char* const kDropFormerSearch;
extern const char* const kLedgerPathIndexes;
extern const char* const kSetClioAuditAside;
extern const char* const kClioTables;
extern const char* const kMentionTables;
extern const char* const kLaterTables;
extern const char* const kUniqueEntityNames;
extern const char* const kUniqueRelationships;

extern const std::vector<const char*> kSearchColumns;
extern const std::vector<const char*> kLedgerColumns;
extern const std::vector<const char*> kChatColumns;
extern const std::vector<const char*> kSyncColumns;
extern const std::vector<const char*> kClioColumns;
extern const std::vector<const char*> kEntityColumns;
extern const std::vector<const char*> kFileIndexColumns;

}  // namespace quorva::schema
