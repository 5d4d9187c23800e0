// Answers where a file went, from the record of moves and from the index.
import { call } from "../../bridge/bridge";
import type { FileMoveMatch } from "../../generated/commands";
import { folderOf, nameOf } from "../../lib/paths";
import type { FoundFile, Steps } from "../model/blocks";
import { ruleOf, timeOf } from "../model/sessions";
import { say, sayError, untilStopped, type TurnContext } from "../model/turn";
import { isPhoto } from "../safety/fileKinds";
import { isDuplicatesFolder } from "../safety/measures";
import { moment } from "../words/when";
import { breadcrumb, ifAny, t } from "../words/words";

const kMostShown = 5;
const kMostKnown = 3; // Of these. The others may be files that Quorva has neither read nor moved.

export interface Candidate {
  path: string; // Where it lies now.
  move?: FileMoveMatch;
  backTo?: string | undefined; // Where it lay before a move that still stands.
}

export interface Findings {
  candidates: Candidate[];
  hasMore: boolean; // Than these.
  areOnlyClose: boolean; // Their names have but one of the words.
  vanished: FileMoveMatch | undefined; // It was moved, and is no longer there.
  hasIndexFailed: boolean;
  hasActivityFailed: boolean;
}

export async function findFile(turn: TurnContext, term: string): Promise<void> {
  if (!term) return say(turn, t("chatHome.engine.find.askName"));
  const texts = [t("chatHome.engine.find.step.index", { term }), t("chatHome.engine.find.step.activity")];
  const stepsId = turn.add({
    kind: "steps",
    steps: {
      status: "running",
      startedAt: Date.now(),
      steps: texts.map((text) => ({ text, status: "running" })),
    },
  });
  const findings = await untilStopped(turn, search(term, turn.home));
  const { candidates, hasIndexFailed, hasActivityFailed } = findings;
  const hasFailed = hasIndexFailed && hasActivityFailed;
  const steps: Steps["steps"] = [hasIndexFailed, hasActivityFailed].map((failed, place) => ({
    text: texts[place]!,
    status: failed ? "failed" : "done",
  }));
  turn.update(stepsId, "steps", (card) =>
    Object.assign(card, { steps, status: hasFailed ? "failed" : "done", finishedAt: Date.now() }),
  );

  if (hasFailed) return sayError(turn, t("chatHome.engine.find.failed"), (turn) => findFile(turn, term));
  say(turn, ...leadOf(findings, term, turn.home));
  showFiles(turn, candidates);
}

// For the agent, who says what is shown.
export const findQuietly = (turn: TurnContext, term: string): Promise<Findings> =>
  untilStopped(turn, search(term, turn.home));

// "Put the shopping list back" is about one file, which may be called shopping.txt. Answers the first that has a way back.
export async function offerWayBack(turn: TurnContext, term: string): Promise<string | undefined> {
  const isFileName = /\.[\p{L}\d]{1,5}$/u.test(term); // Then no other file is meant.
  const [longest = term] = isFileName ? [] : term.split(" ").toSorted((a, b) => b.length - a.length);
  for (const name of new Set([term, longest])) {
    const findings = await untilStopped(
      turn,
      search(name, turn.home, ({ backTo }) => !!backTo),
    );
    const { candidates } = findings;
    if (!candidates[0]) continue;
    say(turn, ...leadOf(findings, name, turn.home));
    showFiles(turn, candidates);
    return candidates[0].path;
  }
  return undefined;
}

// What Quorva has neither read nor moved is found by its name, when a home folder is given.
async function search(
  term: string,
  home = "",
  isMeant?: (candidate: Candidate) => boolean,
): Promise<Findings> {
  const [hits, moves, named] = await Promise.all([
    searchIndex(term).catch(() => undefined),
    searchMoves(term).catch(() => undefined),
    home ? searchNames(term, home).catch(() => []) : [],
  ]);
  const moved = new Map<string, FileMoveMatch>();
  for (const move of moves ?? []) {
    if (move.currentPathExists && !moved.has(move.currentPath)) moved.set(move.currentPath, move);
  }
  const isFound = moved.size > 0 || !!hits?.length || named.length > 0;
  const close = isFound || !home || isMeant ? [] : await searchCloseNames(term, home).catch(() => []);
  // What the index doesn't find had that name before its move. The others stay in its order: papers before notes.
  const onlyMoved = [...moved.keys()].filter((path) => !hits?.includes(path));
  const known = [...onlyMoved, ...(hits ?? [])];
  const paths = new Set([...known.slice(0, kMostKnown), ...named, ...known, ...close]);
  const calledSo = new Set<string>(tellingWords(term).length > 1 ? named : []); // By several words, so it's no chance.
  for (const path of paths) if (nameOf(path).toLowerCase() === term.toLowerCase()) calledSo.add(path);
  // The copy that was kept is the one that somebody looks for.
  const found = [...paths].sort(
    (a, b) => +isSetAside(a) - +isSetAside(b) || +calledSo.has(b) - +calledSo.has(a),
  );
  const candidates = await Promise.all(
    found
      .slice(0, isMeant ? undefined : kMostShown)
      .map((path) => withWayBack(path, moved.get(path), isMeant !== undefined)),
  );
  const meant = isMeant ? candidates.filter(isMeant) : candidates;
  return {
    candidates: meant.slice(0, kMostShown),
    hasMore: (isMeant ? meant : found).length > kMostShown,
    areOnlyClose: close.length > 0,
    vanished: moves?.find(({ currentPathExists }) => !currentPathExists),
    hasIndexFailed: !hits,
    hasActivityFailed: !moves,
  };
}

const isSetAside = (path: string) => path.split("/").some(isDuplicatesFolder);

async function searchIndex(query: string): Promise<string[]> {
  const hits = await call("typeahead_search", { query, limit: 50 });
  return hits.flatMap(({ filePath }) => filePath || []);
}

// Words that stand in a question, and in few names of files.
const kDull = new RegExp(
  `^(?:.?|${[
    "the|an|my|of|from|for|and|to|in|on|files?",
    "der|die|das|des|dem|den|ein|eine[mnrs]?|mein|meine[mnrs]?|von|vom|für|und|zu[mr]?|im|am|an|auf|mit|bei|dateien?",
    "el|la|los|las|una?|mis?|del?|para|por|en|con|archivos?",
    "les?|une?|du|des|mon|ma|mes|pour|et|dans|sur|avec|fichiers?",
  ].join("|")})$`,
  "iu",
);

const tellingWords = (term: string) => term.split(/[\s'’]/).filter((word) => !kDull.test(word));

const searchNames = (term: string, home: string) =>
  call("find_by_name", { path: home, words: tellingWords(term).join(" ") || term, maxFiles: 8 });

// The word that tells most comes first.
function byWeight(words: readonly string[]): string[] {
  const weight = (word: string) =>
    (/\d/.test(word) ? 100 : 0) + (/\p{Lu}/u.test(word) ? 50 : 0) + word.length;
  return words.toSorted((a, b) => weight(b) - weight(a));
}

// "The statement from the waterworks" may be called "Invoice 5 Waterworks.pdf".
async function searchCloseNames(term: string, home: string): Promise<string[]> {
  const words = tellingWords(term);
  for (const word of words.length > 1 ? byWeight(words) : []) {
    const stem = /^\p{L}{7,}$/u.test(word) ? word.slice(0, -1) : word; // "Stadtwerken" are called "Stadtwerke".
    const paths = await call("find_by_name", { path: home, words: stem, maxFiles: 8 });
    if (paths.length) return paths;
  }
  return [];
}

// "tax return 2024" also finds "2024_Tax-Return.pdf".
async function searchMoves(term: string): Promise<FileMoveMatch[]> {
  const find = async (query: string, limit: number) =>
    (await call("find_file_moves", { query, limit })).matches.filter(isForward);
  const exact = await find(term, 50);
  const words = tellingWords(term);
  if (exact.length > 0 || words.length < 2) return exact;
  const matches = await find(byWeight(words)[0]!, 200);
  return matches.filter(({ fileName, renameTo, targetPath }) => {
    const names = `${fileName} ${renameTo ?? ""} ${nameOf(targetPath)}`.toLowerCase();
    return words.every((word) => names.includes(word.toLowerCase()));
  });
}

function isForward({ operationType }: { operationType: string }): boolean {
  return operationType !== "undo_move" && operationType !== "revert_move";
}

// A file that its person has renamed is known by its history alone.
async function withWayBack(
  path: string,
  move: FileMoveMatch | undefined,
  isAsked: boolean,
): Promise<Candidate> {
  if (!move && !isAsked) return { path };
  const known = await call("get_file_history_by_path", { filePath: path }).catch(() => undefined);
  const steps = known?.history.filter((step) => !step.undone && isForward(step)) ?? []; // The oldest is first.
  const standing = steps.at(-1); // An undo may have taken back only what came after it.
  if (!standing && (!move || move.undone)) return { path, ...(move && { move }) };
  const last = { ...move, ...standing?.session, ...standing };
  // Several rules may have moved it in one go: nobody has seen it where it lay between them.
  const { sourcePath = path } = steps.find(({ sessionId }) => sessionId === last.sessionId) ?? last;
  const backTo = sourcePath === path ? undefined : sourcePath;
  return { path, ...(move && { move: { ...move, ...last, sourcePath } }), backTo };
}

// Else by the person.
const wasPutThere = (path: string, { undone, targetPath }: FileMoveMatch) =>
  !undone && folderOf(path) === folderOf(targetPath);

function leadOf(
  { candidates, hasMore, areOnlyClose, vanished }: Findings,
  term: string,
  home: string,
): string[] {
  const [first] = candidates;
  const facts = (move: FileMoveMatch, path: string) => ({
    source: nameOf(move.folderPath),
    rule: ruleOf(move.prompt) ?? "",
    day: moment("day", timeOf(move.createdAt)),
    folder: breadcrumb(folderOf(path), move.folderPath, home),
  });
  if (!first && vanished)
    return [t("chatHome.engine.find.lead.movedMissing", facts(vanished, vanished.currentPath))];
  if (!first) return [t("chatHome.engine.find.nothing", { term })];
  const { move, path } = first;
  const folder = breadcrumb(folderOf(path), home);
  const count = candidates.length;
  if (!move) {
    const found = hasMore ? "many" : count > 1 || areOnlyClose ? "several" : "found";
    return [t(`chatHome.engine.find.lead.${found}`, { folder, count })];
  }
  const isThere = folderOf(path) === folderOf(move.sourcePath);
  const rule = ruleOf(move.prompt);
  const isOneOfSome = rule?.includes(", "); // Activity doesn't tell which of the rules.
  const key =
    isThere && move.undone
      ? "backHome"
      : isThere || isOneOfSome || !wasPutThere(path, move)
        ? "found"
        : rule
          ? "rule"
          : "sort";
  return [
    t(`chatHome.engine.find.lead.${key}`, facts(move, path)),
    hasMore
      ? t("chatHome.engine.find.lead.alsoMany", { count: count - 1 })
      : ifAny("chatHome.engine.find.lead.alsoFound", count - 1),
  ];
}

// `areAskedBack`: the person wants all of them back, and can have that with one button.
export function showFiles(
  turn: TurnContext,
  candidates: readonly Candidate[],
  { areAskedBack = false } = {},
) {
  const files = candidates.map(({ path, move, backTo }): FoundFile => {
    const folder = breadcrumb(folderOf(path), turn.home);
    const when = move && wasPutThere(path, move) && moment("whenLower", timeOf(move.createdAt));
    const verb = move && folderOf(path) === folderOf(move.sourcePath) ? "renamed" : "moved";
    return {
      path,
      name: nameOf(path),
      location: when ? t(`chatHome.engine.find.location.${verb}`, { folder, when }) : folder,
      icon: isPhoto(path) ? "image" : "file-text",
      moveBack: backTo
        ? { to: backTo, ...(folderOf(backTo) === folderOf(path) && { isRename: true }) }
        : undefined,
      ...(areAskedBack && { isAskedBack: true }),
    };
  });
  if (files.length > 0) turn.add({ kind: "files", files });
}
