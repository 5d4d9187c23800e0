// What becomes of a pressed button.
import { pickFolder } from "../../bridge/pickFolder";
import { shortPath } from "../../lib/paths";
import { openRuleBuilder } from "../answers/help";
import {
  moveFileBack,
  moveFilesBack,
  moveLeftoversBack,
  openFile,
  revealFiles,
  revealLeftovers,
} from "../answers/moveBack";
import { undoCard, undoFromList } from "../answers/undo";
import { showUndoOptions } from "../answers/undoOptions";
import { isInstant, movesFiles, type CardAction } from "../model/actions";
import { withoutNoteMarks } from "../model/agentLog";
import { cardOf, type ChatBlock, type Folder } from "../model/blocks";
import {
  findBlock,
  kAgentQuestion,
  kFolderQuestion,
  typedTexts,
  type Conversation,
} from "../model/conversation";
import { folderAt } from "../model/folders";
import { untilStopped, type TurnContext } from "../model/turn";
import { ChatSortSkill } from "../plans/skill";
import { t } from "../words/words";
import { read } from "./messages";
import { followWords } from "./onlyWords";
import type { Parts } from "./parts";
import { answerSimply, answerWithFolder, resumeIn } from "./simpleMode";

type QuestionBlock = ChatBlock & { kind: "question" };

export async function press(parts: Parts, action: CardAction) {
  const { active, all } = parts.conversations;
  const conversation = [...(active ? [active] : []), ...all].find((conversation) =>
    findBlock(conversation, action.blockId),
  );
  if (!conversation) return;
  const block = findBlock(conversation, action.blockId)!;
  const folder = cardOf(block)?.folder ?? conversation.folder;
  await parts.turns.run(conversation, (turn) => carryOut(parts, turn, block, action), {
    isInstant: isInstant(action),
    moving: movesFiles(action) ? (folder ? [folder.path] : []) : undefined,
    pendingUser: block.kind === "question" ? pressedOption(block, action)?.label : undefined,
  });
}

// A pressed folder is a confirmed one.
export function sortFolder(parts: Parts, title: string, folder: Folder) {
  const conversation = begin(parts, title, folder);
  parts.conversations.confirm(conversation, folder.path);
  return parts.turns.run(conversation, (turn) => ChatSortSkill.plan(turn, { folder, instruction: "" }), {
    intent: "sort",
    canRetry: true,
  });
}

export function offerUndo(parts: Parts, folder: Folder, sessionId: string) {
  const conversation = begin(parts, t("chatHome.engine.title.undoFolder", { folder: folder.name }), folder);
  return parts.turns.run(conversation, (turn) => showUndoOptions(turn, { folder, sessionIds: [sessionId] }), {
    intent: "undo",
  });
}

function begin({ conversations, folders }: Parts, title: string, { path, name }: Folder): Conversation {
  folders.startFolder = null;
  const conversation = conversations.create(title, { path, name });
  conversations.addLine(conversation, "ua", title);
  return conversation;
}

async function carryOut(
  parts: Parts,
  turn: TurnContext,
  block: ChatBlock,
  action: CardAction,
): Promise<unknown> {
  if (block.kind === "question" && [kFolderQuestion, kAgentQuestion].includes(block.question.questionId))
    return answer(parts, turn, block, action);
  if (block.kind === "undoList")
    return undoFromList(turn, block, action.type === "undo.one" ? action.sessionId : undefined);
  if (block.kind === "rule") return openRuleBuilder(block.rule);
  if (block.kind === "error") return block.error.retry && retry(parts, turn, block.id);
  if (block.kind === "undoResult") {
    if (movesFiles(action)) return moveLeftoversBack(turn, block);
    return revealLeftovers(turn, block.undoResult.leftovers?.items ?? []);
  }
  if (action.type === "file.open") return openFile(turn, action.path);
  if (action.type === "file.reveal") return revealFiles(turn, [action.path]);
  if (action.type === "file.moveAllBack") return block.kind === "files" && moveFilesBack(turn, block);
  if (action.type === "file.moveBack")
    return block.kind === "files" && moveFileBack(turn, block, action.path);
  if (action.type === "plan.undo" || action.type === "rename.undo") return undoCard(turn, block);
  return ChatSortSkill.handle(turn, action);
}

// After a restart the recipe is gone: then the message that led to the error is read again.
async function retry(parts: Parts, turn: TurnContext, blockId: string) {
  const recipe = parts.turns.retries.get(blockId);
  const { conversation } = turn;
  parts.turns.retries.delete(blockId);
  turn.update(blockId, "error", (error) => (error.retry = false));
  if (recipe) return recipe(turn);
  const text = typedTexts(conversation, blockId).at(-1);
  if (text) return answerSimply(turn, parts.folders, await read(parts, conversation, text));
  return conversation.folder && ChatSortSkill.plan(turn, { folder: conversation.folder, instruction: "" });
}

// The question which folder is meant, or one of the agent's.
async function answer(parts: Parts, turn: TurnContext, block: QuestionBlock, action: CardAction) {
  const { question, id } = block;
  if (question.answerId) return;
  const option = pressedOption(block, action);
  const isAgents = question.questionId === kAgentQuestion;
  if (option && isAgents) {
    turn.update(id, "question", (question) => (question.answerId = option.id));
    turn.commitPendingUser();
    return tellAgent(parts, turn, block, option.label, option.label);
  }

  const path = option?.id ?? (await untilStopped(turn, pickFolder()));
  if (!path) return;
  const folder = folderAt(path);
  if (!option) parts.conversations.addLine(turn.conversation, "ua", folder.name);
  turn.commitPendingUser();
  parts.conversations.confirm(turn.conversation, path);
  if (!isAgents) return resumeIn(turn, folder, id);
  turn.setFolder(folder);
  answerWithFolder(turn, id, folder);
  return tellAgent(
    parts,
    turn,
    block,
    shortPath(path, turn.home),
    typedTexts(turn.conversation, id).at(-1) ?? "",
    folder,
  );
}

// `words`: what simple mode reads, if the agent cannot be reached.
async function tellAgent(
  parts: Parts,
  turn: TurnContext,
  { question }: QuestionBlock,
  answer: string,
  words: string,
  chosen?: Folder,
) {
  const { modes, folders } = parts;
  const sendText = withoutNoteMarks(`Answer to "${question.prompt}": "${answer}"`);
  const request = { ...(await read(parts, turn.conversation, words)), ...(chosen && { named: chosen }) };
  const simply = (turn: TurnContext) => answerSimply(turn, folders, request);
  const choice = await modes.choose();
  const outcome = await modes.answer(choice, { turn, folders, userText: words, sendText }, simply);
  await followWords(turn, folders, request, outcome);
  return outcome;
}

function pressedOption({ question }: QuestionBlock, action: CardAction) {
  return question.options.find(({ id }) => action.type === "question.answer" && id === action.optionId);
}
