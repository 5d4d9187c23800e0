// A model can only talk and propose. When it says that files are sorted, or lets a wish to sort them pass in talk, its
// answer is followed by what is so, and by a button that makes a real plan.
import { showUndoOptions } from "../answers/undoOptions";
import { typedTexts, type Conversation } from "../model/conversation";
import { sayNote, type TurnContext } from "../model/turn";
import { ask } from "../plans/live/cards";
import { claimsToHaveMoved } from "../requests/claims";
import { readWish } from "../requests/reader";
import { t } from "../words/words";
import type { KnownFolders } from "./knownFolders.svelte";
import { answerSimply, askForFolder, wantedFolder, type Request } from "./simpleMode";

const kWords = ["text", "steps", "question"];

// `outcome`: how the answer has ended. In simple mode only the help asks a model.
export function followWords(turn: TurnContext, folders: KnownFolders, request: Request, outcome: unknown) {
  const isOwnText = !/^agent_(?!fallback)/.test(String(outcome)) && request.intent.intent !== "help";
  const isTalk = outcome === "agent_answered"; // It has made no plan, nor tried to.
  if (isOwnText || turn.signal.aborted || !turn.addedKinds.every((kind) => kWords.includes(kind))) return;
  // "Can you sort what's on my phone, too?" is none unless nothing else is said.
  const isQuestion = !request.intent.isPlain && /[?？]\s*$/.test(request.text);
  const { intent, isPlain, standsAlone } = request.intent; // "can you see whats on my photos" speaks of files, too.
  const isWish = (intent === "rename" || (intent === "sort" && (isPlain || standsAlone))) && !isQuestion;
  const isAsked = turn.addedKinds.includes("question");
  const said = saidBy(turn);
  const isSentOn = said.some((text) => /\]\(\/[a-z]+\)/.test(text)); // To the page that does it.
  const isClaim = !hasLookedBack(turn.conversation) && said.some(claimsToHaveMoved);
  if (!isClaim && !(isTalk && isWish && !isAsked && !isSentOn)) return;

  const prompt = t("chatHome.engine.agent.nothingMoved");
  const folder = wantedFolder(turn.conversation, request);
  if (isAsked) return sayNote(turn, prompt); // One question at a time.
  if (!folder) {
    if (/[?？]$/.test(said.at(-1)?.trim() ?? "")) return;
    sayNote(turn, prompt);
    return askForFolder(turn, folders);
  }
  const options = [
    { id: "plan", label: t("chatHome.engine.agent.makePlan", { folder: folder.name }) },
    { id: "undo", label: t("chatHome.engine.agent.showUndo") },
  ];
  ask(turn, folder, { prompt, options }, (turn, optionId) => {
    if (optionId === "undo") return showUndoOptions(turn, { folder: request.named });
    const text = isWish ? request.text : lastWish(turn.conversation);
    const intent = isWish ? request.intent : { ...readWish(text), intent: "sort" as const };
    // What the button has named, whatever the words name.
    turn.setFolder(folder);
    return answerSimply(turn, folders, {
      ...request,
      text,
      named: folder,
      intent: { ...intent, folderPlace: false },
    });
  });
}

// What it tells of earlier changes is then so.
function hasLookedBack({ agentLog = [] }: Conversation): boolean {
  const answer = agentLog.slice(agentLog.findLastIndex(({ role }) => role === "user"));
  return answer.some(
    (message) =>
      message.role === "assistant" &&
      message.tool_calls?.some(({ function: called }) => called.name === "get_activity"),
  );
}

function saidBy(turn: TurnContext): string[] {
  return turn.addedIds.flatMap((id) => {
    const block = turn.get(id);
    return block?.kind === "text" && !block.tone ? [block.text] : [];
  });
}

function lastWish(conversation: Conversation): string {
  return typedTexts(conversation).findLast((text) => readWish(text).intent === "sort") ?? "";
}
