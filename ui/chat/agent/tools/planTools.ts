// The tools that propose a plan. Each reads its own arguments, and then goes the same way: in a folder that the person
// has confirmed, shown as a card. A card ends the turn, so a message gets one. Where a plan comes to nothing, the model
// may try another one.
import { call } from "../../../bridge/bridge";
import { errorText } from "../../../bridge/failure";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";
import {
  cardOf,
  planKindOf,
  type AskedMove,
  type Folder,
  type GivenName,
  type SortOptions,
} from "../../model/blocks";
import { blocksOf, readyCards, wordsAbout, type Conversation } from "../../model/conversation";
import { absolutePath, byName, isOrIsInside, plainName } from "../../model/folders";
import { say, Stopped, type TurnContext } from "../../model/turn";
import { ChatSortSkill } from "../../plans/skill";
import { extensionOf, isPhoto } from "../../safety/fileKinds";
import { list } from "../../../text/language.svelte";
import { ifAny, t } from "../../words/words";
import { cardSummary } from "./cardSummary";
import { findFolder, hasDots, kNoDots, namedFolder, pickedFolder } from "./scope";
import { setAsideFilters } from "./setAsideFilters";
import {
  Declined,
  listOf,
  textOf,
  type Arguments,
  type Tool,
  type ToolEnvironment,
  type ToolResult,
} from "./tool";

const kMostMoves = 200;
const kMostRenames = 100;
const kMostNamed = 8;

// A model that retells a wish may lose half of it, so whoever plans hears the person, too.
function ownWords({ conversation }: TurnContext, folder: Folder, userText: string): string {
  return [...new Set([...wordsAbout(conversation, folder), userText])].join("\n");
}

type PlanFlow = (turn: TurnContext, folder: Folder, earlier: Partial<SortOptions>) => Promise<void>;

export const planSort = planTool((given, { userText }) => async (turn, folder, earlier) => {
  const change = textOf(given["change"]);
  const waiting = change && waitingSort(turn.conversation, folder);
  if (waiting && (await ChatSortSkill.change(turn, waiting.id, change, userText))) return;
  const wanted = {
    rename: given["rename"],
    duplicates: given["set_aside_duplicates"],
    subfolders: given["include_subfolders"],
  };
  const said = Object.fromEntries(Object.entries(wanted).filter(([, on]) => typeof on === "boolean"));
  return ChatSortSkill.plan(turn, {
    folder,
    instruction: textOf(given["instruction"]),
    ownWords: ownWords(turn, folder, userText),
    options: { ...earlier, ...said },
    removesEmptied: given["remove_emptied"] === true,
  });
});

export const planRename = planTool((given, { userText }) => {
  const instruction = textOf(given["instruction"]);
  const date = given["only_add_date"] ?? given["date_source"]; // Older services call it so.
  const dateSource = (["taken", "created"] as const).find((source) => source === date);
  const subfolders = given["include_subfolders"] === true;
  return (turn, folder) =>
    dateSource
      ? ChatSortSkill.rename(turn, { folder, instruction, dateSource, subfolders })
      : ChatSortSkill.plan(turn, {
          folder,
          instruction: [instruction, t("chatHome.sort.rename.onlyNames")].join("\n"),
          ownWords: ownWords(turn, folder, userText),
          options: { rename: true, subfolders },
          staysInPlace: true,
        });
});

export const planNewNames = planTool((given, environment) => {
  const names = pairsIn(given["renames"], "from").map(([from, to]) => ({ from, to }));
  if (names.length === 0) throw new Declined({ message: "No renames given: pass renames as [{from, to}]." });
  if (names.length > kMostRenames) {
    throw new Declined({
      message: `${names.length} renames is more than one card takes (${kMostRenames}). Rename up to ${kMostRenames} files now and say the rest can follow in another card.`,
    });
  }
  if (names.some(({ from }) => hasDots(from))) throw new Declined(kNoDots);
  return async (turn, folder) => {
    const others = await filesWithoutNewName(folder, names);
    if (others.length > 0 && !environment.hasAskedForNames) {
      environment.hasAskedForNames = true;
      throw new Declined({
        message: `Nothing was planned yet, as these files would keep their names: ${others.join(", ")}. If the person wants new names for any of them, too, call plan_new_names again with all new names. Otherwise call it again as it was. Don't repeat your text: they have read it.`,
      });
    }
    const instruction = textOf(given["instruction"]) || environment.userText;
    await ChatSortSkill.rename(turn, { folder, instruction, names });
    if (!cardOf(turn.get(turn.addedIds.at(-1) ?? ""))) return;
    const shown = list(others.slice(0, kMostNamed), others.length);
    say(turn, ifAny("chatHome.sort.rename.text.others", others.length, { names: shown }));
  };
}, true);

// Where most files get a new name, a model may have forgotten one of the others.
async function filesWithoutNewName({ path }: Folder, names: readonly GivenName[]): Promise<string[]> {
  const entries = await call("browse_directory", { path, showHidden: false }).catch(() => []);
  const files = entries.flatMap(({ name, isDirectory }) => (isDirectory ? [] : name));
  const find = byName(files, (name) => name);
  const named = new Set(names.map(({ from }) => find(from)));
  const others = files.filter((name) => !named.has(name));
  const renamed = files.length - others.length;
  return renamed > 1 && renamed >= others.length ? others : [];
}

export const planMoves = planTool((given, environment) => {
  const moves = pairsIn(given["moves"], "item")
    .slice(0, kMostMoves)
    .map(([item, to]) => ({ item, to }));
  if (moves.length === 0) throw new Declined({ message: "No moves given: pass moves as [{item, to}]." });
  refuseOutside(environment, textOf(given["folder"]), moves);
  const instruction = textOf(given["instruction"]) || environment.userText;
  return async (turn, folder) => {
    await refuseNewNames(turn, folder, moves);
    return ChatSortSkill.moves(turn, { folder, instruction, moves });
  };
}, true);

// "Letters/Sea.jpg" for Beach.jpg. Only the disk tells whether "node.js" is a folder.
async function refuseNewNames({ home }: TurnContext, folder: Folder, moves: readonly AskedMove[]) {
  const isFolder = (text: string) =>
    call("browse_directory", { path: absolutePath(text, home) ?? joinPath(folder.path, text) }).then(
      () => true,
      () => false,
    );
  for (const { item, to } of moves) {
    const isOfFile = isPhoto(to) || (/[a-z]/.test(extensionOf(to)) && extensionOf(to) === extensionOf(item));
    const isOwn = plainName(nameOf(to)).startsWith(plainName(nameOf(item)));
    if (!isOfFile || isOwn || to.endsWith("/") || (await isFolder(to)) || (await isFolder(item))) continue;
    throw new Declined({
      message: `"to" is a folder, and files keep their names on the way: ${to} would be a folder called ${nameOf(to)}. Call plan_moves with the folder alone, and put the new name into "next". If a folder shall be called so, end it with "/".`,
    });
  }
}

// From one folder to another, a plan for the folder that holds both can do it. The home folder is never planned for.
function refuseOutside(environment: ToolEnvironment, given: string, moves: readonly AskedMove[]) {
  const { home } = environment.turn;
  const folder = findFolder(environment, given)?.path;
  if (!folder) return;
  const placeOf = (text: string) =>
    absolutePath(/^[~/]/.test(text) ? text : joinPath(folder, text), home) ?? [];
  const places = moves.flatMap(({ item, to }) => [item, to]).flatMap(placeOf);
  const isAllInside = folder !== home && places.every((place) => isOrIsInside(place, folder));
  if (isAllInside && moves.every(({ to }) => placeOf(to) !== folder)) return;
  if (isAllInside)
    throw new Declined({
      message:
        "plan_moves moves into subfolders only. To bring files out of theirs to the top of the folder, call plan_sort with include_subfolders, and name them in its instruction.",
    });
  let both = folderOf(places[0] ?? "");
  while (both && !places.every((place) => isInside(place, both))) both = folderOf(both);
  throw new Declined({
    error: "outside_folder",
    message: isInside(both, home)
      ? `A plan moves files only within its folder. Call plan_moves for ${both}, which holds both places, with items and targets as paths from there.`
      : "A plan moves files only within its folder, and only the home folder holds both places. A rule can do it: call offer_rule, with once.",
  });
}

export const findDuplicates = planTool((given, { userText: instruction }) => {
  const subfolders = given["include_subfolders"] !== false;
  const keep = textOf(given["keep"]);
  return (turn, folder) => ChatSortSkill.duplicates(turn, { folder, instruction, subfolders, keep });
});

export const planSetAside = planTool((given, { userText: instruction }) => {
  const wanted = {
    instruction,
    filters: setAsideFilters(given),
    subfolders: given["include_subfolders"] === true,
    to: textOf(given["to"]),
    unwanted: given["unwanted"] === true,
  };
  return (turn, folder) => ChatSortSkill.setAside(turn, { folder, ...wanted });
});

// `namesFiles`: what it names lies in the very folder that it has asked for.
function planTool(
  read: (given: Arguments, environment: ToolEnvironment) => PlanFlow,
  namesFiles = false,
): Tool {
  return async (environment, given) => {
    try {
      const flow = read(given, environment);
      environment.next = textOf(given["next"]) || undefined;
      const name = textOf(given["folder"]);
      // Here Downloads needs the picker, too, unless it was added.
      const folder = await pickedFolder(environment, await namedFolder(environment, name), name);
      if (namesFiles && environment.otherChoice)
        throw new Declined({
          path: folder.path,
          message: "Nothing was planned, as these names are of the other folder. Look into this one first.",
        });
      return { ...(await plan(environment, folder, flow)), folder: folder.path };
    } catch (failure) {
      if (failure instanceof Stopped) return { status: "stopped" };
      if (!(failure instanceof Declined)) return { status: "error", message: errorText(failure) };
      return { status: failure.result["cancelled"] ? "cancelled" : "error", ...failure.result };
    }
  };
}

async function plan(environment: ToolEnvironment, folder: Folder, flow: PlanFlow): Promise<ToolResult> {
  const { turn } = environment;
  turn.setFolder(folder);
  if (turn.movingIn(folder.path)) {
    return {
      status: "busy",
      message: `Quorva is still moving files in ${folder.path}. Try again when that is done.`,
    };
  }
  environment.hasPlanned = true;
  const waiting = readyCards(turn.conversation);
  const addedBefore = turn.addedIds.length;
  await flow(turn, folder, earlierOptions(turn.conversation, folder));
  if (turn.signal.aborted) return { status: "stopped" };

  const summary = cardSummary(turn.addedIds.slice(addedBefore).flatMap((id) => turn.get(id) ?? []));
  if (summary.status === "question") environment.endsWith = "question";
  if (summary.status === "ready" || summary.status === "safety_stop") environment.endsWith = "card";
  const replaced = waiting.filter(({ id }) => cardOf(turn.get(id))?.status === "cancelled").length;
  return { ...summary, replaced_cards: replaced || undefined };
}

function waitingSort(conversation: Conversation, { path }: Folder) {
  return readyCards(conversation).find(
    (block) => block.kind === "plan" && planKindOf(block.plan) === "sort" && block.plan.folder.path === path,
  );
}

// What the person has switched on a card stays so in the next plan for its folder.
function earlierOptions(conversation: Conversation, { path }: Folder) {
  for (const block of blocksOf(conversation)) {
    if (block.kind !== "plan" || planKindOf(block.plan) !== "sort" || block.plan.folder.path !== path)
      continue;
    if (block.plan.status === "ready" || block.plan.status === "stale") return block.plan.request.options;
  }
  return {};
}

function pairsIn(list: unknown, first: string): [string, string][] {
  const exactly = (value: unknown) => (typeof value === "string" ? value : "");
  const pairs = listOf(list).map((entry): [string, string] => [
    exactly(Object(entry)[first]),
    exactly(Object(entry).to),
  ]);
  return pairs.filter((pair) => pair.every((name) => name.trim()));
}
