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
  kStays,
  kMayStay,  // The same in other languages: the model is asked once more.
  kAction,   // What shall become of the file at all.
  kCorrection,
  kFrame,  // Out of our own question: no name of a folder.
};

bool says(std::string_view key, ReplyWord word);  // By reply_key().

}  // namespace quorva
