// The door of plans/: asks for one of the five kinds of plan, and takes the presses on their cards. Asking shows a
// card, a question or a safety stop and never moves a file; only `handle` with a pressed button does.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { sayFailure } from "../../text/say";
import type { CardAction } from "../model/actions";
import {
  cardOf,
  type ChatBlock,
  type DateSource,
  type Folder,
  type GivenName,
  type SortOptions,
} from "../model/blocks";
import { say, untilStopped, type TurnContext } from "../model/turn";
import { readNaming } from "../requests/reader";
import { t } from "../words/words";
import { runDuplicates } from "./cleanup/duplicatesFlow";
import { runSetAside } from "./cleanup/setAsideFlow";
import { applyCard } from "./live/apply";
import { setDateFormat, toggleOption } from "./live/cards";
import { cancelCard, changeCard, choiceOf, forgetChoice, livePlan } from "./live/registry";
import { saysBusy } from "./live/steps";
import { runMoves } from "./moves/movesFlow";
import { plainPath } from "./rename/names";
import { renameAsGiven, renameByDate } from "./rename/renameFlow";
import { isOn } from "../../bridge/isOn";
import { changeSort, takeBackChange } from "./sort/changeSort";
import type { SortJob } from "./sort/planning";
import { runSort } from "./sort/sortFlow";

export interface SortRequest {
  folder: Folder;
  instruction: string;
  ownWords?: string | undefined; // What the person wrote, when a model has retold it.
  options?: Partial<SortOptions> | undefined; // What is left out is read from the instruction.
  allowedFolders?: string[] | undefined;
  staysInPlace?: boolean;
  naming?: SortJob["naming"] | undefined;
  removesEmptied?: boolean;
}

export interface RenameRequest {
  folder: Folder;
  instruction: string;
  names?: GivenName[] | undefined;
  dateSource?: DateSource | undefined;
  subfolders?: boolean; // What is left out is read from the instruction.
}

export const ChatSortSkill = {
  plan: inFolder(sort),
  change: changeSort,
  takeBackChange,
  rename: inFolder(rename),
  moves: inFolder(runMoves),
  duplicates: inFolder(runDuplicates),
  setAside: inFolder(runSetAside),
  handle,
};

// The folder of a request becomes that of the conversation.
function inFolder<Request extends { folder: Folder }>(
  flow: (turn: TurnContext, request: Request) => Promise<void>,
) {
  return (turn: TurnContext, request: Request) => {
    turn.setFolder(request.folder);
    return flow(turn, request);
  };
}

async function sort(turn: TurnContext, request: SortRequest) {
  const { folder, instruction, options, ...others } = request;
  const said = readNaming(instruction, folder.name);
  const byDefault = await untilStopped(turn, isOn("rename_by_default"));
  const isGuess = options?.rename === undefined && said.rename === true && !byDefault;
  const usual = {
    rename: said.rename ?? byDefault,
    duplicates: said.duplicates ?? false,
    subfolders: false,
  };
  await runSort(turn, {
    ...(isGuess && { naming: "guessed" }),
    ...others,
    folder,
    instruction: instruction.trim(),
    options: { ...usual, ...options },
  });
}

async function rename(turn: TurnContext, request: RenameRequest) {
  const { folder, instruction, names, dateSource } = request;
  if (names) {
    const subfolders = names.some(({ from }) => plainPath(from).includes("/"));
    return renameAsGiven(turn, { folder, instruction, subfolders }, names);
  }
  const said = readNaming(instruction, folder.name);
  const subfolders = request.subfolders ?? said.subfolders ?? false;
  const job = { folder, instruction, dateSource, subfolders };
  if (dateSource || said.onlyDates) return renameByDate(turn, job);
  // A model finds the names, by all that is known of the files, and reads out of the wish whether they move, too.
  return sort(turn, { folder, instruction, options: { rename: true, subfolders }, staysInPlace: true });
}

async function handle(turn: TurnContext, action: CardAction): Promise<void> {
  const block = turn.get(action.blockId);
  if (!block) return;
  if (action.type === "question.answer" || action.type === "alternative.choose")
    return choose(turn, block, action.optionId);
  if (action.type === "alternative.anyway") return choose(turn, block, "anyway");
  if (action.type === "plan.rebuild") return rebuild(turn, block);
  const card = cardOf(block);
  if (action.type === "plan.reveal") return card?.reveal && reveal(turn, card.reveal.path);
  if (card?.status !== "ready" && card?.status !== "failed") return;

  const live = livePlan(block.id);
  if (!live) return changeCard(turn, block.id, { status: "stale" });
  if (action.type === "plan.apply" || action.type === "rename.apply") return applyCard(turn, live);
  if (action.type === "plan.toggle") return toggleOption(turn, live, action.option, action.on);
  if (action.type === "rename.setDateFormat") return setDateFormat(live, action.value);
  if (action.type === "plan.cancel") return cancelCard(turn, block.id, { replaced: false });
}

async function choose(turn: TurnContext, block: ChatBlock, optionId: string) {
  const isOpen =
    block.kind === "question"
      ? !block.question.answerId
      : block.kind === "alternatives" && !block.alternatives.chosenId;
  if (!isOpen) return;
  const choice = choiceOf(block.id);
  if (choice && saysBusy(turn, choice.folder.path)) return;
  forgetChoice(block.id);
  turn.update(block.id, "question", (question) => (question.answerId = choice ? optionId : "expired"));
  turn.update(
    block.id,
    "alternatives",
    (alternatives) => (alternatives.chosenId = choice ? optionId : "expired"),
  );
  if (!choice) return say(turn, t("chatHome.sort.text.choiceStale"));
  if (block.kind === "alternatives")
    analytics.trackSort("chat_alternative_chosen", { choice: optionId, source: "chat_home" });
  turn.commitPendingUser();
  await choice.choose(turn, optionId);
}

// "Make a new plan"
async function rebuild(turn: TurnContext, block: ChatBlock) {
  const folder = cardOf(block)?.folder;
  if (!folder) return say(turn, t("chatHome.sort.text.choiceStale"));
  if (block.kind === "rename") {
    const { names, ...job } = { ...block.rename.request, folder };
    return names ? renameAsGiven(turn, job, names) : renameByDate(turn, job);
  }
  if (block.kind !== "plan") return;
  const { instruction, ownWords, options, allowedFolders, moves, duplicates, setAside } = block.plan.request;
  const common = { folder, instruction, subfolders: options.subfolders };
  if (moves) return runMoves(turn, { folder, instruction, moves });
  if (duplicates) return runDuplicates(turn, common);
  if (setAside) {
    const { to, unwanted } = setAside;
    return runSetAside(turn, { ...common, filters: setAside, to, unwanted });
  }
  return sort(turn, { folder, instruction, ownWords, options, allowedFolders, naming: "chosen" });
}

async function reveal(turn: TurnContext, path: string) {
  await call("reveal_in_file_manager", { path }).catch((failure) =>
    say(turn, t("duplicates.revealFailed", { error: sayFailure(failure) })),
  );
}
