// What the model must know besides the person's words: the chat's folder, and what became of its cards. Notes only
// inform. What may be read or moved is never taken from the log.
import { cut } from "../../lib/cut";
import { withoutNoteMarks, type AgentMessage } from "../model/agentLog";
import {
  cardOf,
  isGathering,
  planKindOf,
  type CardState,
  type PlanCard,
  type RenameCard,
} from "../model/blocks";
import { blocksOf, type Conversation } from "../model/conversation";
import { hideHome } from "../model/hideHome";
import { parseJson } from "./tools/tool";

const kMark = "[App note] ";
const kMostCards = 6;

export function appNotes(conversation: Conversation, log: readonly AgentMessage[], home: string): string[] {
  // Names and errors stand in it: none may begin a line, or a note, of its own.
  const note = (text: string) =>
    kMark + withoutNoteMarks(hideHome(text, home).replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, " "));
  const { folderNote, statuses } = toldIn(log);
  const { folder, confirmed } = conversation;
  const chosen = folder && confirmed?.includes(folder.path) ? " (the person chose it)" : "";
  const ofFolder = folder
    ? [note(`Chat folder: ${folder.path}${chosen}.`)].filter((text) => text !== folderNote)
    : [];

  const ofCards = [...blocksOf(conversation)].reverse().flatMap((block) => {
    const status = cardOf(block)?.status;
    const told = statuses.get(block.id);
    if (!status || status === told || (!told && (status === "cancelled" || status === "stale"))) return [];
    const summary =
      block.kind === "plan"
        ? planSummary(block.plan)
        : block.kind === "rename" && renameSummary(block.rename);
    return note(`Card ${block.id} (${status}): ${summary}.`);
  });
  return [...ofFolder, ...ofCards.slice(-kMostCards)];
}

function toldIn(log: readonly AgentMessage[]) {
  const statuses = new Map<string, string>();
  let folderNote = "";
  for (const { role, content } of log) {
    if (role === "tool") {
      const { block_id: id, status } = Object(parseJson(content));
      if (id && status) statuses.set(id, status);
    }
    for (const line of role === "user" ? content.split("\n") : []) {
      if (!line.startsWith(kMark)) break;
      const [, id, status] = /^\[App note\] Card (\S+) \((\w+)\):/.exec(line) ?? [];
      if (id) statuses.set(id, status!);
      else folderNote = line;
    }
  }
  return { folderNote, statuses };
}

const some = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`;
const failedOnes = ({ applied }: CardState) => (applied?.failed ? `, ${applied.failed} failed` : "");
const failure = ({ error }: CardState) => (error ? `failed: ${cut(error, 160)}` : "failed");

function planSummary(card: PlanCard): string {
  const kind = planKindOf(card);
  if (!isGathering(card) && (kind === "duplicates" || kind === "setAside"))
    return cleanupSummary(card, kind === "duplicates");
  const subject = `the plan for ${card.folder.name}`;
  if (card.status === "applied") {
    const { filesMoved = 0, renamed } = card.applied ?? {};
    return `the person applied ${subject}: ${some(filesMoved, "file")} moved${inPlace(renamed)}${failedOnes(card)}`;
  }
  if (card.status !== "ready") return `${subject} ${fateOf(card)}`;
  const { moving, newFolders, onlyRenamed } = card.counts;
  return `${subject} is waiting for the person: ${some(moving, "file")} to move, ${some(newFolders, "new folder")}${inPlace(onlyRenamed)}${leftOut(card)}`;
}

const inPlace = (count = 0) => (count ? `, ${some(count, "new name")} in place` : "");

function leftOut({ notCovered }: PlanCard): string {
  if (!notCovered) return "";
  const { folders, apps, appCount = apps.length, packages } = notCovered;
  const parts = [
    folders && some(folders, "folder"),
    appCount && some(appCount, "app"),
    packages && some(packages, "package"),
  ].filter(Boolean);
  return parts.length > 0 ? `; not included: ${parts.join(", ")} at the top` : "";
}

function cleanupSummary(card: PlanCard, isCopies: boolean): string {
  const { folder, cleanup, counts, applied } = card;
  const subject = `the ${isCopies ? "duplicates" : "set-aside"} card for ${folder.name}`;
  const into = cleanup?.into || (isCopies ? "_Duplicates" : "a folder");
  const files = (count: number) =>
    isCopies ? some(count, "extra copy", "extra copies") : some(count, "file");
  if (card.status === "ready") {
    const space = cleanup?.space ? ` (${cleanup.space})` : "";
    return `${subject} is waiting for the person: ${files(counts.moving)}${space} to move into ${into}`;
  }
  if (card.status !== "applied") return `${subject} ${fateOf(card)}`;
  return `the person set aside ${files(applied?.filesMoved ?? 0)} into ${into} in ${folder.name}${failedOnes(card)}; nothing was deleted, and the space comes back only once they delete ${into}`;
}

function fateOf(card: CardState): string {
  const moved = card.mayHaveMoved ? "some files may have moved" : "nothing moved";
  const back = card.undoneLeft
    ? `${some(card.undoneLeft, "file")} could not go back`
    : card.copiesDeleted
      ? `${some(card.copiesDeleted, "copy", "copies")} had been deleted before`
      : card.namesKept
        ? `those files are back, ${card.namesKept} under a new name that the person gave`
        : "those files are back where they were";
  const fates: Partial<Record<CardState["status"], string>> = {
    applying: "is being applied right now",
    undoing: "is being undone right now",
    undone: `was undone; ${back}`,
    cancelled: `${card.replaced ? "was replaced by a newer one" : "was called off"}; ${moved}`,
    stale: `is out of date (files changed since); ${moved}`,
  };
  return fates[card.status] ?? failure(card);
}

function renameSummary(card: RenameCard): string {
  const plan = `rename plan${card.folder ? ` in ${card.folder.name}` : ""}`;
  const { status, rows, moreRows, areFolders, applied, undoneLeft, namesKept, mayHaveMoved } = card;
  const thing = areFolders === "some" ? "item" : areFolders ? "folder" : "file";
  switch (status) {
    case "ready":
      return `a ${plan} is waiting for the person: ${some(rows.length + moreRows, thing)}`;
    case "applied":
      return `the person applied the ${plan}: ${some(applied?.renamed ?? 0, thing)} renamed`;
    case "undone":
      return `the ${plan} was undone; ${undoneLeft || namesKept ? "not all of " : ""}the old names are back`;
    case "cancelled":
    case "stale":
      return `the ${plan} was called off or went out of date; ${mayHaveMoved ? "some files may be" : "nothing was"} renamed`;
    default:
      return `the ${plan} ${status === "failed" ? failure(card) : `is ${status}`}`;
  }
}
