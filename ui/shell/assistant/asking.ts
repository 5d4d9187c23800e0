// A question to the assistant, and its answer piece by piece.
import { auth } from "../../account/account.svelte";
import { call, listen, type ArgsOf } from "../../bridge/bridge";
import { runTask } from "../../bridge/runTask";
import { claimsToHaveMoved } from "../../chat/requests/claims";
import { modelTrouble } from "../../plan/recovery";
import { assistant, noteSaved, type PanelConversation } from "../../state/assistant.svelte";
import { pageHelpOf } from "../../state/pageHelp";
import { route } from "../../state/router.svelte";
import { t } from "../../text/language.svelte";

const kLongestTitle = 60;

// The events of a stream do not tell whose they are, so one stream waits for the end of the other. A new question ends
// an answer that nobody reads any more: on a slow model that takes minutes.
let lastStream: Promise<unknown> = Promise.resolve();
let stopLast = () => {};

export async function ask(conversation: PanelConversation, question: string) {
  const { messages } = conversation;
  const currentPage = route.path;
  messages.push({ role: "user", content: question });
  conversation.loading = true;
  try {
    const { token } = auth;
    if (!token) throw t("chat.notAuthenticated");
    const args = {
      token,
      messages: said(conversation),
      currentPage,
      pageContext: pageHelpOf(currentPage).description,
    };
    messages.push({ role: "assistant", content: "" });
    const answer = messages.at(-1)!;
    const isWanted = () => assistant.conversation === conversation;
    stopLast();
    const streamed = lastStream.then(() =>
      isWanted() ? stream(args, (piece) => (answer.content += piece)) : undefined,
    );
    lastStream = streamed.catch(() => {});
    answer.serverId = await streamed;
    if (isWanted() && !answer.content.trim())
      messages.push({ role: "assistant", content: t("chatHome.engine.help.empty"), isNotice: true });
    if (claimsToHaveMoved(answer.content))
      messages.push({ role: "assistant", content: t("chat.movesNothing"), isNotice: true });
    if (isWanted()) void save(conversation, currentPage);
  } catch (failure) {
    messages.push({
      role: "assistant",
      content: t("chat.errorPrefix", { error: modelTrouble(failure) }),
      isNotice: true,
    });
  } finally {
    conversation.loading = false;
  }
}

function said({ messages }: PanelConversation) {
  return messages
    .filter(({ content, isNotice }) => content && !isNotice)
    .map(({ role, content }) => ({ role, content }));
}

// Answers the service's id of the answer. The event at its end, or the command's failure ends it.
async function stream(
  args: Omit<ArgsOf<"chat_send_message_stream">, "taskId">,
  hear: (piece: string) => void,
) {
  let succeed!: (id: string | undefined) => void;
  let fail!: (failure: unknown) => void;
  const end = new Promise<string | undefined>((resolve, reject) => ([succeed, fail] = [resolve, reject]));
  const releases = await Promise.all([
    listen("chat-token", ({ payload }) => hear(payload)),
    listen("chat-done", ({ payload }) => succeed(payload ?? undefined)),
  ]);
  const task = runTask("chat_send_message_stream", args);
  task.result.catch(fail);
  stopLast = () => void task.stop().catch((failure) => console.warn("[assistant] stop failed:", failure));
  return end.finally(() => releases.forEach((release) => release()));
}

async function save(conversation: PanelConversation, pagePath: string) {
  const messages = said(conversation);
  const question = messages.find(({ role }) => role === "user")?.content ?? "Chat";
  const title = [...question].slice(0, kLongestTitle).join("");
  const conversationId = (conversation.id ??= crypto.randomUUID());
  await call("save_chat_session", { conversationId, title, pagePath, messages }).then(noteSaved, (failure) =>
    console.warn("[assistant] the conversation is not saved:", failure),
  );
}
