// The tools that look into the index and into Activity. Those know of every folder; the model hears only of the
// opened ones, and how much was left out.
import { call } from "../../../bridge/bridge";
import { errorText } from "../../../bridge/failure";
import { readsFiles } from "../../../bridge/isOn";
import type { HistoryEntry } from "../../../generated/commands";
import { cut } from "../../../lib/cut";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";
import { findQuietly, showFiles, type Candidate } from "../../answers/find";
import { shownPrompt } from "../../../plan/shownPrompt";
import { showParts } from "../../answers/partsOfChanges";
import { showUndoOptions as showUndoCard } from "../../answers/undoOptions";
import { isOrIsInside } from "../../model/folders";
import { isUndo, readSessionsUntil, ruleOf, sessionKind, timeOf } from "../../model/sessions";
import { untilStopped, type TurnContext } from "../../model/turn";
import { moment } from "../../words/when";
import { breadcrumb, t } from "../../words/words";
import { cleanFolderText, findFolder, folderToRead, isOpen } from "./scope";
import { Declined, hear, listOf, localDay, textOf, type Tool, type ToolEnvironment } from "./tool";

const kMostHits = 20;
const kMostFolders = 12;
const kMostChanges = 30;
const kMostWithNames = 10; // Of the other changes only the folders are told.
const kLongestWish = 400;

const when = (time: string) => moment("whenLower", timeOf(time));

function notShown(count: number, isSeen = false) {
  const message = `${isSeen ? "The person sees " : ""}${count} more in folders the person hasn’t opened to you.`;
  return count > 0 && { not_shown: count, message };
}

// An empty index finds nothing, which says nothing about the files.
class NothingRead extends Error {
  constructor(reads: boolean) {
    super(
      reads
        ? "Quorva has read no folder yet, so it could not search. find_moved_file finds files by their names."
        : "Reading files is off, so Quorva could not search. The person can turn on “Analyze file contents” in [Settings](/settings#general). find_moved_file finds files by their names.",
    );
    this.shown = t(`chatHome.engine.agent.step.${reads ? "nothingRead" : "onlyNames"}`);
  }
  readonly shown: string;
}

// Shows a line while the core is asked. When that fails, the result is the error and an empty list of this name.
async function withLine<Answer>(
  { turn, lines }: ToolEnvironment,
  [running, done, failed = done]: [string, string, string?],
  list: string,
  question: Promise<Answer>,
) {
  const endLine = lines.add(running);
  const answered = question.catch((failure) => {
    if (!turn.signal.aborted) endLine("failed", failure instanceof NothingRead ? failure.shown : failed);
    throw new Declined({ error: errorText(failure), [list]: [] });
  });
  const answer = await untilStopped(turn, answered);
  endLine("done", done);
  return answer;
}

export const searchFiles: Tool = async (environment, given) => {
  const query = textOf(given["query"]);
  if (!query) return { results: [] };
  const hits = await withLine(
    environment,
    [
      t("chatHome.engine.agent.step.search", { query }),
      t("chatHome.engine.agent.step.searchDone", { query }),
      t("chatHome.engine.agent.step.searchFailed", { query }),
    ],
    "results",
    searchIndex(query),
  );
  const paths = hits.flatMap(({ filePath }) => filePath || []).slice(0, kMostHits);
  const open = paths.filter((path) => isOpen(environment, folderOf(path)));
  for (const path of open) hear(environment, path);
  if (paths[0]) environment.foundIn = folderOf(paths[0]);
  return {
    results: await untilStopped(
      environment.turn,
      Promise.all(
        open.map(async (path) => ({
          name: nameOf(path),
          folder: folderOf(path),
          modified: await lastChange(path),
        })),
      ),
    ),
    ...(paths.length === 0 && {
      message:
        "Nothing was found. Try other words, also in other languages. Only folders that Quorva has read were searched: in the others, find_moved_file finds files by their names.",
    }),
    ...notShown(paths.length - open.length),
  };
};

// Each file that the model's answer names gets the buttons that open it, once and in its order. When it names none, those
// that were looked for by name do. What is said before a plan is no answer: other files than these are in the plan.
export function showNamedFiles({ turn, heard }: ToolEnvironment, said: string, isAnswer: boolean) {
  const plain = (text: string) => text.normalize("NFC").toLowerCase();
  const stemOf = (name: string) => name.replace(/(?<=.{5})\.[^.]+$/, "");
  const all = [...heard.keys()].filter((path) => isAnswer || heard.get(path));
  function named(part: (name: string) => string) {
    let text = plain(said);
    const places = new Map<string, number>();
    // "tax 2026.pdf" doesn't name "2026.pdf".
    for (const name of all.map((path) => part(plain(nameOf(path)))).sort((a, b) => b.length - a.length)) {
      if (places.has(name) || !text.includes(name)) continue;
      places.set(name, text.indexOf(name));
      text = text.replaceAll(name, " ".repeat(name.length));
    }
    const placeOf = (path: string) => places.get(part(plain(nameOf(path))));
    return all.filter((path) => placeOf(path) !== undefined).sort((a, b) => placeOf(a)! - placeOf(b)!);
  }
  const whole = named((name) => name);
  const files = whole.length > 0 ? whole : named(stemOf); // Some answers leave out ".pdf".
  const shown = shownIn(turn);
  const isNone = isAnswer && files.length === 0 && !all.some((path) => shown.has(path));
  const wanted = isNone ? all.filter((path) => heard.get(path)) : files;
  showOnce(
    turn,
    wanted.map((path) => heard.get(path) ?? { path }),
  );
}

function shownIn(turn: TurnContext): Set<string> {
  const blocks = turn.addedIds.map((id) => turn.get(id));
  return new Set(
    blocks.flatMap((block) => (block?.kind === "files" ? block.files.map(({ path }) => path) : [])),
  );
}

function showOnce(turn: TurnContext, candidates: readonly Candidate[]) {
  const shown = shownIn(turn);
  showFiles(
    turn,
    candidates.filter(({ path }) => !shown.has(path)),
  );
}

async function searchIndex(query: string) {
  const hits = await call("typeahead_search", { query, limit: kMostHits });
  if (hits.length === 0 && (await call("search_index_health")).contentRows === 0)
    throw new NothingRead(await readsFiles());
  return hits;
}

export const findMovedFile: Tool = async (environment, given) => {
  const name = textOf(given["name"]);
  if (!name) return { files: [], error: "No name given." };
  const { turn, lines } = environment;
  const endLine = lines.add(t("chatHome.engine.agent.step.search", { query: name }));
  const findings = await findQuietly(turn, name);
  const { candidates, hasMore, vanished, hasIndexFailed, hasActivityFailed } = findings;
  const hasFailed = hasIndexFailed && hasActivityFailed;
  endLine(hasFailed ? "failed" : "done", t("chatHome.engine.agent.step.searchDone", { query: name }));
  if (hasFailed) return { files: [], error: "search unavailable" };

  const open = candidates.filter(({ path }) => isOpen(environment, folderOf(path)));
  for (const candidate of open) hear(environment, candidate.path, candidate);
  showOnce(
    turn,
    candidates.filter((candidate) => !open.includes(candidate)),
  );
  if (candidates[0]) environment.foundIn = folderOf(candidates[0].path);
  const gone = vanished?.currentPath;
  const goneFrom = gone && placeOf(environment, gone);
  return {
    files: await describeAll(environment, open),
    ...(candidates.length === 0 && {
      message: "No name has all these words. Try fewer, or look into folders.",
    }),
    // Else "May is missing" is said of what only didn't fit in here.
    ...(hasMore && { message: "These are the first of more files. list_folder tells all of a folder." }),
    ...(goneFrom && { moved_but_gone: { name: nameOf(gone), was_moved_into: goneFrom } }),
    ...notShown(candidates.length - open.length, true),
  };
};

// Nothing for a folder that is not open.
function placeOf(environment: ToolEnvironment, file: string): string | undefined {
  return isOpen(environment, folderOf(file)) ? breadcrumb(folderOf(file), environment.turn.home) : undefined;
}

// "2026-03-04", as in the list of a folder.
const lastChange = (path: string) =>
  call("get_file_metadata", { path }).then(
    ({ modifiedAt }) => (+modifiedAt ? localDay(new Date(+modifiedAt * 1000)) : undefined),
    () => undefined,
  );

const describeAll = (environment: ToolEnvironment, files: readonly Candidate[]) =>
  untilStopped(environment.turn, Promise.all(files.map((file) => describeFound(environment, file))));

async function describeFound(environment: ToolEnvironment, { path, move, backTo }: Candidate) {
  const found = {
    name: nameOf(path),
    now_in: placeOf(environment, path),
    modified: await lastChange(path),
  };
  if (!move || move.undone) return found;
  const rule = ruleOf(move.prompt);
  const cause = rule ? `rule “${rule}”` : `${nameOf(move.folderPath)} sort`;
  return {
    ...found,
    was_in: backTo && placeOf(environment, backTo),
    moved_when: when(move.createdAt),
    moved_by: isOpen(environment, move.folderPath) ? cause : undefined,
  };
}

export const getActivity: Tool = async (environment, given) => {
  const asked = typeof given["limit"] === "number" ? Math.trunc(given["limit"]) : 0;
  const limit = Math.min(Math.max(asked || 5, 1), kMostChanges);
  const text = textOf(given["folder"]);
  const folder = text ? await folderToRead(environment, text) : undefined;
  const isWanted = ({ folderPath }: HistoryEntry) => !folder || isOrIsInside(folderPath, folder.path);
  const isShown = (session: HistoryEntry) => isWanted(session) && isOpen(environment, session.folderPath);
  const all = await withLine(
    environment,
    [t("chatHome.engine.agent.step.activity"), t("chatHome.engine.agent.step.activityDone")],
    "sessions",
    readSessionsUntil((read) => read.filter(isShown).length >= limit),
  );
  const open = all.filter(isShown);
  const sessions = open.slice(0, limit).map(async (session, place) => ({
    id: session.id,
    when: when(session.createdAt),
    // The undo of a single file has that file in place of a folder.
    folder: session.sessionType === "revert" ? folderOf(session.folderPath) : session.folderPath,
    file: session.sessionType === "revert" ? nameOf(session.folderPath) : undefined,
    kind: sessionKind(session),
    wish: isUndo(session) ? undefined : cut(shownPrompt(session.prompt), kLongestWish) || undefined,
    files: session.fileCount,
    folders_created: session.foldersCreated,
    went_into: await foldersOf(session, place < kMostWithNames),
    put_back: session.opsRestored || undefined,
    undone: session.status === "undone" || (session.opsTotal > 0 && session.opsRestored >= session.opsTotal),
  }));
  return {
    sessions: await untilStopped(environment.turn, Promise.all(sessions)),
    ...notShown(all.filter(isWanted).length - open.length),
  };
};

// The fullest ones first, each with how many files went there and the new names of some: "the same as last time"
// means these, also where they lie in a folder that isn't open. Undone files count, too: they had been sorted so.
async function foldersOf({ id, folderPath }: HistoryEntry, hasNames: boolean) {
  const details = await call("get_session_details", { sessionId: id }).catch(() => undefined);
  const byFolder = new Map<string, string[]>();
  for (const { targetPath } of details?.operations ?? []) {
    const folder = folderOf(targetPath);
    byFolder.set(folder, [...(byFolder.get(folder) ?? []), nameOf(targetPath)]);
  }
  return [...byFolder]
    .toSorted(([, some], [, others]) => others.length - some.length)
    .slice(0, kMostFolders)
    .map(([folder, names]) => ({
      folder: isInside(folder, folderPath) ? folder.slice(joinPath(folderPath, "").length) : folder,
      files: names.length,
      such_as: hasNames ? names.slice(0, Math.ceil(kMostFolders / byFolder.size)) : undefined,
    }));
}

export const showUndoOptions: Tool = async (environment, given) => {
  const { turn } = environment;
  const [sessionIds = [], items = []] = ["changes", "items"].map((name) =>
    listOf(given[name]).map(textOf).filter(Boolean),
  );
  const text = textOf(given["folder"]);
  const folder = text ? findFolder(environment, text) : undefined;
  if (items.length > 0) return showSomeFiles(environment, items, sessionIds, folder?.path);
  const { blockId, sessions, error } = await showUndoCard(turn, {
    folder,
    folderName: cleanFolderText(text),
    ...(sessionIds.length > 0 && { sessionIds }),
    isQuiet: true,
  });
  if (error) return { options: [], error };
  const block = blockId ? turn.get(blockId) : undefined;
  if (block?.kind !== "undoList")
    return { options: [], message: "Nothing Quorva changed there can be undone." };

  const open = new Set(
    sessions.filter(({ folderPath }) => isOpen(environment, folderPath)).map(({ id }) => id),
  );
  const options = block.undoList.items
    .toReversed() // As the person sees them.
    .filter(({ sessionId }) => open.has(sessionId))
    .map(({ sessionId, title, detail }) => ({ session_id: sessionId, title, detail }));
  return { block_id: blockId, options, ...notShown(sessions.length - options.length, true) };
};

async function showSomeFiles(
  environment: ToolEnvironment,
  items: string[],
  sessionIds: string[],
  place?: string,
) {
  const files = await showParts(environment.turn, items, sessionIds, place);
  if (files.length === 0)
    return { files, message: "No file of that name can be put back. get_activity tells what was changed." };
  const open = files.filter(({ path }) => isOpen(environment, folderOf(path)));
  return {
    files: await describeAll(environment, open),
    ...notShown(files.length - open.length),
    message: "The person sees all of them, with a button that puts them back. Nothing else is to be done.",
  };
}
