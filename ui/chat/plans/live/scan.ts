// The files of a folder, for a sort or a rename.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { codeOf } from "../../../bridge/failure";
import type { FileMetadata } from "../../../generated/commands";
import { scanDepth } from "../../../plan/duplicates";
import { sayFailure } from "../../../text/say";
import type { Folder } from "../../model/blocks";
import { untilStopped, type TurnContext } from "../../model/turn";
import { anyName, isInCatalog, isInPackage, isPackage } from "../../safety/fileKinds";
import { ifAny, t } from "../../words/words";
import { Refusal } from "./plan";
import type { StepsCard } from "./steps";

export interface Scan {
  files: FileMetadata[]; // Without those inside packages.
  neverEmpty?: readonly string[] | undefined;
  beyondCap?: number | undefined; // Files in its folders.
  scannedAt: number;
  hasCatalog: boolean;
}

export interface ScanRequest {
  folder: Folder;
  subfolders: boolean;
  scanMode: "ai" | "aiLocal"; // It sets how many files are taken.
  overflowNote: "overflow" | "overflowRename";
}

export async function scanFolder(turn: TurnContext, steps: StepsCard, request: ScanRequest): Promise<Scan> {
  const { folder, subfolders, scanMode, overflowNote } = request;
  const { notes } = steps;
  const scannedAt = Date.now();
  steps.start("scan", t("chatHome.sort.step.scan.running", { folder: folder.name }));
  const options = {
    path: folder.path,
    maxDepth: scanDepth(subfolders),
    excludePatterns: [],
    includeHidden: false,
    scanMode,
    fileCap: null,
  };

  // Without the count the scan still tells when it was cut short.
  const count = await untilStopped(
    turn,
    call("count_files_fast", options).catch(() => undefined),
  );
  const sortBy = count?.exceeds_cap ? "mtime_desc" : null;
  const found = await untilStopped(turn, call("get_files_for_sorting", { ...options, sortBy }).catch(refuse));
  const { cap, walk_errors: errors } = found;
  if (count?.exceeds_cap) {
    notes.push(
      t(`chatHome.sort.note.${overflowNote}`, { folder: folder.name, total: count.total, cap: count.cap }),
    );
  } else if (found.truncated) {
    notes.push(t("chatHome.sort.note.truncated", { cap, total: found.total_scanned }));
  }

  const files = found.files.filter(({ path }) => !isInPackage(path));
  const isDenied = errors.samples.some(({ permission_denied }) => permission_denied);
  notes.push(
    ifAny("chatHome.sort.note.packagesSkipped", found.files.length - files.length),
    ifAny("sort.preview.unfinished", found.unfinished),
    ifAny(`chatHome.sort.note.walkErrors${isDenied ? "Permission" : ""}`, errors.count),
  );
  if (errors.count > 0) {
    const facts = { file_count: files.length, folder_path: folder.path, operation: "get_files_for_sorting" };
    analytics.trackScanWalkErrors(errors.count, errors.samples, facts);
  }
  return {
    files,
    neverEmpty: found.never_empty,
    beyondCap: found.beyond_cap_in_folders,
    scannedAt,
    hasCatalog: found.files.some(({ path }) => isInCatalog(path)),
  };
}

function refuse(failure: unknown): never {
  const error = sayFailure(failure);
  if (codeOf(failure) === "folder.refused") throw new Refusal(error, "final");
  throw new Refusal(t("chatHome.sort.error.scan", { error }));
}

// For flows that move whole things: nothing inside an app or a library may.
export function refuseInPackage(folder: Folder) {
  if (!anyName(folder.path, isPackage)) return;
  throw new Refusal(t("chatHome.sort.moves.error.package", { folder: folder.name }), "final");
}
