// Commands that move files say in a record why they could not.
import type { ApplyError } from "../generated/commands";

const kKinds = ["permission_denied", "not_found", "io", "internal", "backup_failed"];

// Nothing for any other failure.
export function asApplyError(failure: unknown): ApplyError | undefined {
  const kind = (failure as { kind?: unknown } | null | undefined)?.kind;
  return kKinds.includes(kind as string) ? (failure as ApplyError) : undefined;
}
