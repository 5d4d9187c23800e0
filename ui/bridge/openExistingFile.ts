// Opens a file with its usual program. Of one that is gone the core opens the folder, and doesn't call that a failure.
// Here it is one, so that whoever sees that folder is told why.
import type { PhraseCode } from "../generated/commands";
import { call } from "./bridge";
import { codeOf } from "./failure";

const kGone: (PhraseCode | undefined)[] = ["files.missing", "files.gone", "files.no_longer_there"];

export const isFileGone = (failure: unknown) => kGone.includes(codeOf(failure));

export async function openExistingFile(path: string) {
  await call("open_file", { path });
  await call("get_file_metadata", { path }).catch((failure) => {
    if (isFileGone(failure)) throw failure;
  });
}
