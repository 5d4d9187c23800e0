// The files of a folder that may go to Clio, and what the index knows of them.
import { call } from "../../bridge/bridge";
import type { FileForMatching, FileMetadata, KnownContent } from "../../generated/commands";
import { joinPath, onOneLine } from "../../lib/paths";

export const kArchive = "Quorva Uploaded";
export const kDepth = 8;
const kMostFiles = 5_000;
const kAskedAtOnce = 200;

export type ListedFile = FileForMatching & Partial<KnownContent>;

export interface Listing {
  files: ListedFile[];
  stamps: Map<string, string>; // By path. A file that has changed has another.
  alreadyUploaded: number;
  total: number; // More than there are files when these are only the first.
}

const scanOf = (path: string) =>
  call("get_files_for_sorting", { path, maxDepth: kDepth, includeHidden: false, sortBy: "name" });

const stampsOf = (files: readonly FileMetadata[]) =>
  new Map(files.map(({ path, size, modifiedAt }) => [path, `${size} ${modifiedAt}`]));

export const readStamps = async (root: string) => stampsOf((await scanOf(root)).files);

export async function listFiles(root: string): Promise<Listing> {
  const scan = await scanOf(root);
  const found = scan.files.filter(({ path }) => !path.includes(`/${kArchive}/`));
  const filePaths = found.map(({ path }) => path);
  // The queue asks again before it sends anything.
  const matters = await call("clio_previously_uploaded", { filePaths }).catch((failure) => {
    console.warn("[clio] it is not known which files are uploaded:", failure);
  });
  const fresh = found.filter((_, place) => (matters?.[place] ?? null) === null);
  const forMatching = ({ name, path, extension }: FileMetadata, place: number): FileForMatching => ({
    file_id: `f${place}`,
    name,
    path,
    root,
    doc_type: extension || null,
  });
  return {
    files: fresh.slice(0, kMostFiles).map(forMatching),
    stamps: stampsOf(fresh),
    alreadyUploaded: found.length - fresh.length,
    total: fresh.length + (scan.truncated ? Math.max(1, scan.total_scanned - scan.files.length) : 0),
  };
}

export async function withContents(files: readonly ListedFile[]): Promise<ListedFile[]> {
  const known: ListedFile[] = [];
  for (let start = 0; start < files.length; start += kAskedAtOnce) {
    const group = files.slice(start, start + kAskedAtOnce);
    const filePaths = group.map(({ path }) => path);
    const contents = await call("clio_known_contents", { filePaths }).catch((failure) => {
      console.warn("[clio] files are matched by their names alone:", failure);
    });
    known.push(...group.map((file, place) => ({ ...file, ...contents?.[place] })));
  }
  return known;
}

// As in "Smith/Scan.pdf": two clients' folders may each hold a file of that name.
export const pathBelow = (root: string, path: string) => onOneLine(path.slice(joinPath(root, "").length));

export const countAnalyzed = (files: readonly ListedFile[]) =>
  files.filter(({ entities }) => entities?.length).length;

// They can be read, and have not been.
export const countUnread = (files: readonly ListedFile[]) =>
  files.filter(({ readiness }) => readiness === "pending").length;

// E-mails, for example. With content analysis off nobody knows, and nothing was read.
export const isUnreadable = ({ readiness, readinessReason }: ListedFile) =>
  readiness === "unreadable" || (readiness === "metadata" && readinessReason !== "analysis_disabled");
