import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import { homeChat } from "../../../../ui/chat/homeChat";
import ChatsTab from "../../../../ui/pages/history/ChatsTab.svelte";
import { navigate, route } from "../../../../ui/state/router.svelte";
import { click } from "../../click";
import { startCore } from "../../core";

test("chats of the home page stand beside the assistant's, and are read, continued and deleted there", async () => {
  startCore({
    "plugin:path|resolve_directory": () => "/home/ann",
    get_chat_history: () => [
      { id: "p", title: "What is a rule?", updatedAt: "2026-01-01", messageCount: 2, pagePath: "/history" },
    ],
  });
  navigate("/history");
  await homeChat.send("what can you do?");
  homeChat.newChat();
  const nameOfPage = (path: string) => (path === "/history" ? "Activity" : "");
  render(ChatsTab, { context: new Map([["pageName", nameOfPage]]) });
  await screen.findByText("What is a rule?");
  screen.getByText(/ · 2 messages · Activity$/);
  const [chat] = homeChat.conversations;
  const open = async () => click(await screen.findByRole("button", { name: new RegExp(chat!.title, "i") }));
  await open();
  await screen.findByText("what can you do?", { selector: "dd" });
  await click(screen.getByRole("button", { name: "Continue conversation" }));
  expect([route.path, homeChat.active?.id]).toEqual(["/", chat!.id]);
  await click(screen.getByRole("button", { name: "Delete conversation" }));
  await waitFor(() => expect(screen.queryAllByText("what can you do?", { selector: "dd" })).toEqual([]));
  expect(homeChat.conversations).toEqual([]);
  screen.getByText("What is a rule?");
});
