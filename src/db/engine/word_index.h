// What the full-text tables of file names and texts (SQLite's FTS5) need on every connection that opens them.
//
//   tokenize='quorva'                 cuts what is stored as word_cut.h tells
//   tokenize='quorva names'           the same for names; a text with a "/" counts as a folder
//   closeness(table, weights...)      from 0 to 1: near 1 in a name, near 0 somewhere in a book
//   stands_after(table, column, n)    whether it stands anywhere but in the first n words of that column
//
// An expression that is asked holds words of the index already, with spaces between them. closeness() counts
// each phrase of it alike, however rare it is, and takes a weight for each column.
#pragma once

struct sqlite3;

namespace quorva {

void add_word_index(sqlite3* engine);  // Throws DatabaseError.

}  // namespace quorva
