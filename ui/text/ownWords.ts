// Phrases of the core whose English text is for other programs: pages have words of their own for them.
import type { PhraseCode } from "../generated/commands.ts";
import type { TextKey } from "./tables.ts";

export const kOwnWords: Partial<Record<PhraseCode, TextKey>> = {
  "program.error": "misc.fault",
};
