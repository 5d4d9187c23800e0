// Answers a message by the flow that its wish takes.
import { folderOf, nameOf } from "../../lib/paths";
import { ai } from "../../state/ai.svelte";
import { list } from "../../text/language.svelte";
import { findFile, offerWayBack } from "../answers/find";
import { askHelp } from "../answers/help";
import { showUndoOptions } from "../answers/undoOptions";
import { cardOf, planKindOf, type ChatBlock, type Folder, type SortOptions } from "../model/blocks";
import {
  blocksOf,
  kFolderQuestion,
  openQuestions,
  readyCards,
  typedTexts,
  wordsOf,
  type Conversation,
} from "../model/conversation";
import { folderIcon, folderLabels } from "../model/folders";
import { say, type TurnContext } from "../model/turn";
import { ask } from "../plans/live/cards";
import { saysBusy } from "../plans/live/steps";
import { ChatSortSkill } from "../plans/skill";
import { readNaming, readWish, type ChatIntent } from "../requests/reader";
import { ifAny, t } from "../words/words";
import type { KnownFolders } from "./knownFolders.svelte";

export interface Request {
  text: string;
  intent: ChatIntent;
  named?: Folder | undefined; // The folder that its words name.
  isAfterSafetyStop?: boolean;
  isAfterUndoList?: boolean;
  shownCard?: string | undefined; // Of the plan that the last answer showed or left waiting.
  justApplied?: string | undefined; // The entry of Activity that a card has left since the message before.
}

export async function answerSimply(turn: TurnContext, folders: KnownFolders, request: Request) {
  const { text, intent, named } = request;
  if (intent.intent === "find") return findFile(turn, intent.term ?? "");
  if (intent.agrees)
    return say(
      turn,
      t(`chatHome.engine.${request.isAfterUndoList ? "undo.pressButton" : "agent.nothingMoved"}`),
      !request.isAfterUndoList && stillWaiting(turn.conversation),
    );
  if (intent.isPolite) return say(turn, t("chatHome.engine.help.welcome"), stillWaiting(turn.conversation));
  const about = ai.lacksModel ? intent.about : undefined;
  if (intent.intent === "rule" || about === "rules") return say(turn, t("chatHome.engine.rule.pointer"));
  if (about) return say(turn, t(`chatHome.engine.help.${about}`));
  if (intent.intent === "help") return askHelp(turn, text);
  if (intent.intent !== "undo") return sortOrRename(turn, folders, request);
  const changed = named || intent.term ? undefined : request.shownCard;
  if (changed && ChatSortSkill.takeBackChange(turn, changed)) return;
  const file = intent.term && (await offerWayBack(turn, intent.term));
  if (file) return offerUndoList(turn, folderOf(file));
  // "My sister put my photos back on her camera"
  if (intent.term && !intent.undoes && !ai.lacksModel) return askHelp(turn, text);
  if (intent.term && !intent.folderHint)
    say(turn, t("chatHome.engine.undo.nothing.file", { term: intent.term }));
  const { changes = 1 } = intent;
  if (!named && !intent.folderHint && request.justApplied && changes === 1)
    return undoLast(turn, request.justApplied, intent.complaint);
  if (named) turn.setFolder(named);
  // Only a folder that the message itself names limits the list, or "everything" would mean a part.
  await showUndoOptions(turn, {
    folder: named,
    folderName: intent.folderHint,
    complaint: intent.complaint,
    last: intent.changes,
    isYesterday: saysYesterday(text),
  });
}

// "Hier", but not "fichiers". In Chinese and Korean no blank stands around a word.
const saysYesterday = (text: string) =>
  new RegExp(
    String.raw`(?<!\p{Script=Latin})${t("chatHome.engine.day.yesterday")}(?!\p{Script=Latin})`,
    "iu",
  ).test(text);

// Names the plans that nobody has answered yet, but for one.
export function stillWaiting(conversation: Conversation, except?: ChatBlock): string {
  const titles = readyCards(conversation)
    .filter(({ id }) => id !== except?.id)
    .map((block) => cardOf(block)!.title);
  return titles.length > 0 ? t("chatHome.engine.stop.stillWaiting", { plans: list(titles) }) : "";
}

// "Sort Documents and Desktop": a message gets one plan, so its answer names the folders that are still without one.
export function nameNextFolders(turn: TurnContext, folders: KnownFolders, { intent }: Request) {
  const { folderHint, moreFolders = [] } = intent;
  const named = [folderHint ?? [], moreFolders]
    .flat()
    .map((hint) => folders.resolve(hint) ?? { name: hint, path: hint });
  const { folder } = turn.conversation;
  const next = named.filter(({ path }) => path !== folder?.path).map(({ name }) => name);
  const isOther = turn.addedKinds.some((kind) => ["rule", "files", "undoList"].includes(kind));
  if (moreFolders.length === 0 || next.length === named.length || isOther || turn.signal.aborted) return;
  const said = turn.addedIds
    .flatMap((id) => turn.get(id) ?? [])
    .map(wordsOf)
    .join("\n");
  if (!next.every((name) => said.includes(name)))
    say(turn, t("chatHome.engine.sort.nextFolder", { folders: list(next) }));
}

// "Undo that" is about the plan that was just applied. "Everything" may mean more.
async function undoLast(turn: TurnContext, sessionId: string, complaint: boolean | undefined) {
  const { sessions } = await showUndoOptions(turn, { sessionIds: [sessionId], complaint });
  const [last] = sessions;
  if (last) offerUndoList(turn, last.folderPath);
}

function offerUndoList(turn: TurnContext, path: string) {
  const folder = { path, name: nameOf(path) };
  const options = [{ id: "undo", label: t("chatHome.engine.agent.showUndo") }];
  ask(turn, folder, { prompt: t("chatHome.engine.undo.orEarlier"), options }, (turn) =>
    showUndoOptions(turn, {}),
  );
}

// The folder question has its answer: the request that it interrupted goes on there.
export async function resumeIn(turn: TurnContext, folder: Folder, questionId: string) {
  const typed = typedTexts(turn.conversation, questionId).at(-1) ?? "";
  const wish = readWish(typed);
  answerFolderQuestions(turn, folder);
  await start(turn, folder, withName(typed, wish, folder), wish);
}

// "Sort Wedding Stuff", "Sort my dowloads": the folder is the one that was meant, whatever its name.
function withName(text: string, intent: ChatIntent, folder?: Folder): string {
  const { folderHint, folderPlace, folderSaid = folderHint } = intent;
  const isNamed = !folderSaid || folderPlace || folderHint === folder?.path;
  return folder && !isNamed ? text.replace(folderSaid, () => folder.name) : text;
}

// Which folder a request to sort or rename is about. One that is only a place to put files is none, and one that isn't
// known is never the open one.
export function wantedFolder(
  { folder }: Conversation,
  { named, intent }: Request,
): Folder | null | undefined {
  return intent.folderHint === undefined || intent.folderPlace ? folder : named;
}

async function sortOrRename(turn: TurnContext, folders: KnownFolders, request: Request) {
  const { intent } = request;
  const { conversation } = turn;
  const current = conversation.folder;
  // "Move Letters into Old" names things, of which only a model can tell what they are.
  const isAboutSome = intent.intent === "sort" && !intent.wholeFolder && !intent.standsAlone;
  if (ai.lacksModel && isAboutSome && !intent.onlyCopies && readyCards(conversation).length === 0)
    return say(turn, t("chatHome.sort.error.needsModel"));
  const wanted = wantedFolder(conversation, request);
  // Words confirm no folder: the person sees it once in the picker.
  const folder = wanted && (await folders.confirm(turn, wanted.path));
  if (wanted === undefined) say(turn, t("chatHome.engine.sort.noSuchFolder", { folder: intent.folderHint! }));
  if (!folder) return askForFolder(turn, folders);
  const text = withName(request.text, intent, folder); // Also where another one was chosen.
  const [question] = openQuestions(blocksOf(conversation), kFolderQuestion);
  if (question && isOnlyFolder({ ...request, text })) return resumeIn(turn, folder, question.id);
  answerFolderQuestions(turn, folder);
  if (saysBusy(turn, folder.path)) return "busy_folder";

  // A plan that waits from before a safety stop knows nothing of the wish that led to it.
  const isSameFolder = folder.path === current?.path;
  const waiting =
    isSameFolder && !request.isAfterSafetyStop
      ? readyCards(conversation).find((block) => (cardOf(block)?.folder ?? folder).path === folder.path)
      : undefined;
  const card = cardOf(waiting);
  const isRefining = card !== undefined || (isSameFolder && request.isAfterSafetyStop && !intent.standsAlone);
  const isOtherKind = waiting?.kind === "plan" && planKindOf(waiting.plan) !== "sort";
  const isOtherWish =
    intent.onlyCopies ||
    (isOtherKind && intent.standsAlone) ||
    (waiting?.kind !== "rename" && intent.intent === "rename");
  if (!isRefining || isOtherWish) return start(turn, folder, text, intent);

  // A plan by type that was made in place of a wish has no words: that wish came to nothing.
  const earlier = card ? card.request.instruction : earlierWishes(conversation);
  const isWhole = ai.lacksModel && intent.standsAlone; // Nobody could follow both.
  const instruction = [isWhole ? "" : earlier, text].filter(Boolean).join("\n");
  if (card && waiting?.kind === "rename") {
    const { subfolders } = waiting.rename.request;
    if (!intent.intoFolders && !changesDates(text, folder))
      return ChatSortSkill.plan(turn, {
        folder,
        instruction,
        options: { rename: true, subfolders },
        staysInPlace: true,
      });
    if (!intent.intoFolders)
      return ChatSortSkill.rename(turn, {
        folder,
        instruction,
        dateSource: readNaming(text, folder.name).dateSource ?? waiting.rename.request.dateSource,
      });
    return ChatSortSkill.plan(turn, { folder, instruction, options: { rename: true, ...intent.options } });
  }
  const old = card && waiting?.kind === "plan" ? waiting.plan.request : undefined;
  const isOnlyWords = Object.entries(intent.options ?? {}).every(
    ([option, on]) => old?.options[option as keyof SortOptions] === on,
  );
  if (waiting && isOnlyWords && (await ChatSortSkill.change(turn, waiting.id, text))) return;
  await ChatSortSkill.plan(turn, {
    folder,
    instruction,
    options: { ...old?.options, ...intent.options },
    naming: intent.options?.rename && !old?.options.rename ? "guessed" : undefined,
    allowedFolders: old?.allowedFolders,
  });
}

// Which date, of which files: all that can be changed about names that begin with one.
function changesDates(text: string, folder: Folder): boolean {
  const { onlyDates, dateSource, media, subfolders } = readNaming(text, folder.name);
  return onlyDates || [dateSource, media, subfolders].some((said) => said !== undefined);
}

// "/home/ann/Work/" or "in my downloads", typed as the answer to the folder question.
function isOnlyFolder({ text, named, intent }: Request): boolean {
  const words = text.trim().replace(/(?<=.)\/+$/, "");
  if (words === named?.path || words.toLowerCase() === named?.name.toLowerCase()) return true;
  const { isPlain, wholeFolder, intoFolders, onlyCopies, options = {} } = intent;
  const asksForMore = intoFolders || onlyCopies || Object.keys(options).length > 0;
  return intent.intent === "sort" && isPlain === true && wholeFolder === true && !asksForMore;
}

function start(turn: TurnContext, folder: Folder, instruction: string, asked: ChatIntent) {
  if (asked.intent === "rename") return ChatSortSkill.rename(turn, { folder, instruction });
  const { options = {}, onlyCopies } = asked;
  if (onlyCopies)
    return ChatSortSkill.duplicates(turn, { folder, instruction, subfolders: options.subfolders });
  const { rename: _, ...others } = options; // Read again from the words, which a model may know better.
  return ChatSortSkill.plan(turn, { folder, instruction, options: others });
}

function earlierWishes(conversation: Conversation): string {
  const isWish = (text: string) => ["sort", "rename"].includes(readWish(text).intent);
  return typedTexts(conversation).slice(0, -1).filter(isWish).slice(-4).join("\n");
}

export function askForFolder(turn: TurnContext, folders: KnownFolders) {
  const choices = folders.choices.slice(0, 4);
  const labels = folderLabels(choices, turn.home);
  const options = choices.map(({ path, icon, fileCount }) => ({
    id: path,
    label: labels.get(path)!,
    icon,
    hint: ifAny("chatHome.engine.count.files", fileCount),
  }));
  for (const { id } of openQuestions(blocksOf(turn.conversation), kFolderQuestion)) {
    turn.update(id, "question", (question) => (question.answerId = "expired"));
  }
  const extraAction = { label: t("chatHome.engine.sort.chooseAnother"), icon: "folder" } as const;
  const prompt = t("chatHome.engine.sort.whichFolder");
  turn.add({
    kind: "question",
    question: { questionId: kFolderQuestion, variant: "folders", prompt, options, extraAction },
  });
}

function answerFolderQuestions(turn: TurnContext, folder: Folder) {
  turn.setFolder(folder);
  for (const { id } of openQuestions(blocksOf(turn.conversation), kFolderQuestion))
    answerWithFolder(turn, id, folder);
}

export function answerWithFolder(turn: TurnContext, blockId: string, { path, name }: Folder) {
  turn.update(blockId, "question", (question) => {
    if (!question.options.some(({ id }) => id === path))
      question.options.push({ id: path, label: name, icon: folderIcon(name) });
    question.answerId = path;
  });
}
