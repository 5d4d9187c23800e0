// Questions about Quorva itself, and the way to the editor of rules.
import { auth } from "../../account/account.svelte";
import { call } from "../../bridge/bridge";
import { runTask } from "../../bridge/runTask";
import type { ChatMessage } from "../../generated/commands";
import { modelTrouble } from "../../plan/recovery";
import { newRuleAddress } from "../../rules/newRuleAddress";
import { ai } from "../../state/ai.svelte";
import { pageHelpOf } from "../../state/pageHelp";
import { navigate } from "../../state/router.svelte";
import type { RuleCard } from "../model/blocks";
import { wordsOf, type Conversation } from "../model/conversation";
import { follow, say, sayError, Stopped, untilStopped, type TurnContext } from "../model/turn";
import { plainText } from "../words/plainText";
import { t } from "../words/words";

export async function askHelp(
  turn: TurnContext,
  question: string,
  history = helpHistory(turn.conversation),
): Promise<void> {
  const again = (turn: TurnContext) => askHelp(turn, question, history);
  turn.setMessagePrefix("mh");
  const { token } = auth;
  if (!token) return sayError(turn, t("chatHome.engine.help.signedOut"), again);

  // Whoever chose another engine has not agreed to have their earlier words sent along.
  const settings = await untilStopped(
    turn,
    call("get_llm_settings").catch(() => undefined),
  );
  const messages = [...(settings?.strategy === "cloud" ? history : []), { role: "user", content: question }];
  const asking = runTask("chat_send_message", {
    token,
    messages,
    currentPage: "/",
    pageContext: pageHelpOf("/").description,
  });
  const answer = await follow(turn, asking).then(plainText, (failure) => {
    if (failure instanceof Stopped) throw failure;
    return { error: modelTrouble(failure) };
  });
  if (typeof answer !== "string") return sayError(turn, t("chatHome.engine.help.failed", answer), again);
  if (!answer) return sayError(turn, t("chatHome.engine.help.empty"), again);
  // Then the answer only tells that there is no model.
  const told = turn.addedIds.flatMap((id) => turn.get(id) ?? []).map(wordsOf);
  const texts = ai.lacksModel ? [t("chatHome.engine.agent.simpleMode"), answer] : [answer];
  say(turn, ...texts.filter((text) => !told.includes(text)));
}

// The earlier questions and answers, without the one that is being asked.
function helpHistory({ messages }: Conversation): ChatMessage[] {
  const earlier = messages.slice(
    0,
    messages.findLastIndex(({ role }) => role === "user"),
  );
  const told = earlier
    .filter(({ id }) => /^[um]h_/.test(id))
    .map((message) => {
      if (message.role !== "assistant") return { role: "user", content: message.text };
      const texts = message.blocks.flatMap((block) =>
        block.kind === "text" && !block.tone ? [block.text] : [],
      );
      return { role: "assistant", content: texts.join("\n") };
    });
  return told.filter(({ content }) => content).slice(-10);
}

export function openRuleBuilder({ plainWords, draftId, alsoIn, isOnce }: RuleCard) {
  const folder = /\|(.+)/s.exec(draftId)?.[1];
  const prompt = plainWords.charAt(0).toUpperCase() + plainWords.slice(1);
  navigate(newRuleAddress({ prompt, folder, alsoIn, isOnce }));
}
