// The agent's loop: ask the model, run the tools that it calls, tell it their results. Every call gets its answer in
// the log, also one that was never run; the service refuses a log in which one has none.
import { folderOf, nameOf } from "../../lib/paths";
import { visible } from "../../lib/visibleText";
import type { AgentEnd, AgentRequest } from "../model/agent";
import type { AgentMessage, ToolCall } from "../model/agentLog";
import { cardOf } from "../model/blocks";
import { lastAnswer, type Conversation } from "../model/conversation";
import { say } from "../model/turn";
import { askToGoOn } from "../plans/live/cards";
import { changeCard } from "../plans/live/registry";
import { plainText } from "../words/plainText";
import { t } from "../words/words";
import { askAgent } from "./service";
import { hideHome } from "../model/hideHome";
import { showNamedFiles } from "./tools/lookUp";
import { ProgressLines } from "./tools/progressLines";
import { cleanFolderText } from "./tools/scope";
import { parseJson, textOf, type ToolEnvironment, type ToolResult } from "./tools/tool";
import { isTool, runTool } from "./tools/tools";
import { trimForRequest } from "./trimming";

const kMostRounds = 8;
const kSkipped = { skipped: true, message: "Not run: the turn ended there, waiting for the person." };
const kStopped = { stopped: true, message: "The person pressed Stop before this ran." };

export async function runRounds(request: AgentRequest, log: AgentMessage[]) {
  const { turn } = request;
  const environment: ToolEnvironment = {
    ...request,
    lines: new ProgressLines(turn),
    hasPlanned: false,
    heard: new Map(),
    foundIn: foundBefore(turn.conversation),
  };
  const toolNames: string[] = [];
  let rounds = 0;

  async function round(): Promise<AgentEnd | undefined> {
    ++rounds;
    const reply = await askAgent(trimForRequest(log), turn, request.model);
    if (turn.signal.aborted) return { outcome: "stopped" };
    if ("error" in reply) return { outcome: rounds === 1 ? "fallback" : "failed", error: reply.error };

    const calls = withUniqueIds(reply.calls, rounds);
    const content = reply.content?.trim() || null;
    if (content || calls.length > 0)
      log.push({ role: "assistant", content, ...(calls.length > 0 && { tool_calls: calls }) });
    say(turn, visible(plainText(content ?? "")));
    showNamedFiles(environment, content ?? "", calls.length === 0);
    if (calls.length === 0) return { outcome: environment.hasPlanned ? "no_plan" : "answered" };

    for (const call of calls)
      log.push({ role: "tool", tool_call_id: call.id, content: written(await answer(call), turn.home) });
    if (environment.endsWith) return { outcome: environment.endsWith };
    return turn.signal.aborted ? { outcome: "stopped" } : undefined;
  }

  async function answer({ function: called }: ToolCall): Promise<ToolResult> {
    if (environment.endsWith) {
      const given = Object(parseJson(called.arguments));
      const [folder, wish] = [nameOf(cleanFolderText(textOf(given.folder))), textOf(given.instruction)];
      if (wish || (folder && folder !== turn.conversation.folder?.name))
        environment.next ??= [folder, wish].filter(Boolean).join(": ");
      return kSkipped;
    }
    if (turn.signal.aborted) return kStopped;
    toolNames.push(isTool(called.name) ? called.name : "unknown"); // An invented name may hold anything.
    return runTool(environment, called.name, called.arguments);
  }

  // A message gets one plan. What else it asked for isn't forgotten.
  function offerNext(wish: string) {
    const card = turn.addedIds.findLast((id) => cardOf(turn.get(id))?.status === "ready");
    if (!card) return askToGoOn(turn, wish);
    changeCard(turn, card, { next: wish });
    say(turn, t("chatHome.engine.sort.nextWish", { wish }));
  }

  let end: AgentEnd | undefined;
  while (!end && rounds < kMostRounds) end = await round();
  if (!end) say(turn, t("chatHome.engine.agent.roundCap"));
  end ??= { outcome: "round_cap" };
  if (end.outcome === "round_cap" || end.outcome === "failed") showNamedFiles(environment, "", true);
  if (end.outcome === "card" && environment.next) offerNext(environment.next);
  environment.lines.close(end.outcome === "stopped" || end.outcome === "failed" ? end.outcome : "done");
  return { end, log, rounds, toolNames };
}

// "Put them into one folder", after an answer that showed files.
function foundBefore(conversation: Conversation): string | undefined {
  const files = lastAnswer(conversation).flatMap((block) => (block.kind === "files" ? block.files : []));
  return files[0] && folderOf(files[0].path);
}

function written(result: ToolResult, home: string): string {
  return JSON.stringify(result, (_, value) => (typeof value === "string" ? hideHome(value, home) : value));
}

function withUniqueIds(calls: ToolCall[], round: number): ToolCall[] {
  const taken = new Set<string>();
  return calls.map((call, index) => {
    let id = call.id || `call_${round}_${index}`;
    while (taken.has(id)) id += `_${index}`;
    taken.add(id);
    return { ...call, id };
  });
}
