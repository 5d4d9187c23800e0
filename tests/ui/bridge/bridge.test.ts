import { beforeEach, expect, test, vi } from "vitest";
import { startCore } from "../core";

let bridge: typeof import("../../../ui/bridge/bridge");

beforeEach(async () => {
  vi.resetModules();
  bridge = await import("../../../ui/bridge/bridge");
});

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

test.for([
  ["a text", { message: "a text" }],
  [
    { kind: "not_found", path: "/a" },
    { kind: "not_found", path: "/a" },
  ],
])("a call fails with what the core sent: %j", async ([error, expected]) => {
  startCore({ save_setting: () => Promise.reject(error) });
  await expect(bridge.call("save_setting", { key: "a", value: "b" })).rejects.toMatchObject(
    expected as object,
  );
});

test("events reach every listener in the order in which they came", async () => {
  const core = startCore();
  const seen: string[] = [];
  await bridge.listen("chat-token", ({ payload }) => void seen.push(`a${payload}`));
  await bridge.listen("chat-token", ({ payload }) => void seen.push(`b${payload}`));

  core.send("chat-token", "1");
  core.send("auth-expired", null);
  core.send("chat-token", "2");

  expect(seen).toEqual(["a1", "b1", "a2", "b2"]);
});

test("a released listener hears nothing more, also of the event that is being told", async () => {
  const core = startCore();
  const seen: string[] = [];
  let release = () => {};
  await bridge.listen("chat-token", () => release());
  release = await bridge.listen("chat-token", ({ payload }) => void seen.push(payload));

  core.send("chat-token", "1");

  expect(seen).toEqual([]);
});

test("a listener that fails is logged and keeps no other from its event", async () => {
  const core = startCore();
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const seen: string[] = [];
  await bridge.listen("chat-token", () => {
    throw new Error("broken");
  });
  await bridge.listen("chat-token", () => Promise.reject(new Error("broken later")));
  await bridge.listen("chat-token", ({ payload }) => void seen.push(payload));

  core.send("chat-token", "1");

  expect(seen).toEqual(["1"]);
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
  await bridge.listen("auth-complete", ({ payload }) => payload.token);
}
