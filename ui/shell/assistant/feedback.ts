// Feedback about a part of the window, on its way to the web service.
import { phraseIn } from "../../account/serviceAnswer";
import { askService, isServiceHere } from "../../account/webService";
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import type { SaidPhrase } from "../../generated/commands";
import { say, sayFailure } from "../../text/say";
import type { Feedback, PanelConversation } from "../../state/assistant.svelte";
import { locale, t } from "../../text/language.svelte";

const kLongestMessage = 4_000;

class Closed extends Error {}

export const doneText = () => t(isServiceHere ? "chat.feedbackDoneHere" : "chat.feedbackDone");

export async function sendFeedback(conversation: PanelConversation, feedback: Feedback, text: string) {
  const { messages } = conversation;
  const tell = (content: string) => messages.push({ role: "assistant", content });
  messages.push({ role: "user", content: text });
  conversation.loading = true;
  try {
    feedback.id ??= await begin(feedback);
    const content = [...text].slice(0, kLongestMessage).join("");
    const { reply, replyPhrase, complete } = await post(
      pathOf(feedback.id, "messages"),
      { content },
      t("chat.feedbackNotSent"),
    );
    tell(typeof reply === "string" && reply ? say(reply, replyPhrase as SaidPhrase) : doneText());
    feedback.complete = complete === true;

    const turn = messages.filter(({ role }) => role === "user").length;
    analytics.track("feedback_sent", { page: feedback.page, turn });
    if (feedback.complete) analytics.track("feedback_complete", { page: feedback.page, turns: turn });
  } catch (failure) {
    feedback.complete = failure instanceof Closed;
    tell(
      feedback.complete ? t("chat.feedbackClosed") : t("chat.errorPrefix", { error: sayFailure(failure) }),
    );
  } finally {
    conversation.loading = false;
  }
}

// Nothing depends on whether the service hears of it.
export function closeFeedback({ id, complete }: Feedback) {
  if (id && !complete) askService(pathOf(id, "close"), { method: "POST" }).catch(() => {});
}

const pathOf = (id: string, end: string) => `/api/v2/feedback/${encodeURIComponent(id)}/${end}`;

async function begin({ context }: Feedback): Promise<string> {
  const app_version = await call("plugin:app|version").catch(() => undefined);
  const about = { context, app_version, platform: "linux", locale: locale.current };
  const { id } = await post("/api/v2/feedback/", about, t("chat.feedbackNotStarted"));
  if (typeof id !== "string" && typeof id !== "number") throw t("chat.feedbackNoId");
  return String(id);
}

async function post(path: string, body: object, failureText: string): Promise<Record<string, unknown>> {
  const answer = await askService(path, { method: "POST", body: JSON.stringify(body) }).catch(() => {
    throw t("adminAccess.errorNetwork");
  });
  const said = Object(await answer.json().catch(() => null));
  if (answer.ok) return said;
  if (answer.status === 409) throw new Closed();
  if (answer.status === 401) throw t("chat.feedbackSignIn");
  if (answer.status === 429) throw t("chat.feedbackTooMany");
  const words = [said.message, said.error].find((text) => text && typeof text === "string");
  throw words ? say(words, phraseIn(said)) : `${failureText} (${answer.status})`;
}
