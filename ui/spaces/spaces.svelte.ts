// The person's Spaces, for every page and the status bar. On screen they are called "Folders".
//
//   spaces.all                                                       oldest first
//   await changeSpace(id, (space) => withRules(space, [ruleId], true));
//
// Changes throw what the core refuses with. When one has ended, the list here is up to date.
import { call, listen } from "../bridge/bridge";
import { codeOf, Failure } from "../bridge/failure";
import type { Space, WatcherStatus } from "../generated/commands";
import { nameOf, onOneLine } from "../lib/paths";
import { list, t } from "../text/language.svelte";
import { say, sayFailure } from "../text/say";

const kUsualPrompt = "Organize files logically";

let all = $state.raw<Space[]>();
let watcher = $state.raw<WatcherStatus>();
let gone = $state.raw<ReadonlySet<string>>(new Set()); // Folders. lookForFolders() has missed them.
let error = $state("");

export const spaces = {
  get all(): readonly Space[] {
    return all ?? [];
  },
  get isLoaded(): boolean {
    return all !== undefined;
  },
  // Why the last reading failed. The list is then the one from before.
  get error(): string {
    return error;
  },
  // Why the folder is not watched although it should be, such as a drive that was pulled.
  whyUnwatched({ id, paused, folderPath }: Space): string | undefined {
    if (paused) return undefined;
    const reason = watcher?.unwatched?.[id];
    if (reason) return say(reason, watcher?.unwatched_phrases?.[id]);
    return gone.has(folderPath) ? t("core.unwatched.folder_away") : undefined;
  },
  isGone({ id, folderPath }: Space): boolean {
    return gone.has(folderPath) || watcher?.unwatched_phrases?.[id]?.code === "unwatched.folder_away";
  },
};

// Those that are set to run this rule on new files.
export function spacesFilingBy(ruleId: string | null | undefined): Space[] {
  return spaces.all.filter((space) => space.autoRunOnChange && space.ruleIds.some((id) => id === ruleId));
}

export function listOfNames(some: readonly Space[]): string {
  return list(some.map(({ name }) => t("common.quoted", { text: onOneLine(name) })));
}

export function spaceAddress(id: string): string {
  return `/spaces?id=${encodeURIComponent(id)}`;
}

export function watchSpaces(): Promise<() => void> {
  return listen("watcher-status-changed", loadSpaces);
}

export function loadSpaces(): Promise<void> {
  return inTurn(read);
}

// A folder that has a Space already keeps that one as it is.
export function addSpace(
  folderPath: string,
  { name = nameOf(folderPath), prompt = kUsualPrompt, kgIngest = true } = {},
): Promise<Space> {
  return change(() => call("create_space", { name, folderPath, prompt, kgIngest }));
}

// The core takes only whole records. This one is read anew first, or a change of its rules could take back a pause.
export function changeSpace(id: string, changed: (space: Space) => Partial<Space>): Promise<Space> {
  return change(async () => {
    const space = (await call("get_spaces")).find((other) => other.id === id);
    if (!space)
      throw new Failure({ error: `Space not found: ${id}`, code: "spaces.gone", facts: { space: id } });
    return call("update_space", { space: { ...space, ...changed(space) } });
  });
}

export function withRules({ ruleIds }: Space, ids: string[], areAssigned: boolean): Pick<Space, "ruleIds"> {
  return {
    ruleIds: areAssigned ? [...new Set([...ruleIds, ...ids])] : ruleIds.filter((id) => !ids.includes(id)),
  };
}

export async function setPaused(spaceId: string, isPaused: boolean) {
  await change(() => call(isPaused ? "pause_space" : "resume_space", { spaceId }));
}

export async function removeSpace(spaceId: string) {
  await change(() => call("delete_space", { spaceId }));
}

const askedFor = new Set<string>(); // A drive that does not answer is asked only once.

// The core tells only of folders that it watches live.
export async function lookForFolders() {
  const look = async (path: string) => {
    if (askedFor.has(path)) return;
    askedFor.add(path);
    const isGone = await call("count_files_fast", { path, maxDepth: 1 }).then(
      () => false,
      (failure) => codeOf(failure) === "folder.gone",
    );
    askedFor.delete(path);
    if (isGone === gone.has(path)) return;
    const others = [...gone].filter((other) => other !== path);
    gone = new Set(isGone ? [...others, path] : others);
  };
  await Promise.all(spaces.all.map(({ folderPath }) => look(folderPath)));
}

async function read() {
  try {
    [all, watcher] = await Promise.all([call("get_spaces"), call("get_watcher_status")]);
    if (gone.size > 0) void lookForFolders(); // It may be there again.
    error = "";
  } catch (failure) {
    error = sayFailure(failure);
  }
}

function change<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  return inTurn(() => work().finally(read));
}

// One after the other, so that no change is built on a record that another is about to replace.
let last: Promise<unknown> = Promise.resolve();

function inTurn<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const answer = last.then(work);
  last = answer.catch(() => {}); // Its caller hears of that.
  return answer;
}
