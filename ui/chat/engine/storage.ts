// The conversations in local storage. What is read there may be old, damaged, or cut off by a kill.
import { isWellFormed, withoutNoteMarks } from "../model/agentLog";
import { cardOf, type BlockKind, type ChatBlock, type Steps } from "../model/blocks";
import {
  blocksOf,
  kAgentQuestion,
  kFolderQuestion,
  newId,
  typedTexts,
  type Conversation,
} from "../model/conversation";
import { t } from "../words/words";

export const kStorageKey = "quorva_chat_home_v1";
export const kMostConversations = 30; // Of each account.
export const kMostConfirmed = 20;

export interface Stored {
  conversations: Conversation[];
  activeId: string | null;
}

export const storedText = () => localStorage.getItem(kStorageKey) ?? "null";

export function readStored(text = storedText()): Stored {
  const record = parse(text);
  const conversations =
    fits(record, { conversations: [] }) && record.version === 1
      ? record.conversations.flatMap(conversationOf)
      : [];
  for (const conversation of conversations)
    for (const block of blocksOf(conversation)) repair(block, conversation.updatedAt);
  return {
    conversations,
    activeId: conversations.some(({ id }: Conversation) => id === record.activeId) ? record.activeId : null,
  };
}

// What two windows have made of the same stored conversations: each one as it was touched last, without those that
// either has deleted. Ours keep their objects, because turns write into them.
export function joinStored(ours: Conversation[], before: Stored, theirs: Stored): Conversation[] {
  const find = (list: Conversation[], { id }: Conversation) => list.find((other) => other.id === id);
  const kept = ours.filter((own) => {
    const known = find(before.conversations, own);
    return !known || find(theirs.conversations, own) || own.updatedAt > known.updatedAt;
  });
  for (const other of theirs.conversations) {
    const own = find(kept, other);
    if (own && other.updatedAt > own.updatedAt) Object.assign(own, other);
    if (!own && !find(before.conversations, other)) kept.push(other);
  }
  return kept.sort((one, other) => other.updatedAt - one.updatedAt);
}

// When the storage is full, the older half is left out, again and again.
export function writeStored({ conversations, activeId }: Stored) {
  for (let count = conversations.length; ; count = Math.ceil(count / 2)) {
    try {
      return localStorage.setItem(
        kStorageKey,
        JSON.stringify({ version: 1, conversations: conversations.slice(0, count), activeId }),
      );
    } catch (failure) {
      if (count <= 1) return console.warn("[chat-home] the conversation could not be stored:", failure);
    }
  }
}

// Nothing runs any more: the card ends as if the person had stopped it.
export function endSteps(steps: Steps, end: Partial<Steps> = { status: "stopped", stopReason: "user" }) {
  if (steps.status !== "running") return;
  Object.assign(steps, end);
  for (const step of steps.steps) if (step.status === "running") step.status = "pending";
}

// At the start of the program. The model shall know what "again" means.
export function tellCutOff(conversation: Conversation) {
  if (!conversation.isAnswering) return;
  conversation.isAnswering = false;
  const text = t("chatHome.engine.restart.answerInterrupted");
  const wish = typedTexts(conversation).at(-1);
  const log = conversation.agentLog ?? [];
  if (wish && log.at(-1)?.role !== "user") log.push({ role: "user", content: withoutNoteMarks(wish) });
  conversation.agentLog = wish ? [...log, { role: "assistant", content: text }] : log;
  const block: ChatBlock = { id: newId("b"), kind: "text", text, tone: "note" };
  conversation.messages.push({ id: newId("m"), role: "assistant", at: Date.now(), blocks: [block] });
}

type Loose = any;

function parse(text: string): Loose {
  try {
    return JSON.parse(text);
  } catch {
    const aside = `${kStorageKey}.unreadable`;
    if (!localStorage.getItem(aside)) localStorage.setItem(aside, text);
    return null;
  }
}

// A shape is an example: "" stands for any text, 0 for any number, [shape] for a list of such, [] for any list.
function fits(value: Loose, shape: Loose): boolean {
  if (Array.isArray(shape))
    return Array.isArray(value) && (shape.length === 0 || value.every((item) => fits(item, shape[0])));
  if (typeof shape !== "object") return typeof value === typeof shape;
  return value instanceof Object && Object.keys(shape).every((key) => fits(value[key], shape[key]));
}

const kFolder = { path: "", name: "" };
const kLabelled = [{ id: "", label: "" }];
const kCard = {
  planId: "",
  title: "",
  status: "",
  options: kLabelled,
  safety: { status: "", lead: "", text: "" },
  request: {},
};

const kShapes: Record<BlockKind, unknown> = {
  text: "",
  steps: { status: "", startedAt: 0, steps: [{ text: "", status: "" }] },
  plan: { ...kCard, folder: kFolder, counts: {}, tree: [] },
  rename: { ...kCard, subtitle: "", rows: [{ from: "", to: "" }], moreRows: 0 },
  question: { questionId: "", prompt: "", variant: "", options: kLabelled },
  safety: { title: "", body: "", meters: [], footnote: "" },
  alternatives: { options: [{ id: "", title: "" }] },
  undoList: { items: [{ sessionId: "", title: "", status: "" }], footnote: "", status: "" },
  undoResult: { tone: "", title: "", detail: "" },
  files: [{ path: "", name: "", location: "" }],
  rule: { draftId: "", title: "", status: "", plainWords: "", rows: [], safety: kCard.safety },
  error: { text: "" },
};

function isBlock(block: Loose): boolean {
  if (!fits(block, { id: "", kind: "" }) || !Object.hasOwn(kShapes, block.kind)) return false;
  const { leftovers, actions } = block.undoResult ?? {};
  const areExtrasFine =
    (!leftovers || fits(leftovers, { intro: "", items: [{ name: "" }] })) &&
    (!actions || fits(actions, kLabelled));
  return areExtrasFine && fits(block[block.kind], kShapes[block.kind as BlockKind]);
}

function conversationOf(stored: Loose): Conversation[] {
  if (!fits(stored, { id: "", title: "", updatedAt: 0, messages: [] })) return [];
  const { id, title, updatedAt, createdAt, folder, agentLog, confirmed, account, waiting, isAnswering } =
    stored;
  const messages = stored.messages.flatMap((message: Loose) => {
    if (!fits(message, { id: "", at: 0, role: "" })) return [];
    if (message.role !== "assistant") return fits(message.text, "") ? [message] : [];
    return fits(message.blocks, []) ? [{ ...message, blocks: message.blocks.filter(isBlock) }] : [];
  });
  return [
    {
      id,
      title,
      updatedAt,
      messages,
      createdAt: fits(createdAt, 0) ? createdAt : updatedAt,
      folder: fits(folder, kFolder) ? folder : null,
      account: fits(account, "") ? account : undefined,
      agentLog: isWellFormed(agentLog) ? agentLog : undefined,
      confirmed: fits(confirmed, [])
        ? confirmed.filter((path: Loose) => path && fits(path, "")).slice(-kMostConfirmed)
        : [],
      waiting: fits(waiting, [""]) ? waiting : [],
      isAnswering: isAnswering === true,
    },
  ];
}

// After a restart no plan is live and nothing runs.
function repair(block: ChatBlock, storedAt: number) {
  const card = cardOf(block);
  if (card) {
    card.rebuilding = false;
    for (const option of card.options) option.busy = false;
    if (card.status === "ready")
      Object.assign(card, { status: "stale", wasReadyAt: storedAt, restartedAt: Date.now() });
    if (card.status === "applying")
      Object.assign(card, {
        status: "failed",
        mayHaveMoved: true,
        restartedAt: Date.now(),
        error: t("chatHome.engine.restart.applyInterrupted"),
      });
    if (card.status === "undoing")
      Object.assign(card, { status: "applied", error: t("chatHome.engine.restart.undoInterrupted") });
  } else if (block.kind === "undoList") {
    for (const part of [block.undoList, ...block.undoList.items])
      if (part.status === "undoing") part.status = "ready";
  } else if (block.kind === "rule" && block.rule.status === "enabling") {
    block.rule.status = "draft";
  } else if (
    block.kind === "question" &&
    ![kFolderQuestion, kAgentQuestion].includes(block.question.questionId)
  ) {
    block.question.answerId ??= "expired";
  } else if (block.kind === "steps") {
    endSteps(block.steps);
  }
}
