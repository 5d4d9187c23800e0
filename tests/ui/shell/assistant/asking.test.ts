import { beforeEach, expect, test, vi } from "vitest";
import { ask } from "../../../../ui/shell/assistant/asking";
import { assistant, resetAssistant } from "../../../../ui/state/assistant.svelte";
import { refuse, startCore } from "../../core";

vi.mock("../../../../ui/account/account.svelte", () => ({ auth: { token: "t", email: "ann@example.com" } }));

beforeEach(resetAssistant);

test("a new question ends the answer that nobody reads any more", async () => {
  let give!: (failure: unknown) => void;
  const answers = [
    () => new Promise((_, reject) => (give = reject)),
    () => {
      send("chat-token", "Second.");
      send("chat-done", null);
      return null;
    },
  ];
  const { calls, send } = startCore({
    chat_send_message_stream: () => answers.shift()!(),
    cancel_sort_task: () => give("stopped"),
    save_chat_session: () => null,
  });
  const first = ask(assistant.conversation, "First?");
  await vi.waitUntil(() => give);
  resetAssistant();
  await ask(assistant.conversation, "Second?");
  await first;
  expect(assistant.conversation.messages.map(({ content }) => content)).toEqual(["Second?", "Second."]);
  const [asked, stopped] = calls.filter(({ command }) => /^chat_send|^cancel/.test(command));
  expect(stopped!.args).toMatchObject({ taskId: (asked!.args as { taskId: string }).taskId });
});

test("what Quorva says about an answer is never told to the model as its own words", async () => {
  const replies = ["refuses", "I have sorted your files.", "", "Fine."];
  const { calls, send } = startCore({
    chat_send_message_stream() {
      const reply = replies.shift()!;
      if (reply === "refuses") return refuse("The line is dead", "llm.out_of_reach");
      send("chat-token", reply);
      send("chat-done", null);
      return null;
    },
    save_chat_session: () => null,
  });
  for (const question of ["One?", "Two?", "Hm?", "Three?"]) await ask(assistant.conversation, question);
  const said = assistant.conversation.messages.flatMap(({ content }) => content || []);
  expect(said[1]).toContain("something went wrong");
  expect(said[4]).toContain("moved no files");
  expect(said[6]).toContain("didn’t get an answer");
  const told = calls.findLast(({ command }) => command === "chat_send_message_stream")!.args as {
    messages: { content: string }[];
  };
  expect(told.messages.map(({ content }) => content)).toEqual([
    "One?",
    "Two?",
    "I have sorted your files.",
    "Hm?",
    "Three?",
  ]);
});
