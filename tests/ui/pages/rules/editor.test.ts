import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import type { Rule } from "../../../../ui/generated/commands";
import { Editor } from "../../../../ui/pages/rules/editor/editor.svelte";
import { Trial } from "../../../../ui/pages/rules/editor/trial.svelte";
import EditorPage from "../../../../ui/pages/rules/EditorPage.svelte";
import { loadIncludeSubfolders } from "../../../../ui/rules/runScope.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { startCore } from "../../core";
import { storedRule } from "./rule";

Element.prototype.scrollIntoView = () => {};

const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }));

test("a rule that failed to load cannot be saved over, and a save keeps what has no control", async () => {
  const hidden = { scopeGlobPattern: "in/**", elseRuleId: "other", triggerType: "on_change", priority: -5 };
  let isLocked = true;
  const core = startCore({
    get_setting: () => null,
    get_rule: () => (isLocked ? Promise.reject("database is locked") : storedRule(hidden)),
    update_rule: ({ rule }: { rule: Rule }) => ({ rule, warnings: [] }),
  });
  navigate("/automations/create?edit=papers&prompt=ignored");
  render(EditorPage);
  await screen.findByText("Failed to load rule: database is locked");
  expect(screen.queryByRole("button", { name: /^Save/ })).toBeNull();

  isLocked = false;
  await press("Try again");
  await press("Save Changes");
  await screen.findByText("Rule saved");
  expect(core.calls.find(({ command }) => command === "update_rule")?.args).toMatchObject({
    rule: storedRule(hidden),
  });
});

test("further rules of one request are shown before they are saved with the first one's settings", async () => {
  const images = storedRule({
    name: "Images",
    actions: [{ ...storedRule().actions[0]!, params: { to: "Pictures" } }],
  });
  const saved: Rule[] = [];
  startCore({
    get_setting: () => null,
    generate_rule_from_prompt: () => ({
      success: true,
      rules: [{ ...storedRule(), trigger_type: "on_change" }, images],
    }),
    create_rule: ({ rule }: { rule: Rule }) => ({
      rule: { ...rule, id: `${saved.push(rule)}` },
      warnings: [],
    }),
  });
  navigate("/automations/create?prompt=By%20kind&folder=%2Fin");
  render(EditorPage);
  await press("Generate Rule");
  await screen.findByText("Pictures");
  await press("Save Rule");
  await screen.findByText("Rule saved");
  const shared = { id: null, triggerType: "on_change", scopeFolderPath: "/in" };
  expect(saved).toMatchObject([
    { name: "Papers", ...shared },
    { name: "Images", ...shared },
  ]);
});

test("a preview that comes after an edit is not shown", async () => {
  const editor = new Editor("papers", { prompt: "", folder: "" });
  const trial = Object.assign(new Trial(editor), { folder: "/in", files: ["/in/a.pdf"] });
  let isEdited = true;
  startCore({
    get_setting: () => null,
    get_rule: () => storedRule(),
    execute_rule_draft_dry_run() {
      if (isEdited) trial.dropPreview();
      return { filesMatched: 1 };
    },
  });
  await Promise.all([editor.load(), loadIncludeSubfolders()]);
  await trial.previewDraft();
  expect(trial.preview).toBeNull();
  isEdited = false;
  await trial.previewDraft();
  expect(trial.preview).not.toBeNull();
});
