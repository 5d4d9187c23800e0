// Words in a model's reply that tell what a key or a text is about, in the languages of the pages. They only
// break ties: models write others, and what is known of files and folders decides.
#pragma once

#include <string_view>

namespace quorva {

enum class ReplyWord {
  kFile,    // What stands there is the file of the row.
  kFolder,  // Where it shall go.
  kGroup,   // The same, less surely.
  kNewName,
  kTitle,  // A new name, unless it is the only word about a folder.
  kReason,
  kBeside,  // Something else: where it was, where it might go as well, what it is.
  kAction,  // What shall become of the file at all.
  kCorrection,
  kFrame,  // Out of our own question, or of the files in a folder: no name of one.
};

bool says(std::string_view key, ReplyWord word);  // By reply_key().

// The same for texts that have only such words: "leave it here", "ask the user", "Neue Ordner".
bool says_it_stays(std::string_view text);
bool says_left_here(
    std::string_view text);  // Not only "Keep", "Unknown" or "No category", which may be folders.
bool may_say_it_stays(std::string_view text);  // It has one of them, and others: "Ne rien faire", "No date".
bool says_unsure(std::string_view text);       // So it stays, unless folders stand below it.
// {"action": "keep"}, {"note": "stay where they are"}, {"move": false}, {"stays": true}
bool says_stay(std::string_view key, std::string_view said);
bool is_heading(std::string_view text);
bool may_be_heading(std::string_view text);  // It has one of them, and others: "Ecco la struttura".
bool has_only_small_words(std::string_view text);
bool is_small(std::string_view text);  // As words and keys begin, unlike names: "about the flat".

}  // namespace quorva
