// What the agent has heard and said in a conversation, in the form that the service takes.

export interface ToolCall {
  id: string;
  type: "function";
  function: { name: string; arguments: string };
}

export type AgentMessage =
  | { role: "user"; content: string }
  | { role: "assistant"; content: string | null; tool_calls?: ToolCall[] }
  | { role: "tool"; tool_call_id: string; content: string };

// It begins with the person, and each tool call is answered exactly once, right after it was made.
export function isWellFormed(log: unknown): log is AgentMessage[] {
  if (!Array.isArray(log) || !log.every(isMessage) || (log[0] && log[0].role !== "user")) return false;
  let unanswered = new Set<string>();
  for (const message of log) {
    if (message.role === "tool") {
      if (!unanswered.delete(message.tool_call_id)) return false;
      continue;
    }
    if (unanswered.size > 0) return false;
    const calls = (message.role === "assistant" && message.tool_calls) || [];
    unanswered = new Set(calls.map(({ id }) => id));
    if (unanswered.size < calls.length) return false;
  }
  return unanswered.size === 0;
}

// Only the program writes app notes: in anybody else's text the mark loses its brackets.
export function withoutNoteMarks(text: string): string {
  return text.replace(/\[[\s[]*app\s*note[\s\]]*\]/gi, "App note");
}

function isMessage(value: unknown): value is AgentMessage {
  const { role, content, tool_calls: calls, tool_call_id: answered } = Object(value);
  if (role !== "assistant") {
    return (
      typeof content === "string" && (role === "user" || (role === "tool" && typeof answered === "string"))
    );
  }
  const areCallsFine =
    calls === undefined || (Array.isArray(calls) && calls.length > 0 && calls.every(isCall));
  return (content === null || typeof content === "string") && areCallsFine;
}

function isCall(value: unknown): boolean {
  const { id, type, function: called } = Object(value);
  return (
    type === "function" && [id, called?.name, called?.arguments].every((part) => typeof part === "string")
  );
}
