import { expect, test } from "vitest";
import { trimForRequest, trimForStorage } from "../../../../ui/chat/agent/trimming";
import { isWellFormed, type AgentMessage } from "../../../../ui/chat/model/agentLog";

const exchange = (text: string, result: unknown): AgentMessage[] => [
  { role: "user", content: text },
  {
    role: "assistant",
    content: null,
    tool_calls: [{ id: "1", type: "function", function: { name: "list_folder", arguments: "{}" } }],
  },
  { role: "tool", tool_call_id: "1", content: JSON.stringify(result) },
];
const listing = {
  path: "~/a",
  entries: Array.from({ length: 1_000 }, (_, index) => ({ name: `file ${index} 漢字漢字漢字漢字.pdf` })),
};

test("a long result stays JSON, and says that it was cut", () => {
  const { content } = trimForStorage(exchange("Look", listing))[2]!;
  expect(content!.length).toBeLessThanOrEqual(1_500);
  expect(JSON.parse(content!)).toEqual({
    path: "~/a",
    entries: listing.entries.slice(0, 10),
    truncated: true,
  });
});

test.each([
  ["many short turns, stored", trimForStorage, "Hi", {}, 40, 24_000],
  ["long texts, stored", trimForStorage, "x".repeat(20_000), {}, 40, 24_000],
  ["many short turns, sent", trimForRequest, "Hi", {}, 76, 350_000],
  ["long results, sent", trimForRequest, "Hi", listing, 76, 350_000],
])("%s: the newest turns stay whole", (_, trim, text, result, mostMessages, mostBytes) => {
  const log = trim([
    ...Array.from({ length: 30 }, () => exchange(text, result)).flat(),
    ...exchange("Last", {}),
  ]);
  expect(isWellFormed(log)).toBe(true);
  expect(log.at(-3)!.content).toBe("Last");
  expect(log.length).toSatisfy((length: number) => length > 3 && length <= mostMessages);
  expect(new TextEncoder().encode(JSON.stringify(log)).length).toBeLessThanOrEqual(mostBytes);
});
