import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva } from "./quorva";

const question = { token: "", messages: [{ role: "user", content: "Where is Sort?" }], currentPage: "/" };

test("with only Ollama on this computer, it answers at every start, also after a kill in mid-answer", async () => {
  const models = await startModelServer();
  const home = makeHome();
  const first = await startQuorva(home);
  await first.call("save_setting", { key: "llm_strategy", value: "ollama" });
  await first.call("save_chat_session", { conversationId: "a", title: "Sort", messages: question.messages });
  await first.quit();

  await models.play([{ text: ["On ", "the left."], end: "silence" }, { text: "On the left." }]);
  const second = await startQuorva(home, { endpoints: models.endpoints });
  void second.call("chat_send_message_stream", question);
  while (models.requests().length === 0) await sleep(10);
  second.kill();

  const third = await startQuorva(home, { endpoints: models.endpoints });
  expect(await third.call("chat_send_message", question)).toBe("On the left.");
  expect(await third.call("get_chat_history", {})).toMatchObject([{ id: "a", title: "Sort" }]);
  expect(new Set(models.requests().map(({ role }) => role))).toEqual(new Set(["ollama"]));
});
