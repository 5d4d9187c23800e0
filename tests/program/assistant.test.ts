// The assistant's panel and feedback, on the real program and its service, with a scripted model.
import { spawnSync } from "node:child_process";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, startSignedIn } from "./quorva";
import { press } from "./sorting";

const newProfile = useBrowser();

async function start(script: ModelReply[]) {
  const models = await startModelServer();
  await models.play(script.map((reply) => ({ path: "/api/generate", ...reply })));
  const home = makeHome();
  const quorva = await startSignedIn(home, { endpoints: models.endpoints });
  const window = await (await newProfile()).newPage();
  await window.goto(quorva.url);
  await window.getByRole("link", { name: "Activity" }).click();
  const panel = window.getByRole("complementary");
  async function type(text: string) {
    await panel.getByRole("textbox").fill(text);
    await window.keyboard.press("Enter");
  }
  const isStored = (text: string) =>
    spawnSync("grep", ["-rq", "--include=service.db*", text, home]).status === 0;
  return { quorva, window, panel, type, isStored };
}

test("it answers, ends on a failure, can be rated, and goes on from Activity", async () => {
  const { quorva, window, panel, type, isStored } = await start([
    { text: "It is <b>Activity</b>. See [[navigate:/settings?x=1#ai|the AI]]." },
    { status: 500, body: '{"error": "model requires more memory"}' },
    { contains: "It is <b>", text: "Still here." },
  ]);
  await press(window, "What is this?");
  await panel.getByText("It is <b>Activity</b>.").waitFor();
  expect(await panel.getByRole("link").getAttribute("href")).toBe("/settings#ai");
  await press(window, "Not helpful");
  await press(window, "Too pushy");
  await expect.poll(() => isStored("too-pushy")).toBe(true);

  await type("And now?");
  await panel.getByText("The provider says: “model requires more memory”").waitFor();
  await panel.getByRole("button", { name: "New chat" }).click();

  await window.getByRole("tab", { name: "Chats" }).click();
  await window.getByRole("button", { name: /2 messages/ }).click();
  await press(window, "Continue conversation");
  await type("Are you there?");
  await panel.getByText("Still here.").waitFor();
  await window.getByRole("button", { name: /4 messages/ }).waitFor();
  await window.keyboard.press("Escape");
  await press(window, "Delete conversation");
  await window.getByText("No chat history yet").waitFor();
  expect(await quorva.call("get_chat_history", {})).toEqual([]);
});

test("nothing of an abandoned answer gets into the next one", async () => {
  const { window, panel } = await start([
    { text: Array(20).fill("old "), pause: 100 },
    { text: "The new answer." },
  ]);
  await press(window, "What is this?");
  await panel.getByText("old").waitFor();
  await press(window, "What is this page?");
  await panel.getByRole("button", { name: "Not helpful" }).waitFor();
  expect(await panel.getByRole("paragraph").allInnerTexts()).toEqual([
    "What is this page?",
    "The new answer.",
  ]);
});

test("picking a part for feedback does not press it, and the page says where the feedback went", async () => {
  const { window, panel, type, isStored } = await start([]);
  const chats = window.getByRole("tab", { name: "Chats" });
  for (const pick of [() => chats.click(), () => chats.press("Enter")]) {
    await press(window, "Feedback");
    await window.getByText("Click anything").waitFor();
    await pick();
    await panel.getByText("You picked “Chats” on Activity.").waitFor();
    expect(await chats.getAttribute("aria-selected")).toBe("false");
    await type("Too small");
    await panel.getByText("It was not sent to anyone.").waitFor();
    await panel.getByText("Saved on this computer.").waitFor();
    await window.keyboard.press("Escape");
  }
  expect(isStored("Too small")).toBe(true);
});
