import { beforeEach, expect, test, vi } from "vitest";
import type { TrialCountProgress } from "../../ui/generated/commands";
import { startCore } from "./core";

let bridge: typeof import("../../ui/bridge/bridge");

beforeEach(async () => {
  vi.resetModules();
  bridge = await import("../../ui/bridge/bridge");
});

const progress = (files: number): TrialCountProgress => ({ taskId: "1", files, folder: "/home" });

test("answers come back to their own calls, in whatever order", async () => {
  const answer: Record<string, (value: string) => void> = {};
  startCore({ get_setting: ({ key }: { key: string }) => new Promise((resolve) => (answer[key] = resolve)) });

  const first = bridge.call("get_setting", { key: "first" });
  const second = bridge.call("get_setting", { key: "second" });
  await vi.waitFor(() => expect(Object.keys(answer)).toHaveLength(2));
  answer["second"]!("2");
  answer["first"]!("1");

  expect(await Promise.all([first, second])).toEqual(["1", "2"]);
});

test.for([["a text"], [{ kind: "not_found", path: "/a" }]])(
  "a call fails with what the core sent: %j",
  async ([error]) => {
    startCore({ save_setting: () => Promise.reject(error) });
    await expect(bridge.call("save_setting", { key: "a", value: "b" })).rejects.toEqual(error);
  },
);

test("events reach every listener in the order in which they came", async () => {
  const core = startCore();
  const seen: string[] = [];
  await bridge.listen("trial-count-progress", ({ payload }) => void seen.push(`a${payload.files}`));
  await bridge.listen("trial-count-progress", ({ payload }) => void seen.push(`b${payload.files}`));

  core.send("trial-count-progress", progress(1));
  core.send("auth-expired", null);
  core.send("trial-count-progress", progress(2));

  expect(seen).toEqual(["a1", "b1", "a2", "b2"]);
});

test("a released listener hears nothing more, also of the event that is being told", async () => {
  const core = startCore();
  const seen: number[] = [];
  let release = () => {};
  await bridge.listen("trial-count-progress", () => release());
  release = await bridge.listen("trial-count-progress", ({ payload }) => void seen.push(payload.files));

  core.send("trial-count-progress", progress(1));

  expect(seen).toEqual([]);
});

test("a listener that fails is logged and keeps no other from its event", async () => {
  const core = startCore();
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const seen: number[] = [];
  await bridge.listen("trial-count-progress", () => {
    throw new Error("broken");
  });
  await bridge.listen("trial-count-progress", () => Promise.reject(new Error("broken later")));
  await bridge.listen("trial-count-progress", ({ payload }) => void seen.push(payload.files));

  core.send("trial-count-progress", progress(1));

  expect(seen).toEqual([1]);
  await vi.waitFor(() => expect(log).toHaveBeenCalledTimes(2));
});

// Never run: `npm run check` fails when one of these mistakes goes unnoticed.
export async function mistakes() {
  // @ts-expect-error no such command
  await bridge.call("get_settings", { key: "a" });
  // @ts-expect-error no such argument
  await bridge.call("get_setting", { name: "a" });
  // @ts-expect-error an argument is missing
  await bridge.call("save_setting", { key: "a" });
  // @ts-expect-error all arguments are missing
  await bridge.call("get_setting");
  // @ts-expect-error it takes none
  await bridge.call("get_os_info", { key: "a" });
  // @ts-expect-error no such event
  await bridge.listen("sort-progres", () => {});
  // @ts-expect-error no such field
  await bridge.listen("trial-count-progress", ({ payload }) => payload.count);
}
