// JSON as models write it: commas too many or missing, comments, other quotes, line breaks and needless
// backslashes in texts, brackets that nobody closes. Members keep their order, and all of one name are kept:
// both tell what a model has meant.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"

namespace quorva {

struct LooseJson {
  enum Kind {
    kText,
    kWord,
    kList,
    kObject
  };  // A word is a number, true, null or what stands without quotes.
  struct Member;

  Kind kind = kWord;
  std::string text;             // Of the first two.
  std::vector<Member> members;  // Of the others. In a list they have no keys.

  bool is_text() const { return kind == kText; }
  bool is_null() const;
};

struct LooseJson::Member {
  std::string key;
  LooseJson value;
};

json::Value strictly(const LooseJson& value);  // Of members with one name the last one.

struct ReadLoosely {
  std::optional<LooseJson> value;
  size_t length = 0;  // Of the part that was read.
  bool is_cut_short = false;
};

// The object or list at the begin of the text, up to its end. Where the text ends first, what is whole is
// kept: a member that has its value, and an element of a list that is closed.
ReadLoosely read_loose_json(std::string_view text);

}  // namespace quorva
