// The line below a file's name: "1.5 KB · PDF file · Modified Mar 5, 2026".
import type { FileMetadata } from "../../generated/commands";
import { typeBadge } from "../../search/resultTexts";
import { sizeIn } from "../../text/bytes";
import { locale, t } from "../../text/language.svelte";

export function factsLine(
  name: string,
  facts?: Pick<FileMetadata, "size" | "extension" | "modifiedAt">,
): string {
  const ext = typeBadge(facts?.extension ?? name);
  const seconds = Number(facts?.modifiedAt); // "0" when it is not known.
  const parts = [
    facts && sizeText(facts.size),
    ext && t("info.fileType", { ext }),
    seconds > 0 && t("info.modified", { date: dateText(seconds) }),
  ];
  return parts.filter(Boolean).join(" · ");
}

function sizeText(bytes: number): string {
  if (bytes < 2 ** 10) return sizeIn("b", bytes);
  return bytes < 2 ** 20 ? sizeIn("kb", bytes / 2 ** 10, 1) : sizeIn("mb", bytes / 2 ** 20, 1);
}

function dateText(seconds: number): string {
  return new Date(seconds * 1_000).toLocaleDateString(locale.current, { dateStyle: "medium" });
}
