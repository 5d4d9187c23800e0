// The door of agent/: a language model answers one message, in rounds. It talks and calls tools, which look into the
// folders that the person has opened and propose plans. No tool moves a file.
import { analytics } from "../../analytics/analytics";
import type { Agent } from "../model/agent";
import { withoutNoteMarks, type AgentMessage } from "../model/agentLog";
import type { Conversation } from "../model/conversation";
import { say, type TurnContext } from "../model/turn";
import { t } from "../words/words";
import { appNotes } from "./appNotes";
import { runRounds } from "./rounds";
import { trimForStorage } from "./trimming";

const newestTurn = new WeakMap<Conversation, TurnContext>();

export const runAgent: Agent = async (request) => {
  const { turn, sendText } = request;
  const { conversation } = turn;
  const before = conversation.agentLog;
  const stored = before ?? [];
  const addedBefore = turn.addedIds.length;
  newestTurn.set(conversation, turn);

  function keepLog(log: AgentMessage[] | undefined) {
    if (newestTurn.get(conversation) !== turn) return;
    conversation.agentLog = log && trimForStorage(log);
    turn.storeSoon();
  }

  function runFrom(earlier: AgentMessage[]) {
    const notes = appNotes(conversation, earlier, turn.home).join("\n");
    const content = [notes, withoutNoteMarks(sendText)].filter(Boolean).join("\n\n");
    const log: AgentMessage[] = [...earlier, { role: "user", content }];
    keepLog(log); // After a kill, "go on" is about this wish.
    return runRounds(request, log);
  }

  let run = await runFrom(stored);
  // A log that is damaged, or too long for the model, must not block the conversation.
  if (run.end.outcome === "fallback" && run.end.error.kind === "bad_request" && stored.length > 0)
    run = await runFrom([]);

  const { end, log, rounds, toolNames } = run;
  analytics.trackChatHomeAgentTurn(
    end.outcome,
    rounds,
    toolNames,
    "error" in end ? end.error.kind : undefined,
  );
  keepLog(end.outcome === "fallback" ? before : log);
  if (end.outcome === "fallback") return end;
  if (end.outcome === "answered" && turn.addedIds.length === addedBefore)
    say(turn, t("chatHome.engine.agent.noAnswer"));
  return end;
};
