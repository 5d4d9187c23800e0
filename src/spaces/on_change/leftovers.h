// The files that a Space's rules leave over, on their way to the AI step. That room comes later, so `app/`
// connects the two.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "spaces/list/space.h"

namespace quorva::spaces {

struct Leftover {
  std::string path;  // Where it lies after the rules.
  // "Invoices/2024", when a rule has moved it there: the folder as seen from the Space's own.
  std::optional<std::string> rule_folder;
};

// Both are called for every file, by the one thread that handles the files of all Spaces. So they are quick.
struct LeftoverTaker {
  std::function<bool(const std::string& space_id)> is_active = [](const std::string&) { return false; };
  std::function<void(const Space&, const Leftover&)> take;  // Only while it is active.
};

}  // namespace quorva::spaces
