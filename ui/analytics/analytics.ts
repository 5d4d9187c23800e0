// Tells the core what the person does and how long things take. The core cleans the events, queues them and
// sends them on; without the person's consent nothing leaves this file. Nobody waits for an event, and none
// ever fails.
//
//   analytics.track("ai_switcher_used", { from, to });
//   analytics.trackUndoFailed(failure, { stage: "execute", source: "history" });
import { call } from "../bridge/bridge";
import { errorText } from "../bridge/failure";
import type { Json } from "../generated/commands";
import { classifyError, kDenied, kOther } from "./classifyError";

type Properties = Record<string, unknown>;

const session_id = crypto.randomUUID(); // One for each load of the pages.
let isOptedIn = true;

function track(eventType: string, properties: Properties = {}) {
  if (!isOptedIn) return;
  const stamped = { ...properties, _ts: Date.now() } as Json;
  void call("track_event", { eventType, properties: stamped }).catch(() => {});
}

// An event whose properties are always the same ones.
function event<Facts extends Properties>(eventType: string) {
  return (facts: Facts) => track(eventType, { ...facts, session_id });
}

function failure<Facts extends Properties>(eventType: string, always: Properties = {}) {
  return (failure: unknown, facts: Facts) =>
    track(eventType, { ...classifyError(failure), error: errorText(failure), ...always, ...facts });
}

interface AutomationRun extends Properties {
  source: string;
  rule_id?: string | null;
  rule_count?: number;
  trigger?: string;
  include_subfolders?: boolean;
}

interface AutomationConfirm extends Properties {
  source: string;
  trigger: string;
  files_moved: number;
  destination_count: number;
}

export interface WalkErrorSample {
  message: string;
  path: string;
  os_error?: number | null;
  permission_denied?: boolean;
}

export const analytics = {
  track,
  trackPageView: (page: string, extras: Properties = {}) => track("page_view", { page, ...extras }),
  trackPageLeave: (page: string, duration_ms: number) => track("page_leave", { page, duration_ms }),
  trackClick: (element: string, page: string, extras: Properties = {}) =>
    track("click", { element, page, ...extras }),
  trackAction: (action: string, extras: Properties = {}) => track("action", { action, ...extras }),
  trackFunnel: (funnel: string, step: string, extras: Properties = {}) =>
    track("funnel_step", { funnel, step, ...extras }),
  trackSettingChanged: (setting_name: string, new_value: unknown) =>
    track("setting_changed", { setting_name, new_value }),

  trackSearch: (query: string, result_count: number, latency_ms: number, source = "search", scope?: string) =>
    track("search_query", { query, result_count, latency_ms, source, scope }),
  trackSearchResultClick: (file_path: string, index: number, query: string, source = "search") =>
    track("search_result_clicked", { file_path, index, query, source }),

  trackSort: (suffix: string, properties: Properties = {}) => track(`sort_${suffix}`, properties),
  trackSortStarted: event<{
    file_count: number;
    has_prompt: boolean;
    analyze_content: boolean;
    source: string;
    engine: string;
  }>("sort_started"),
  trackSortCompleted: event<{ file_count: number; duration_ms: number; engine: string }>("sort_completed"),
  trackSortError: failure<{ reason?: string; stage: string; engine?: string; file_count?: number }>(
    "sort_failed",
  ),
  trackScanWalkErrors(
    count: number,
    samples: WalkErrorSample[],
    facts: { file_count: number; folder_path: string; operation: string },
  ) {
    const texts = samples.map(({ message, path }) => `${message} (${path})`);
    const isDenied = samples.some(({ permission_denied }) => permission_denied);
    track("sort_scan_walk_errors", {
      ...(isDenied ? kDenied : kOther),
      count,
      os_error: samples[0]?.os_error ?? null,
      error: texts[0] ?? null,
      samples: texts,
      ...facts,
      session_id,
    });
  },

  trackAiGenerationError: failure<{ stage: string }>("ai_generation_error"),

  trackAutomationRunStarted: event<AutomationRun & { file_count: number }>("automation_run_started"),
  trackAutomationRunCompleted: event<
    AutomationRun & {
      files_processed: number;
      files_matched: number;
      files_failed: number;
      files_missing: number;
      files_already_processed: number;
      rules_run: number;
      duration_ms: number;
    }
  >("automation_run_completed"),
  trackAutomationRunFailed: failure<{
    source: string;
    rule_id?: string | null;
    file_count?: number;
    trigger?: string;
  }>("automation_run_failed", { session_id }),
  trackAutomationConfirmShown: event<AutomationConfirm & { rule_count: number; include_subfolders: boolean }>(
    "automation_confirm_shown",
  ),
  trackAutomationConfirmAccepted: event<AutomationConfirm>("automation_confirm_accepted"),
  trackAutomationConfirmCancelled: event<AutomationConfirm & { reason: string }>(
    "automation_confirm_cancelled",
  ),

  trackUndoStarted: event<{
    undo_session_id: string | undefined;
    stage: string;
    source: string;
    count: number;
  }>("undo_started"),
  trackUndoPreflighted(undo_session_id: string, statuses: string[]) {
    const count = (status: string) => statuses.filter((other) => other === status).length;
    track("undo_preflighted", {
      undo_session_id,
      operation_count: statuses.length,
      ops_ok: count("ok"),
      ops_conflict: count("conflict"),
      ops_moved_by_later_sort: count("moved_by_later_sort"),
      ops_missing: count("missing"),
      ops_modified_externally: count("modified_externally"),
      ops_found: count("traced_and_found"),
      session_id,
    });
  },
  trackUndoCompleted(facts: {
    undo_session_id: string | undefined;
    source: string;
    files_restored: number;
    files_skipped: number;
    files_failed: number;
    files_traced: number;
    cancelled: boolean;
    duration_ms: number;
  }) {
    const restored_none = facts.files_restored === 0 && !facts.cancelled;
    track("undo_completed", { ...facts, restored_none, session_id });
  },
  trackUndoFailed: failure<{ stage: string; source: string; undo_session_id?: string }>("undo_failed", {
    undo_session_id: null,
    session_id,
  }),
  trackUndoCancelled: (stage: string, undo_session_id: string) =>
    track("undo_cancelled", { stage, source: "history", undo_session_id, session_id }),
  trackBackupRestored: (undo_session_id: string, ok: boolean, error: string | null = null) =>
    track("backup_restored", { undo_session_id, ok, error, session_id }),

  trackChatHomeMessageSent: event<{ intent: string; mode?: string }>("chat_home_message_sent"),
  trackChatHomeAgentTurn: (outcome: string, rounds: number, toolNames: string[], error?: string) =>
    track("chat_home_agent_turn", {
      outcome,
      rounds,
      tool_calls: toolNames.length,
      tools: [...new Set(toolNames)].sort().join(),
      error,
      session_id,
    }),
  trackChatHomeFlowFinished: event<{ intent: string; outcome: string }>("chat_home_flow_finished"),
  trackChatHomeAction: event<{ type: string }>("chat_home_action"),

  trackError: (error: string, context: string) => track("error", { error, context }),
  trackPermissionError: (facts: { os_error?: number; platform?: string; operation?: string }) =>
    track("error", {
      ...kDenied,
      os_error: facts.os_error ?? null,
      platform: facts.platform ?? null,
      operation: facts.operation ?? null,
    }),

  setOptIn(enabled: boolean) {
    isOptedIn = enabled;
  },
  setUser: (email: string) => void call("set_analytics_user", { userId: email }).catch(() => {}),
  async flush() {
    await Promise.allSettled([call("flush_analytics"), call("save_analytics_offline")]);
  },
  restore: () => void call("load_analytics_offline").catch(() => {}),
};
