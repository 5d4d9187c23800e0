// A conversation of the home chat, and the ways to look into it.
import { inWords } from "../words/when";
import type { AgentMessage } from "./agentLog";
import { cardOf, type ChatBlock, type Folder } from "./blocks";

// The id of a message tells where it came from. "u": typed; "uh": typed, and a question for the help; "ua": an
// answer by a pressed option; "e": a pressed button; "m": an answer; "mh": an answer of the help.
type HomeChatMessage = { id: string; at: number } & (
  { role: "user" | "event"; text: string } | { role: "assistant"; blocks: ChatBlock[] }
);

export interface Conversation {
  id: string;
  title: string;
  createdAt: number;
  updatedAt: number;
  folder: Folder | null;
  account?: string | undefined; // The address of its owner, in lower case.
  messages: HomeChatMessage[];
  agentLog?: AgentMessage[] | undefined;
  confirmed?: string[]; // Folders that the person chose in the picker or pressed.
  waiting?: string[]; // What was sent while an answer was worked on.
  isAnswering?: boolean; // Still so after a start: a kill has cut that answer off.
}

// What was said, for whoever reads it again. Of a card its title is left.
export function transcriptOf({ messages }: Conversation): { role: string; content: string }[] {
  return messages
    .filter(({ role }) => role !== "event")
    .map((message) => ({
      role: message.role,
      content:
        message.role === "assistant"
          ? inWords(message.blocks.map(wordsOf).filter(Boolean).join("\n"))
          : message.text,
    }))
    .filter(({ content }) => content);
}

export function wordsOf(block: ChatBlock): string {
  if (block.kind === "text") return block.text;
  if (block.kind === "error") return block.error.text;
  if (block.kind === "question") return block.question.prompt;
  if (block.kind === "undoResult") return `${block.undoResult.title}. ${block.undoResult.detail}`;
  if (block.kind === "undoList")
    return block.undoList.items.map(({ title, detail }) => `${title}, ${detail}`).join("\n");
  if (block.kind === "files") return block.files.map(({ name }) => name).join(", ");
  if (block.kind === "rule") return block.rule.title;
  return cardOf(block)?.title ?? "";
}

export const kFolderQuestion = "folder";
export const kAgentQuestion = "agent_ask";

let counter = 0;

export function newId(prefix: string): string {
  counter = (counter + 1) % 1_000_000;
  const random = crypto.randomUUID().replaceAll("-", "").slice(0, 10);
  return `${prefix}_${Date.now().toString(36)}${counter.toString(36)}${random}`;
}

// The newest first: what is looked for nearly always stands at the end.
export function* blocksOf({ messages }: Conversation): Generator<ChatBlock> {
  for (let place = messages.length - 1; place >= 0; --place) {
    const message = messages[place]!;
    if (message.role === "assistant") yield* message.blocks.toReversed();
  }
}

// Each typed message closes the agent's questions before it, so open ones stand among these.
export function blocksSinceTyped({ messages }: Conversation): ChatBlock[] {
  const typed = messages.findLastIndex(isTyped);
  return messages.slice(typed + 1).flatMap((message) => (message.role === "assistant" ? message.blocks : []));
}

function isTyped({ role, id }: HomeChatMessage): boolean {
  return role === "user" && !id.startsWith("ua_");
}

export function findBlock(conversation: Conversation, id: string): ChatBlock | undefined {
  for (const block of blocksOf(conversation)) if (block.id === id) return block;
  return undefined;
}

export function hasSaid(conversation: Conversation, text: string): boolean {
  for (const block of blocksOf(conversation)) if (block.kind === "text" && block.text === text) return true;
  return false;
}

export function lastAnswer(conversation: Conversation | undefined): readonly ChatBlock[] {
  return conversation?.messages.findLast((message) => message.role === "assistant")?.blocks ?? [];
}

export function readyCards(conversation: Conversation) {
  return [...blocksOf(conversation)].filter((block) => cardOf(block)?.status === "ready");
}

export function openQuestions(blocks: Iterable<ChatBlock>, questionId: string) {
  return [...blocks]
    .filter((block) => block.kind === "question")
    .filter(({ question }) => question.questionId === questionId && !question.answerId);
}

// What the person typed, oldest first; only what stands before a block, if one is named.
export function typedTexts({ messages }: Conversation, beforeBlock?: string): string[] {
  const texts: string[] = [];
  for (const message of messages) {
    if (message.role === "assistant" && message.blocks.some(({ id }) => id === beforeBlock)) break;
    if (message.role === "user" && !message.id.startsWith("ua_")) texts.push(message.text);
  }
  return texts;
}

// What the person has said of a folder's files since any have moved, or the talk was of something else.
export function wordsAbout({ messages }: Conversation, { path }: Folder): string[] {
  const isOther = (block: ChatBlock) => {
    const card = cardOf(block);
    if (card) return card.applied !== undefined || card.folder?.path !== path;
    return ["undoList", "undoResult", "files", "rule"].includes(block.kind);
  };
  const before = messages.findLastIndex(
    (message) => message.role === "assistant" && message.blocks.some(isOther),
  );
  return messages.slice(before + 1).flatMap((message) => (message.role === "user" ? message.text : []));
}
