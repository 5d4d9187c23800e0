import { afterEach, expect, test, vi } from "vitest";
import { watchModel, type PlanRequest } from "../../../../ui/pages/sort/state/planner";
import { Work } from "../../../../ui/pages/sort/state/work.svelte";
import { PlanReader, watchAnswer } from "../../../../ui/pages/sort/logic/planStream";
import { startCore } from "../../core";

afterEach(() => void vi.unstubAllGlobals());

const kPlan = JSON.stringify({
  newFolders: ["A"],
  sorting_plan: [
    { file: 'a "1".txt', target_folder: "A", reason: "It has a } in it" },
    { file: "b\\{.txt", targetFolder: "B", source_path: "/in/b" },
  ],
});

// An answer whose pieces arrive one by one.
function answer(pieces: string[], ok = true) {
  startCore({ get_or_create_device_id: () => "d" });
  const body = new ReadableStream<Uint8Array>({
    start(stream) {
      for (const piece of pieces) stream.enqueue(new TextEncoder().encode(piece));
      stream.close();
    },
  });
  vi.stubGlobal("fetch", () => Promise.resolve({ ok, body }));
  const feeds: number[] = [];
  const text = watchAnswer({}, new AbortController().signal, (feed) => feeds.push(feed.length));
  return { text, feeds };
}

const tell = (message: object) => `data: ${JSON.stringify(message)}\n\n`;
const tokens = kPlan.match(/.{1,7}/gs)!.map((token) => tell({ token }));

test("rows are shown as soon as they are written", () => {
  const reader = new PlanReader();
  const seen = [...kPlan].map((character) => reader.add(character) && reader.feed.at(-1)).filter(Boolean);
  expect(seen).toEqual([
    { file: 'a "1".txt', target: "A" },
    { file: "b\\{.txt", target: "B" },
  ]);
});

const done = (result: object) => tell({ done: true, result });

test.each([
  ["tells its end", [...tokens, tell({ written: true }), done({ is: "late" })], kPlan],
  ["ends with the whole plan", [...tokens, done({ is: "another" })], kPlan],
  ["only has the whole plan", [done({ newFolders: [] })], '{"newFolders":[]}'],
  ["just ends", tokens, kPlan],
  ["is cut anywhere", tokens.join("").match(/.{1,5}/gs)!, kPlan],
])("a stream that %s gives the answer", async (_, pieces, written) => {
  const { text, feeds } = answer(pieces);
  expect(await text).toBe(written);
  expect(feeds).toEqual(written === kPlan ? [1, 2] : []);
});

test.each([
  ["an error", [...tokens, tell({ error: "busy" })], true],
  ["silence", [], true],
  ["a refusal", tokens, false],
])("%s gives none", async (_, pieces, ok) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(await answer(pieces, ok).text).toBeUndefined();
});

test("the service is told which clients have a folder, and that a wish is about some files", async () => {
  startCore({ get_or_create_device_id: () => "d", list_folder_tree: () => ["Clients", "Clients/Weber"] });
  const fetch = vi.fn((_: string, __: RequestInit) => Promise.resolve({ ok: false }));
  vi.stubGlobal("fetch", fetch);
  const constraint = { allowed_folders: ["Clients/{Client}"], strict_subfolder_match: false };
  const request = { files: [], folder: "/in", prompt: "", constraint, isScoped: true };
  const work = new Work();
  await work.run(async () => void (await watchModel(request as unknown as PlanRequest, work)));
  expect(JSON.parse(fetch.mock.calls[0]![1].body as string)).toMatchObject({
    allowed_folders: ["Clients/{Client}"],
    existing_folders: ["Clients", "Clients/Weber"],
    scoped: true,
  });
});
