import { expect, test } from "vitest";
import { analytics } from "../../../ui/analytics/analytics";
import { classifyError } from "../../../ui/analytics/classifyError";
import { followAnalyticsChoice, hasConsented } from "../../../ui/analytics/consent";
import { claimsOf, emailOf } from "../../../ui/account/tokenClaims";
import { Failure } from "../../../ui/bridge/failure";
import type { SaidPhrase } from "../../../ui/generated/commands";
import { startCore } from "../core";

test.for([
  ["llm.busy", "rate_limit", "provider"],
  ["system.no_permission", "permission_denied", "filesystem"],
  ["llm.cut_short", "output_truncated", "parse"],
  ["llm.no_such_model", "provider_404", "provider"],
  ["llm.no_server", "ollama_unreachable", "ollama"],
  ["history.busy", "other", "unknown"],
] as const)(
  "%s counts as %s, also as a cause, however it is worded",
  ([code, error_code, error_category]) => {
    const cause = { code, facts: { server: "Ollama" } } as SaidPhrase;
    const wrapped = { code: "rule_draft.model_failed", facts: { cause } } as const;
    for (const phrase of [cause, wrapped])
      expect(classifyError(new Failure({ error: "Reworded: 402", ...phrase }))).toEqual({
        error_code,
        error_category,
      });
  },
);

test.for([
  ["false|2026-01-01T00:00:00Z", "America/New_York", false],
  ["true|2026-01-01T00:00:00Z", "Europe/Berlin", true],
  ["", "Europe/Berlin", false],
  [null, "Atlantic/Azores", false],
  [null, "America/New_York", true],
] as const)("stored %j in %s means %s", ([stored, timeZone, consented]) => {
  expect(hasConsented(stored, timeZone)).toBe(consented);
});

test("without consent no event leaves the page", () => {
  const core = startCore({ track_event: () => {} });
  analytics.setOptIn(false);
  analytics.trackError("boom", "window.onerror");
  expect(core.calls).toEqual([]);

  analytics.setOptIn(true);
  analytics.trackUndoCompleted({
    undo_session_id: "s",
    source: "history",
    files_restored: 0,
    files_skipped: 2,
    files_failed: 0,
    files_traced: 0,
    cancelled: false,
    duration_ms: 5,
  });
  analytics.trackChatHomeAgentTurn("done", 2, ["search_files", "list_folder", "search_files"]);
  expect(core.calls.map(({ args }) => args)).toMatchObject([
    { eventType: "undo_completed", properties: { restored_none: true, _ts: expect.any(Number) } },
    { eventType: "chat_home_agent_turn", properties: { tool_calls: 3, tools: "list_folder,search_files" } },
  ]);
});

test("a choice that cannot be read counts as a refusal", async () => {
  const core = startCore({ track_event: () => {}, get_setting: () => Promise.reject("database is locked") });
  await followAnalyticsChoice();
  analytics.track("page_view");
  expect(core.calls.map(({ command }) => command)).toEqual(["get_setting"]);
});

const token = (claims: string) => `a.${Buffer.from(claims).toString("base64url")}.c`;

test.for([
  [token(`{"email":"zoë@example.com"}`), "zoë@example.com"],
  [token(`{"email":"zoe","https://quorva.example/email":"zoe@example.com"}`), "zoe@example.com"],
  [token(`["a@b.c"]`), ""],
  ["a.%%%.c", ""],
  ["NOAK", ""],
])("the address in %s is %j", ([text, email]) => {
  expect(emailOf(text!)).toBe(email);
  expect(claimsOf(text!)).toBeInstanceOf(Object);
});
