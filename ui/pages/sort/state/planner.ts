// The core plans a sort. For a few files Quorva's web service asks the model, so that one can watch it answer.
import { call } from "../../../bridge/bridge";
import type { PlannedFile, SortingResult, SortProgress } from "../../../generated/commands";
import type { ScannedFile, Wish } from "../../../plan/planReview";
import { runTask } from "../../../bridge/runTask";
import { contentLanguageName } from "../../../text/language.svelte";
import type { FolderConstraint } from "../logic/destinations";
import { describeFiles } from "../logic/fileDescriptor";
import { watchAnswer } from "../logic/planStream";
import { kDefaultPrompt } from "../logic/quickPrompts";
import type { Work } from "./work.svelte";

export interface PlanRequest extends Wish {
  files: readonly ScannedFile[];
  constraint: FolderConstraint | undefined;
  isScoped: boolean; // The wish is about some of the files only.
  onlyExisting: boolean; // It wants no new folders.
  withoutCopies: boolean; // They are set aside.
  startOver: boolean;
  withoutModel: boolean; // By type and date.
}

const kMostStreamed = 200; // Files.

// What the model has answered. Nothing when the core should ask it.
export async function watchModel(request: PlanRequest, work: Work): Promise<string | undefined> {
  const { files, folder, constraint, contentRequired, allowFilenameOnly } = request;
  const isUnusual =
    request.onlyExisting ||
    request.withoutCopies ||
    constraint?.folder_notes ||
    files.some(({ readiness, copyOf }) => readiness === "unreadable" || copyOf);
  if (files.length > kMostStreamed || isUnusual) return undefined; // The core knows more of it.
  const whole = { path: folder, maxDepth: 4, maxEntries: 2_000 };
  const existing = await work.ask(call("list_folder_tree", whole).catch((): string[] => []));
  const body = {
    files: describeFiles(files, folder, { contentRequired, allowFilenameOnly }),
    sorting_prompt: request.prompt || kDefaultPrompt,
    rename_files: request.renameFiles,
    include_reasoning: true,
    content_language: contentLanguageName(),
    ...(existing.length ? { existing_folders: existing } : {}),
    ...constraint,
    scoped: request.isScoped,
  };
  const show = (feed: PlannedFile[]) =>
    work.show({ filesProcessed: feed.length, totalFiles: files.length, status: "streaming", feed });
  show([]);
  const answer = await work.ask(watchAnswer(body, work.signal, show));
  if (answer === undefined) work.clear();
  return answer;
}

export function plan(request: PlanRequest, work: Work, answer?: string): Promise<SortingResult> {
  const { files, folder, constraint, contentRequired, allowFilenameOnly } = request;
  const show = (progress: SortProgress) => work.show(progress);
  const args = {
    files: files.map((file) => ({ ...file, contentRequired, allowFilenameOnly })),
    basePath: folder,
    prompt: request.prompt || kDefaultPrompt,
    renameFiles: request.renameFiles || null,
    allowedFolders: constraint?.allowed_folders ?? null,
    unmatchedFallback: constraint?.unmatched_fallback ?? null,
    leaveUnmatched: constraint?.leave_unmatched ?? null,
    strictSubfolderMatch: constraint?.strict_subfolder_match ?? null,
    folderNotes: constraint?.folder_notes ?? null,
    contentLanguage: contentLanguageName(),
    scoped: request.isScoped || null,
    onlyExisting: request.onlyExisting || null,
    withoutCopies: request.withoutCopies || null,
    startOver: request.startOver || null,
    withoutModel: request.withoutModel || null,
    answer: answer ?? null,
  };
  if (answer === undefined) show({ filesProcessed: 0, totalFiles: files.length, status: "starting" });
  return work.follow(runTask("preview_sort", args, { "sort-progress": show }));
}
