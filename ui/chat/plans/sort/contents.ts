// Reads what is inside the files before they are planned.
import { call } from "../../../bridge/bridge";
import type { FileContentSignal } from "../../../generated/commands";
import type { ScannedFile } from "../../../plan/planReview";
import { untilStopped, type TurnContext } from "../../model/turn";

// The files with what the index knows of them. Nothing when it cannot tell.
export async function withSignals<File extends ScannedFile>(turn: TurnContext, files: readonly File[]) {
  const paths = files.map(({ path }) => path);
  const signals = await untilStopped(
    turn,
    call("get_file_content_signals", { paths }).catch(() => undefined),
  );
  const byPath = new Map(signals?.map((signal) => [signal.path, signal]));
  return (
    signals && files.map((file): File & Partial<FileContentSignal> => ({ ...file, ...byPath.get(file.path) }))
  );
}

export const isPending = ({ readiness }: ScannedFile) => readiness === "pending";
