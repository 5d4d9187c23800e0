#include "sort/commands.h"

#include "sort/progress.h"

namespace quorva {

void add_sort_commands(CommandTable& table) {
  table.event(kSortProgress);
}

}  // namespace quorva
