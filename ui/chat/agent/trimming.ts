// Keeps the agent's log small. It is only ever cut in front of a message of the person, so it stays well formed, and
// a tool's result stays JSON.
import { cut } from "../../lib/cut";
import type { AgentMessage } from "../model/agentLog";
import { parseJson } from "./tools/tool";

const kLongestText = 12_000;
const kLongestString = 300; // Inside a result that is shortened.

export function trimForStorage(log: AgentMessage[]): AgentMessage[] {
  const isTooLong = (log: AgentMessage[]) => JSON.stringify(log).length > 24_000;
  const kept = dropOldest(shortened(log, 1_500), (log) => log.length > 40 || isTooLong(log));
  return isTooLong(kept) ? shortened(kept, 400) : kept;
}

export function trimForRequest(log: AgentMessage[]): AgentMessage[] {
  const isTooLong = (log: AgentMessage[]) => new TextEncoder().encode(JSON.stringify(log)).length > 350_000;
  let kept = dropOldest(shortened(log, 24_000), (log) => log.length > 76 || isTooLong(log));
  for (const limit of [4_000, 1_000]) if (isTooLong(kept)) kept = shortened(kept, limit);
  return kept;
}

function dropOldest(log: AgentMessage[], isTooMuch: (log: AgentMessage[]) => boolean): AgentMessage[] {
  const next = log.findIndex(({ role }, place) => place > 0 && role === "user");
  return next > 0 && isTooMuch(log) ? dropOldest(log.slice(next), isTooMuch) : log;
}

function shortened(log: AgentMessage[], longestResult: number): AgentMessage[] {
  return log.map((message) => {
    if (message.content === null) return message;
    const content =
      message.role === "tool"
        ? shortResult(message.content, longestResult)
        : cut(message.content, kLongestText);
    return { ...message, content };
  });
}

function shortResult(result: string, limit: number): string {
  if (result.length <= limit) return result;
  const value = parseJson(result);
  if (value === undefined) return cut(result, limit);
  for (const cap of limit >= 10_000 ? [400, 200, 100, 50, 25, 10, 3, 0] : [10, 3, 0]) {
    const text = JSON.stringify(capped(value, cap));
    if (text.length <= limit) return text;
  }
  return JSON.stringify({ truncated: true, note: "result too long to keep" });
}

function capped(value: unknown, cap: number): unknown {
  if (typeof value === "string") return cut(value, kLongestString);
  if (Array.isArray(value)) return value.slice(0, cap).map((item) => capped(item, cap));
  if (value === null || typeof value !== "object") return value;
  const members = Object.entries(value);
  const isCut = members.some(([, member]) => Array.isArray(member) && member.length > cap);
  return {
    ...Object.fromEntries(members.map(([key, member]) => [key, capped(member, cap)])),
    ...(isCut && { truncated: true }),
  };
}
