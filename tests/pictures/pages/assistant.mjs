// The assistant's panel, feedback, and the chats in Activity.

export function answers(core) {
  const answer =
    "This is **Activity**. It lists every sort, and each can be undone here.\n\nA new one begins under [[navigate:/sort|Sort]]. See also the [[external:https://example.org/terms|Terms of Service]].";
  core.chat_send_message_stream = () => {
    core.send("chat-token", answer);
    core.send("chat-done", "1");
  };
  core.get_chat_history = () => [
    { id: "1", title: "What is this page?", pagePath: "/history", messageCount: 2, updatedAt: core.ago(5) },
    {
      id: "2",
      title: "How do I switch to local AI?",
      pagePath: "/settings",
      messageCount: 6,
      updatedAt: core.ago(3_000),
    },
  ];
  core.get_chat_conversation = () => [
    { role: "user", content: "What is this page?" },
    { role: "assistant", content: answer },
  ];
}

const path = "/history";

async function pick({ page, press }) {
  await press("Feedback");
  await page.getByText("Click anything").waitFor();
  await page.getByRole("button", { name: "Put everything back" }).hover();
}

export const states = [
  { name: "assistant-welcome", path, steps: ({ press }) => press("Open chat assistant") },
  {
    name: "assistant-answer",
    path,
    async steps({ press }) {
      await press("What is this page?");
      await press("Not helpful");
    },
  },
  { name: "assistant-picking", path, steps: pick },
  {
    name: "assistant-feedback",
    path,
    async steps({ page, press }) {
      const json = {
        id: 1,
        complete: true,
        reply: "Your feedback is stored on this computer. It was not sent to anyone.",
      };
      await page.route("**/api/v2/feedback/**", (route) =>
        route.fulfill({ json, headers: { "Access-Control-Allow-Origin": "*" } }),
      );
      await pick({ page, press });
      await press("Put everything back");
      await page.getByRole("complementary").getByRole("textbox").fill("I would like to choose the day.");
      await press("Send");
    },
  },
  {
    name: "assistant-chats",
    path,
    async steps({ page }) {
      await page.getByRole("tab", { name: "Chats" }).click();
      await page.getByRole("button", { name: /2 messages/ }).click();
    },
  },
];
