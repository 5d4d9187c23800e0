// What the full-text tables of file names and texts (SQLite's FTS5) need on every connection that opens them:
//   tokenize='quorva'       cuts what is stored as word_cut.h tells. An expression that is asked holds words
//   of the
//                           index already, with spaces between them.
//   tokenize='quorva names' the same for names; a text with a "/" counts as a folder.
//   closeness(table, weight of each column...)   from 0 to 1 for each phrase of the expression, however rare
//   it
//                           is: near 1 in a name, near 0 somewhere in a book.
//   stands_after(table, column, n)   whether what was asked stands anywhere but in the first n words of that
//                           column.
#pragma once

struct sqlite3;

namespace quorva {

void add_word_index(sqlite3* engine);  // Throws DatabaseError.

}  // namespace quorva
