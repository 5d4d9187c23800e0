import { expect, test, vi } from "vitest";
import { StructureChoice } from "../../../../ui/pages/sort/state/structureChoice.svelte";
import { startCore } from "../../core";

test.each(["skipped", "stopped"])("a design that is %s ends in the core, too", async (how) => {
  const { calls } = startCore({ plan_sort_taxonomies: () => new Promise(() => {}), cancel_sort_task() {} });
  const idOf = (name: string) =>
    (calls.find(({ command }) => command === name)?.args as { taskId: string } | undefined)?.taskId;
  const page = new AbortController();
  const choice = new StructureChoice();
  const designed = choice.design([], "By year", page.signal);
  await vi.waitUntil(() => idOf("plan_sort_taxonomies"));

  if (how === "skipped") choice.skip();
  else page.abort();
  expect(await designed).toBeUndefined();
  await vi.waitUntil(() => idOf("cancel_sort_task"));
  expect(idOf("cancel_sort_task")).toBe(idOf("plan_sort_taxonomies"));
});
