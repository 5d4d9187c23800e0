// What goes on around an undo: the pages hear that it has begun and ended, the log tells every 15 seconds how
// far it is, and the usage events say how it went.
//
//   context.running = begin_undo_run(db, UndoKind::kSession, run.task_id(), session_id);
//   return run_undo_engine(context, [&] { return undo_session(db, session_id, {}, context); });
#pragma once

#include <thread>

#include "base/error.h"
#include "base/task.h"
#include "history/undo/undo_context.h"
#include "history/undo/undo_records.h"
#include "json/record.h"

namespace quorva {

RunningUndo running_undo_snapshot(const RunningUndoState& state);

// From its begin to its end. Then others may move files again, and after that the pages hear of it.
class AnnouncedUndo {
 public:
  AnnouncedUndo(UndoContext& context);
  AnnouncedUndo(const AnnouncedUndo&) = delete;
  ~AnnouncedUndo();

  void has_ended(const json::Value& result);
  void has_failed(std::string_view reason);

 private:
  UndoContext& context_;
  json::Value::Object outcome_;
  Run heartbeat_;
  std::thread heartbeat_thread_;
};

template <class Work>
auto run_undo_engine(UndoContext& context, Work work) {
  AnnouncedUndo undo(context);
  try {
    auto result = work();
    undo.has_ended(json::to_json_value(result));
    return result;
  } catch (const Error& error) {
    undo.has_failed(error.what());
    throw;
  }
}

}  // namespace quorva
