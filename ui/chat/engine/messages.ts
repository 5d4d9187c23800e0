// What becomes of a typed message.
import { analytics } from "../../analytics/analytics";
import { isWellFormed, withoutNoteMarks } from "../model/agentLog";
import { cardOf, planKindOf, type ChatBlock, type Folder, type Question } from "../model/blocks";
import {
  blocksOf,
  blocksSinceTyped,
  kAgentQuestion,
  kFolderQuestion,
  lastAnswer,
  openQuestions,
  readyCards,
  wordsOf,
  type Conversation,
} from "../model/conversation";
import { hideHome } from "../model/hideHome";
import { say, type TurnContext } from "../model/turn";
import { cancelCard } from "../plans/live/registry";
import { ChatSortSkill } from "../plans/skill";
import { readNaming, readWish } from "../requests/reader";
import { withoutSlips } from "../requests/words";
import { ai } from "../../state/ai.svelte";
import { locale, sentences } from "../../text/language.svelte";
import { t } from "../words/words";
import { followWords } from "./onlyWords";
import type { Parts } from "./parts";
import {
  answerSimply,
  nameNextFolders,
  resumeIn,
  stillWaiting,
  wantedFolder,
  type Request,
} from "./simpleMode";
import { titleFor } from "./titles";

export interface Begun {
  ended: Promise<void>; // The answer.
}

// `current`: the conversation in which it was typed; none on the start view.
export async function answer(parts: Parts, current: Conversation | undefined, text: string): Promise<Begun> {
  const { conversations, folders, turns, modes } = parts;
  const running = turns.of(current);
  const superseded = running.filter(({ moving }) => !moving);
  for (const turn of superseded) turn.supersede();
  const answered =
    current && (answerFolderQuestion(parts, current, text) ?? answerDateQuestion(parts, current, text));
  if (answered) return { ended: answered };

  const request = await read(parts, current, text);
  const { intent } = request;
  if (intent.stop || intent.stopFirst) for (const turn of running) turn.stop();
  if (current && intent.stop) return { ended: answerStop(parts, current, request, running.length > 0) };
  if (intent.stopFirst) await turns.waitFor(running, 5_000);

  // "Cancel that and sort the desktop instead"
  const refused = current && intent.stopFirst && intent.intent !== "undo" ? planSpokenOf(current) : undefined;
  const conversation = current ?? begin(parts, request);
  const isHelp = intent.intent === "help";
  const isPlain = needsNoAgent(conversation, request);
  closeAgentQuestions(conversation, text);
  conversations.addLine(conversation, isHelp ? "uh" : "u", text);
  const flow = async (turn: TurnContext) => {
    if (refused) cancelCard(turn, refused.id, { replaced: false });
    const choice = await modes.choose();
    const isAgent = choice.mode === "agent";
    analytics.trackChatHomeMessageSent({ intent: intent.intent, mode: isAgent ? "agent" : "simple" });
    if (isAgent) await turns.waitFor(superseded, 2_000); // They still write their part of the log.
    const simply = async (turn: TurnContext) => {
      const outcome = await answerSimply(turn, folders, request);
      const said = turn.addedIds.flatMap((id) => turn.get(id) ?? []).map(wordsOf);
      if (isAgent) addToLog(conversation, text, hideHome(said.filter(Boolean).join("\n"), turn.home));
      return outcome;
    };
    if (isAgent && isPlain) return simply(turn);
    if (isHelp) turn.setMessagePrefix("mh");
    const asked = { turn, folders, userText: text, sendText: text };
    const outcome = await modes.answer(choice, asked, simply, {
      isQuiet: intent.isPolite || intent.agrees || (intent.about && ai.lacksModel),
    });
    await followWords(turn, folders, request, outcome);
    // "Copies in Documents, but keep those in Taxes": the model knows better what a second folder is for.
    const isModels = /^agent_(?!fallback)/.test(String(outcome));
    const isClear = intent.isPlain && !intent.onlyCopies && outcome !== "agent_answered";
    if (!isModels || isClear) nameNextFolders(turn, folders, request);
    return outcome;
  };
  return { ended: turns.run(conversation, flow, { intent: intent.intent, canRetry: true }) };
}

export function interrupts(text: string): boolean {
  const { stop, stopFirst } = readWish(text, { planWaits: true });
  return stop === true || stopFirst === true;
}

const kIntegrations = /\b(?:clio|google drive|zotero)\b/i; // They are sorted on a page of their own.

// What is plain is done at once: the list of what can be undone, a plan for a whole folder, and each change of the plan
// that is shown. A small model would rather talk about it.
function needsNoAgent(conversation: Conversation, request: Request): boolean {
  const { text, intent, shownCard } = request;
  const isPlain = intent.isPlain === true;
  if (intent.intent === "undo") return isPlain;
  if (intent.intent !== "sort" || openQuestions(blocksSinceTyped(conversation), kAgentQuestion).length > 0)
    return false;
  const folder = wantedFolder(conversation, request);
  if (!folder || intent.moreFolders || kIntegrations.test(text)) return false;
  // "I don't like it, by date instead": those files are no longer loose.
  const isAgain = request.justApplied !== undefined && folder.path === conversation.folder?.path;
  if (isAgain && !intent.onlyCopies) return false;
  const changesPlan = (block: ChatBlock) =>
    block.kind === "plan" &&
    planKindOf(block.plan) === "sort" &&
    block.plan.folder.path === folder.path &&
    (isPlain || block.id === shownCard);
  return (
    readyCards(conversation).some(changesPlan) ||
    (isPlain && (intent.wholeFolder === true || intent.onlyCopies === true))
  );
}

export async function read(
  parts: Parts,
  conversation: Conversation | undefined,
  text: string,
): Promise<Request> {
  const { folders } = parts;
  const open = conversation ? conversation.folder : folders.startFolder;
  const inside = open ? await folders.foldersIn(open.path) : [];
  await folders.look();
  const isClear = ({ intent }: Request) => intent.isPlain === true && intent.intent !== "find";
  const isMissing = ({ named, intent: { folderHint, folderPlace, stop } }: Request) =>
    folderHint !== undefined && !named && !folderPlace && !stop;
  const request = readText(parts, conversation, await folders.withWholePath(text), inside);
  if (isMissing(request)) request.named = await folders.search(request.intent.folderHint!);
  if (request.named || (isClear(request) && !request.intent.folderHint)) return request;
  // "Find duplciates" looks for no file of that name, and "sort my downlods" for no such folder.
  const mended = readText(parts, conversation, withoutSlips(request.text, locale.current), inside);
  const isLost = request.intent.intent === "help" && mended.intent.intent === "find"; // "Dnde está el contrato"
  const meant = isClear(mended) || isLost ? mended : request;
  if (isMissing(meant)) meant.named = folders.nearly(meant.intent.folderHint!);
  return meant;
}

function readText(
  { folders }: Parts,
  conversation: Conversation | undefined,
  text: string,
  inside: readonly Folder[],
): Request {
  const blocks = lastAnswer(conversation);
  const offers = blocks.flatMap((block) =>
    block.kind === "alternatives" && !block.alternatives.chosenId ? block.alternatives.options : [],
  );
  const isStopped = offers.length > 0 || blocks.some(({ kind }) => kind === "safety");
  const ownPlan = blocks.findLast((block) => cardOf(block)?.status === "ready");
  const isAfterUndoList = endsWithUndoList(conversation);
  const shownPlan = conversation && planTalkedOf(conversation);
  const situation = {
    isStopped,
    afterFind: blocks.some(({ kind }) => kind === "files"),
    afterUndoList: isAfterUndoList,
    afterNameQuestion: blocks.some(
      (block) => block.kind === "text" && block.text === t("chatHome.engine.find.askName"),
    ),
    isInFolder: (conversation ? conversation.folder : folders.startFolder) !== null,
    folderNames: [...folders.names, ...inside.map(({ name }) => name)],
    namesInside: inside.map(({ name }) => name),
  };
  const planWaits = shownPlan !== undefined;
  const planFolder = cardOf(shownPlan)?.folder ?? conversation?.folder;
  const isPlanned = (hint: string) => planWaits && folders.resolve(hint, inside)?.path === planFolder?.path;
  let intent = readWish(text, { ...situation, planWaits, isPlanned });
  // A "yes" may come after talk about something else.
  if (intent.isPolite && !planWaits && conversation && readyCards(conversation).length > 0) {
    const asked = readWish(text, { ...situation, planWaits: true });
    if (asked.agrees) intent = asked;
  }
  // "No" may be the answer to the agent's question.
  const isAnswer =
    conversation &&
    openQuestions(blocksSinceTyped(conversation), kAgentQuestion).some(({ question }) =>
      optionCalled(question, text),
    );
  if (intent.stop && (!conversation || isAnswer)) intent = { intent: "help" };
  return {
    text,
    intent,
    // What only a model could follow is given up, or no later wish could be followed, either.
    isAfterSafetyStop: isStopped && !ownPlan && !offers.some(({ id }) => id === "byType"),
    isAfterUndoList,
    shownCard: shownPlan?.id,
    justApplied: conversation && appliedSince(conversation),
    named: intent.folderHint ? folders.resolve(intent.folderHint, inside) : undefined,
  };
}

function appliedSince(conversation: Conversation): string | undefined {
  const card = cardOf(blocksSinceTyped(conversation).findLast((block) => cardOf(block)));
  return card?.status === "applied" ? card.applied?.sessionId : undefined;
}

// Also when a "yes" was answered since.
function endsWithUndoList(conversation: Conversation | undefined): boolean {
  const isAtEnd = lastAnswer(conversation).some(
    (block) =>
      block.kind === "undoList" ||
      (block.kind === "text" && block.text === t("chatHome.engine.undo.pressButton")),
  );
  if (!conversation || !isAtEnd) return false;
  for (const block of blocksOf(conversation))
    if (block.kind === "undoList") return block.undoList.status === "ready";
  return false;
}

function begin({ conversations, folders }: Parts, { text, intent, named }: Request): Conversation {
  const { startFolder } = folders;
  // "Move the PDFs into Documents" is about the folder that was chosen, and "my sheet music" perhaps about none.
  const folder = named && intent.isPlain && !intent.folderPlace ? named : startFolder;
  const conversation = conversations.create(titleFor(text), folder);
  if (startFolder) conversations.confirm(conversation, startFolder.path);
  folders.startFolder = null;
  return conversation;
}

// "Downloads", typed below the question which folder is meant.
function answerFolderQuestion(
  { conversations, folders, turns }: Parts,
  conversation: Conversation,
  text: string,
): Promise<void> | undefined {
  const [asked] = openQuestions(lastAnswer(conversation), kFolderQuestion);
  const words = plain(text);
  if (!asked || words.split(" ").length > 3) return undefined;
  const named = asked.question.options.filter(({ label }) =>
    ` ${words} `.includes(` ${label.toLowerCase()} `),
  );
  const option = optionCalled(asked.question, text) ?? (named.length === 1 ? named[0] : undefined);
  if (!option) return undefined;

  conversations.addLine(conversation, "ua", text);
  return turns.run(conversation, async (turn) => {
    const folder = await folders.confirm(turn, option.id);
    if (folder) await resumeIn(turn, folder, asked.id);
  });
}

// "When they were taken", typed below the question which date goes into the names. No other question of the chat's own
// has a typed answer: some of them move files.
function answerDateQuestion(
  { conversations, turns }: Parts,
  conversation: Conversation,
  text: string,
): Promise<void> | undefined {
  const asked = lastAnswer(conversation)
    .flatMap((block) => (block.kind === "question" ? block : []))
    .at(-1);
  if (!asked || asked.question.answerId || asked.question.options[0]?.id !== "taken") return undefined;
  const isNewWish = text.split(/\s+/).length > 8 || readWish(text).standsAlone || /[?？]/.test(text);
  const optionId =
    optionCalled(asked.question, text)?.id ?? (isNewWish ? undefined : readNaming(text).dateSource);
  if (!optionId) return undefined;

  conversations.addLine(conversation, "ua", text);
  const answer = { type: "question.answer", blockId: asked.id, optionId } as const;
  return turns.run(conversation, (turn) => ChatSortSkill.handle(turn, answer));
}

// The plan that words are about: one that waits, also after a question that was answered in words, or an answer that
// failed. Whatever else was shown since is spoken of in its place.
function planTalkedOf(conversation: Conversation): ChatBlock | undefined {
  const isTalk = (block: ChatBlock) =>
    ["text", "steps", "error"].includes(block.kind) ||
    (block.kind === "question" && block.question.answerId !== undefined) ||
    cardOf(block)?.status === "cancelled";
  const shown = conversation.messages.findLast(
    (message) => message.role === "assistant" && !message.blocks.every(isTalk),
  );
  return shown?.role === "assistant"
    ? shown.blocks.findLast((block) => cardOf(block)?.status === "ready")
    : undefined;
}

// What "never mind" sets aside. After a question, or when something was looked for, it is about that, and every plan stays.
function planSpokenOf(conversation: Conversation): ChatBlock | undefined {
  const answer = lastAnswer(conversation);
  const last = answer.at(-1);
  const isAsked =
    (last?.kind === "question" && !last.question.answerId) ||
    (last?.kind === "alternatives" && !last.alternatives.chosenId);
  if (isAsked) return undefined;
  const shown = answer.findLast((block) => cardOf(block)?.status === "ready");
  if (shown) return shown;
  const isTalk = answer.every(
    (block) =>
      (block.kind === "text" && !/[?？]/.test(block.text)) ||
      (block.kind === "steps" && block.steps.steps.some(({ text }) => text === t("sort.change.nothing"))),
  );
  return isTalk ? planTalkedOf(conversation) : undefined;
}

function answerStop(
  { conversations, turns }: Parts,
  conversation: Conversation,
  { text, intent }: Request,
  wasRunning: boolean,
) {
  const cancelled = !wasRunning && intent.cancelPlan ? planSpokenOf(conversation) : undefined;
  const answer = sentences([
    t(`chatHome.engine.stop.${wasRunning ? "done" : cancelled ? "cancelledPlan" : "idle"}`),
    stillWaiting(conversation, cancelled),
  ]);
  addToLog(conversation, text, answer);
  closeAgentQuestions(conversation, text);
  conversations.addLine(conversation, "u", text);
  return turns.run(conversation, async (turn) => {
    if (cancelled) cancelCard(turn, cancelled.id, { replaced: false });
    for (const { id } of openQuestions(blocksOf(conversation), kFolderQuestion))
      turn.update(id, "question", (question) => (question.answerId = "expired"));
    say(turn, answer);
  });
}

// So that the agent can follow when somebody comes back to it.
function addToLog(conversation: Conversation, text: string, answer: string) {
  const log = [
    ...(conversation.agentLog ?? []),
    { role: "user", content: withoutNoteMarks(text) },
    { role: "assistant", content: answer },
  ];
  if (isWellFormed(log)) conversation.agentLog = log;
}

function closeAgentQuestions(conversation: Conversation, text: string) {
  for (const { question } of openQuestions(blocksSinceTyped(conversation), kAgentQuestion)) {
    question.answerId = optionCalled(question, text)?.id ?? "expired";
  }
}

function optionCalled({ options }: Question, text: string) {
  return options.find(({ label }) => plain(label) === plain(text));
}

function plain(text: string): string {
  return text
    .toLowerCase()
    .replace(/\s+/g, " ")
    .trim()
    .replace(/[.!?]+$/, "");
}
