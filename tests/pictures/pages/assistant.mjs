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

async function pick({ page, press, text }) {
  await press("layout.feedback");
  await page.getByText(text("chat.feedbackHint")).waitFor();
  await page.getByRole("button", { name: text("history.restoreAll") }).hover();
}

export const states = [
  { name: "assistant-welcome", path, steps: ({ press }) => press("misc.chatFab.open") },
  {
    name: "assistant-answer",
    path,
    async steps({ press }) {
      await press("layout.whatIsThisPage");
      await press("chat.rating.notHelpful");
    },
  },
  { name: "assistant-picking", path, steps: pick },
  {
    name: "assistant-feedback",
    path,
    async steps({ page, press, text }) {
      const json = {
        id: 1,
        complete: true,
        reply: "In other words",
        replyPhrase: { code: "service.feedback_stored", facts: {} },
      };
      await page.route("**/api/v2/feedback/**", (route) =>
        route.fulfill({ json, headers: { "Access-Control-Allow-Origin": "*" } }),
      );
      await pick({ page, press, text });
      await press("history.restoreAll");
      await page.getByRole("complementary").getByRole("textbox").fill("I would like to choose the day.");
      await press("chat.send");
    },
  },
  {
    name: "assistant-chats",
    path,
    async steps({ page, text }) {
      await page.getByRole("tab", { name: text("history.tabChats") }).click();
      await page.getByRole("button", { name: text("history.messageCount", { count: 2 }) }).click();
    },
  },
];
