// Which entities the person wants to see: of one kind, with a text in their name, or both.
import { holdsAllWords } from "../search/resultTexts";
import { shownName } from "./kinds";

export interface Filter {
  kind: string | undefined;
  text: string;
}

export const kNoFilter: Filter = { kind: undefined, text: "" };

export function matcherOf({ kind, text }: Filter): (entity: { kind: string; name: string }) => boolean {
  const wanted = text.trim().toLowerCase();
  const isWanted = (name: string) => name.toLowerCase().includes(wanted) || holdsAllWords(name, wanted);
  return (entity) =>
    (kind === undefined || entity.kind === kind) && (isWanted(entity.name) || isWanted(shownName(entity)));
}
