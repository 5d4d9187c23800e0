// The program's three windows. They are made at the start and only ever shown and hidden.
#pragma once

#include "app/native_phrases.h"

namespace quorva {

struct WindowPlan {
  struct Size {
    int width, height;
  };
  enum class Kind {
    kFrame,  // An ordinary window.
    kPanel,  // Of one size, without frame, see-through, above the others; goes when it loses the focus.
  };

  const char* name;
  Phrase title;
  const char* route;
  Kind kind;
  Size size;
  Size smallest;
};

inline constexpr Phrase kQuorva{"", "Quorva"};  // A name, and the same in all languages.

inline constexpr WindowPlan kWindows[] = {
    {"main", kQuorva, "/", WindowPlan::Kind::kFrame, {1200, 750}, {800, 600}},
    {"search", kSearchWindow, "/spotlight", WindowPlan::Kind::kPanel, {680, 480}, {680, 480}},
    {"info", kInfoWindow, "/info", WindowPlan::Kind::kPanel, {360, 520}, {360, 520}},
};

}  // namespace quorva
