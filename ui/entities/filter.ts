// Which entities the person wants to see: of one kind, with a text in their name, or both.
import { holdsAllWords } from "../search/resultTexts";

export interface Filter {
  kind: string | undefined;
  text: string;
}

export const kNoFilter: Filter = { kind: undefined, text: "" };

export function matcherOf({ kind, text }: Filter): (entity: { kind: string; name: string }) => boolean {
  const wanted = text.trim().toLowerCase();
  return ({ kind: ownKind, name }) =>
    (kind === undefined || ownKind === kind) &&
    (name.toLowerCase().includes(wanted) || holdsAllWords(name, wanted));
}
