// The service's calls for Google Drive. The files never pass through the program.
import type { SaidPhrase } from "../../../generated/commands";
import { ask } from "../../../integrations/client";
import { sentences } from "../../../text/language.svelte";
import { say } from "../../../text/say";

export interface Row {
  file_id: string; // Names are not unique.
  file: string;
  targetFolder: string;
  renamed_file?: string;
}

export interface Wish {
  folder_id: string;
  prompt: string;
  rename_files: boolean;
  include_subdirectories: boolean;
}

export interface Preview {
  job_id: string;
  sortingPlan: Row[];
  newFolders: string[];
  presentFolders?: string[]; // By their paths below the sorted folder, which is ".".
  staying?: { file: string; reason: string; reasonPhrase: SaidPhrase | null }[];
  warning?: string;
  warningPhrases?: SaidPhrase[];
  subfolders_skipped: string[];
  drive: { file_ids: string[] };
}

export interface Applied {
  job_id: string;
  moved: number;
  skipped: number;
  failed: number;
  failed_files?: string[]; // Their names.
  stopped: boolean; // By the person, before all files had their turn.
  undo_recovery_version: number;
  drive_folder_web_view_link?: string;
}

export interface Undone {
  restored: number;
  restored_total?: number;
  failed: number;
  failed_files?: string[]; // Their first names.
  stopped: boolean; // By the person, while files were left.
  folders_retained: boolean;
  status: string;
}

export interface Job {
  job_id: string;
  folder_name: string;
  moved?: number;
  status: string; // "applied", "partial", "undo_partial", "undone"
  undo_retryable: boolean;
  applied_at: string | null;
  undone_at: string | null;
  created_at: string;
  undo_recovery_version: number;
  undo_unavailable_reason?: string;
}

export const canBeUndone = ({ undo_recovery_version }: Applied | Job) => undo_recovery_version === 1;

// In the order in which they first appear.
export const destinationsOf = (rows: Row[]) => [
  ...new Set(rows.map(({ targetFolder }) => targetFolder.trim()).filter(Boolean)),
];

// No file goes there, so such a row is left out. Without a folder a file stays in its own; "." is the sorted
// folder itself.
export const isBad = ({ targetFolder }: Row) =>
  !["", "."].includes(targetFolder.trim()) &&
  targetFolder.split("/").some((part) => /^\.{0,2}$/.test(part.trim()));

// "ortega/2024" is in "Ortega", if that is there. A name in Drive may have a slash: "Miller / Sons" is known as
// "Miller _ Sons".
export function folderMeant(typed: string, present: readonly string[] = []): string {
  const plain = (path: string) =>
    path
      .normalize()
      .toLowerCase()
      .replace(/\s*\/\s*/g, "/");
  const find = (path: string) =>
    present.find((folder) => folder === path) ??
    present.find((folder) => plain(folder) === plain(path)) ??
    present.find((folder) => plain(folder.replaceAll("_", "/")) === plain(path));
  const text = typed.trim();
  for (let end = text.length; end > 0; end = text.lastIndexOf("/", end - 1)) {
    const found = find(text.slice(0, end));
    if (found) return found + text.slice(end);
  }
  return text;
}

// A newer service may warn of something that these pages cannot say.
export function warningOf({ warning, warningPhrases }: Preview): string | undefined {
  const said = warningPhrases?.map((phrase) => say("", phrase));
  return said?.every(Boolean) ? sentences(said) : warning;
}

export const driveCalls = {
  picker: () => ask<{ picker_url: string }>("POST", "google-drive/picker-nonce", {}),
  preview: (wish: Wish, signal: AbortSignal) =>
    ask<Preview>("POST", "google-drive/sort/preview", wish, signal),
  apply: (preview: Preview, rows: Row[], include_subdirectories: boolean) =>
    ask<Applied>("POST", "google-drive/sort/apply", {
      job_id: preview.job_id,
      plan: { newFolders: destinationsOf(rows), sortingPlan: rows },
      file_ids: preview.drive.file_ids,
      include_subdirectories,
    }),
  stop: (job_id: string) => ask("POST", "google-drive/sort/stop", { job_id }),
  undo: (job_id: string) => ask<Undone>("POST", "google-drive/sort/undo", { job_id }),
  jobs: async () => (await ask<{ results: Job[] }>("GET", "google-drive/sort/jobs?limit=50")).results,
};
