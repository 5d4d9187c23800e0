// What the web service is told about a file of which it plans the place. Whatever is unknown is left out.
import type { ScannedFile } from "../../../plan/planReview";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";

export type FileDescriptor = Record<string, unknown>;

interface Flags {
  contentRequired: boolean;
  allowFilenameOnly: boolean;
}

export function describeFiles(files: readonly ScannedFile[], folder: string, flags: Flags): FileDescriptor[] {
  const uses = new Map<string, number>();
  for (const { name } of files) uses.set(name, (uses.get(name) ?? 0) + 1);
  const goesByNames = flags.allowFilenameOnly && !flags.contentRequired;
  return files.map((file) => {
    const path = relativePath(file.path, folder);
    const { exifLocationCity, exifLocationState, exifLocationCountry, imageWidth, imageHeight } = file;
    const isSized = imageWidth && imageHeight;
    const facts: FileDescriptor = {
      name: uses.get(file.name)! > 1 && path ? path : file.name,
      creationDate: dateOf(file.createdAt),
      modifiedDate: dateOf(file.modifiedAt),
      lastAccessed: dateOf(file.accessedAt),
      exifDate: file.exifDatetimeOriginal?.replace(/^(\d{4}):(\d\d):(\d\d).*$/s, "$1-$2-$3"),
      mimeType: file.mimeType,
      finderTags: file.finderTags?.length ? file.finderTags : undefined,
      location: [exifLocationCity, exifLocationState, exifLocationCountry].filter(Boolean).join(", "),
      cameraMake: file.cameraMake,
      cameraModel: file.cameraModel,
      imageWidth: isSized ? imageWidth : undefined,
      imageHeight: isSized ? imageHeight : undefined,
      size: file.size,
      parentFolder: nameOf(folderOf(file.path)),
      relativeDir: path && folderOf(path),
      colorLabel: file.colorLabel,
      summary: file.summary?.trim() && !goesByNames ? file.summary : undefined,
      hasContent: file.hasContent || undefined,
      readinessReason: file.readinessReason,
    };
    const known = Object.entries(facts).filter(([, value]) => value);
    return { extension: file.extension ?? "", ...Object.fromEntries(known), ...flags };
  });
}

// Empty for a file outside the folder.
export function relativePath(path: string, folder: string): string {
  return isInside(path, folder) ? path.slice(joinPath(folder, "").length) : "";
}

// The core sends Unix times in seconds.
function dateOf(time: string | undefined): string | undefined {
  const seconds = Number.parseInt(time ?? "", 10);
  return seconds > 0 ? new Date(seconds * 1_000).toISOString().slice(0, 10) : undefined;
}
