// What a tool of the agent is. A model wrote its arguments, so they may be anything; its result is for the model to
// read, in English.
import type { Candidate } from "../../answers/find";
import type { AgentRequest } from "../../model/agent";
import type { ProgressLines } from "./progressLines";

export interface ToolEnvironment extends AgentRequest {
  lines: ProgressLines;
  hasPlanned: boolean;
  hasAskedForNames?: boolean; // Of files that a list of new names leaves out.
  // Files that the model has heard of, by their paths. Those that it has looked for by name are shown as such.
  heard: Map<string, Candidate | undefined>;
  foundIn?: string | undefined; // The folder of the newest find, also where the model doesn't hear of it.
  otherChoice?: string | undefined; // What the person has chosen in place of the folder that was asked for.
  next?: string | undefined; // What the message asks for beside the plan.
  endsWith?: "question" | "card"; // A tool sets it when the person has to act.
}

export function hear({ heard }: ToolEnvironment, path: string, candidate = heard.get(path)) {
  heard.set(path, candidate);
}

export type Arguments = Record<string, unknown>;
export type ToolResult = Record<string, unknown>;
export type Tool = (environment: ToolEnvironment, given: Arguments) => Promise<ToolResult>;

// Ends a tool early, with this as its result.
export class Declined extends Error {
  constructor(readonly result: ToolResult) {
    super("declined");
  }
}

export const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

// Undefined when it is no JSON.
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

// "2026-03-04"
export function localDay(date: Date): string {
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, "0"))
    .join("-");
}
