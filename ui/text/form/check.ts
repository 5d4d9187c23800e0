// Holds a translation against the English texts.
import { createHash } from "node:crypto";

type Texts = Record<string, string>;

/** Stands for an English text in ui/text/translatedFrom.json, which has one for each text that was translated. */
export function hashOf(text: string): string {
  return createHash("sha256").update(text).digest("hex").slice(0, 8);
}

/** Answers the English texts that have changed since they were translated. */
export function changed(english: Texts, translatedFrom: Texts): Texts {
  return Object.fromEntries(
    Object.entries(english).filter(([key, text]) => (translatedFrom[key] ?? hashOf(text)) !== hashOf(text)),
  );
}

/** Answers a line for each key that is not needed, is empty, or has other placeholders. The build fails on them. */
export function faults(english: Texts, translated: Texts): string[] {
  return Object.entries(translated).flatMap(([key, text]) => {
    const original = english[key];
    if (original === undefined) return [`${key} has no English text`];
    if (!text) return [`${key} is empty`];
    if (placeholders(key, text) === placeholders(key, original)) return [];
    return [`${key} has other placeholders than the English text`];
  });
}

/** Answers the English texts that have no translation yet. */
export function missing(english: Texts, translated: Texts): Texts {
  return Object.fromEntries(Object.entries(english).filter(([key]) => !(key in translated)));
}

// Also the signs of Markdown, and where links lead. "One file" needs no number.
function placeholders(key: string, text: string): string {
  const names = text.match(/\{\w+\}|\]\(\S+?\)|\*\*|`/g) ?? [];
  return names
    .filter((name) => !(key.endsWith(".one") && name === "{count}"))
    .sort()
    .join();
}

/**
 * Answers the keys that no page seems to use. A key may be built from parts, `sort.toast.${name}`, so one whose
 * beginning stands before a "${" counts as used. What the core says comes with its key.
 */
export function unused(english: Texts, sources: string): string[] {
  const quoted = new Set([...sources.matchAll(/["'`]([\w.]+)["'`]/g)].map((match) => match[1]!));
  const beginnings = [...new Set([...sources.matchAll(/`([\w.]+)\$\{/g)].map((match) => match[1]!))];
  return Object.keys(english).filter((key) => {
    if (key.startsWith("core.")) return false;
    const base = key.replace(/\.(one|other)$/, "");
    const names = [key, base].flatMap((name) => [name, name.slice(name.indexOf(".") + 1)]);
    return !names.some((name) => quoted.has(name) || beginnings.some((start) => name.startsWith(start)));
  });
}
