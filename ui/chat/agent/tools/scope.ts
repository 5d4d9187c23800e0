// Which folder the model means, and whether it may know of it: Downloads, Desktop, Documents, and what the person has
// added to Quorva or confirmed in this conversation. A refusal names a folder only in the model's own words, so that guessing names
// tells it nothing.
import { joinPath } from "../../../lib/paths";
import type { Folder } from "../../model/blocks";
import { typedTexts } from "../../model/conversation";
import { absolutePath, folderAt } from "../../model/folders";
import { kProtected, protectionOf, scopeOf } from "../../safety/protectedFolders";
import { Declined, type ToolEnvironment } from "./tool";

export const kNoDots = {
  error: "path_not_allowed",
  message: 'Folder paths can’t use "..". Give the folder’s own path.',
};
const kClosed = "No folder was chosen: the person closed the folder picker, or there is no such folder.";

export const hasDots = (path: string) => path.split("/").includes("..");

export function readRoots({ turn, folders }: ToolEnvironment): string[] {
  const standard = (["Downloads", "Desktop", "Documents"] as const).flatMap(
    (name) => folders.standard(name)?.path ?? [],
  );
  return [...(turn.conversation.confirmed ?? []), ...folders.added, ...standard];
}

export function isOpen(environment: ToolEnvironment, folder: string): boolean {
  return scopeOf(folder, readRoots(environment), environment.turn.home).kind === "ok";
}

// '"the Downloads folder"' is "Downloads".
export function cleanFolderText(given: string): string {
  const text = given.replace(/^["'“”‘’]+|["'“”‘’]+$/g, "").trim();
  return text.includes("/") ? text : text.replace(/^(?:the|my) /i, "").replace(/ folder$/i, "");
}

// Without a text, the conversation's.
export function findFolder({ turn, folders }: ToolEnvironment, given: string): Folder | undefined {
  const text = cleanFolderText(given);
  if (!text) return turn.conversation.folder ?? undefined;
  if (hasDots(text)) throw new Declined(kNoDots);
  const [first = "", ...below] = text.split("/");
  const start =
    first === "" || first === "~" ? first : (folders.resolve(first)?.path ?? joinPath("~", first));
  const path = absolutePath([start, ...below].join("/"), turn.home);
  return path ? folderAt(path) : undefined;
}

// One that exists by its name and is not protected.
export async function namedFolder(environment: ToolEnvironment, given: string): Promise<Folder> {
  const found = findFolder(environment, given);
  if (!found)
    throw new Declined({
      error: "folder_not_found",
      path: given,
      message: `Folder not found: ${given || "(none given)"}`,
    });
  const folder = folderAt(await environment.folders.meant(found.path));
  refuseProtected(folder.path, environment.turn.home, given);
  return folder;
}

export function refuseProtected(folder: string, home: string, shownAs: string) {
  const reason = protectionOf(folder, home);
  if (reason)
    throw new Declined({
      error: "protected_folder",
      path: shownAs,
      message: `Quorva doesn’t look inside ${kProtected[reason]}.`,
    });
}

export const isNamedIn = (texts: readonly string[], { name }: Folder) =>
  texts.some((text) => text.toLowerCase().includes(name.toLowerCase()));

// Without a `start` the picker begins where the files lie that were spoken of last. The person may choose another folder;
// the model is told.
export async function pickedFolder(
  environment: ToolEnvironment,
  start: Folder | undefined,
  given: string,
): Promise<Folder> {
  const { turn, folders } = environment;
  const chosen = await folders.confirm(
    turn,
    start?.path,
    start && !isNamedIn(typedTexts(turn.conversation), start),
    start?.path ?? environment.foundIn ?? turn.conversation.folder?.path,
  );
  if (!chosen) throw new Declined({ cancelled: true, path: given, message: kClosed });
  refuseProtected(chosen.path, turn.home, chosen.path);
  if (start && chosen.path !== start.path)
    environment.otherChoice = `The person chose ${chosen.path} in place of ${start.path}.`;
  return chosen;
}

export async function folderToRead(environment: ToolEnvironment, given: string): Promise<Folder> {
  const folder = await namedFolder(environment, given);
  return isOpen(environment, folder.path) ? folder : pickedFolder(environment, folder, given);
}
