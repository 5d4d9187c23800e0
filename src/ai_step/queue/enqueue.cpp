/*
 * Decides whether a file joins the queue, then stores it, tells the app and checks the rate of
 * leftovers. The tests run before anything is written, so a refused file leaves no row and no
 * event.
 */
#include "ai_step/queue/enqueue.h"

#include "ai_step/folders/filed_folders.h"
#include "ai_step/folders/folder_keys.h"
#include "ai_step/queue/breaker.h"
#include "ai_step/queue/events.h"
#include "ai_step/store/config.h"
#include "ai_step/store/own_output.h"
#include "rules/run/stored_rules.h"

namespace quorva::ai_step {

void enqueue_ai_step_leftover(Database& db, Events& events, const spaces::Space& space,
                              const LeftoverEntry& file, const Run& run) {
  const std::optional<AiStepConfig> config = queueing_ai_step_config(db, space.id);
  if (!config || (file.rule_folder && !config->refine_rule_folders)) return;
  // A file with a rule folder lies in a filed folder by design, so this test would turn it away.
  if (!file.rule_folder) {
    const std::vector<rules::Rule> rules = rules::load_rules_in_order(db, space.rule_ids).rules;
    if (is_inside_any_folder(file.path, filed_folders(space.folder_path, *config, rules))) return;
  }
  if (PlacedBy past(db); placed_by_ai_step(past, file.path)) return;

  queue_leftover(db, space.id, file);
  events.send(kQueued, {space.id});
  // Comes after the row is stored, so the newest leftover can count towards the limit.
  if (!file.rule_folder) check_leftover_rate(db, events, space, run);
}

}  // namespace quorva::ai_step
