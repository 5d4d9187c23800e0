#include "app/launch_tasks.h"

namespace quorva {

void look_after_search_index(Database&, AnalyticsService&) {}
void fill_missing_facts(Database&) {}

}  // namespace quorva
