// The names of files, taken apart and made anew. A name is one part of a path, never a path itself.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace quorva {

// "gz" of "a.tar.gz"; empty for "notes", "notes." and ".notes".
std::string_view name_extension(std::string_view name);
// "a.tar" of "a.tar.gz", and the whole of ".notes".
std::string_view name_stem(std::string_view name);
// Whether it says that the file is a copy: "Copy of Report", "photo (1)", "Notes-DESKTOP-AB12CD".
bool is_stem_of_copy(std::string_view stem);

// How a file is known when somebody else writes its name: by the letters and digits of each name in the path.
// Then it doesn't matter which apostrophe, dash, bracket or blank was written. Empty when nothing but an
// extension would be left. Letter case and accents are the caller's.
std::string letters_and_digits(std::string_view path);

// As many bytes as fit, but no half character at the end.
std::string_view first_bytes(std::string_view text, size_t count);

// "a (1).pdf" for "a.pdf", for when a name is taken. What would be too long loses the end of its stem.
std::string numbered_name(std::string_view name, int number);
int number_in(std::string_view name);                               // 2 in "report (2).pdf"; 0 without one.
bool is_numbered_name(std::string_view name, std::string_view of);  // "report (2).pdf" of "report.pdf".
// The same with any mark: "a (from backup).pdf"
std::string marked_name(std::string_view name, std::string_view mark);

// Makes a text fit for the name of a file or folder on every system: "Q1: Report?" gives "Q1- Report-". May
// answer an empty text. Separators stay.
std::string tidy_file_stem(std::string_view text);

// The name that a file gets when a person, a rule or a model calls it `text`. It keeps its kind: "Summary"
// gives "Summary.pdf" for "x.pdf".
std::string build_renamed_file_name(std::string_view text, std::string_view current_name);

}  // namespace quorva
