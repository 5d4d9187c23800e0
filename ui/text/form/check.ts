// Holds a translation against the English texts. The build fails on what this finds.

// These tables stay English, but for what frames a translated page, or stands in one line with translated words.
const kEnglishOnly = /^(chatHome|uiux|syncSettings)\./;
const kFrame = [
  /^(chatHome\.shell|uiux\.nav)\./,
  /^uiux\.(sort\.activityTitle|rules\.title|settings\.ai(Label|Subtitle))$/,
  /^uiux\.folders\.(active|paused|unwatched|none)\b/,
  /^uiux\.sort\.copy\.(sort\.preview|duplicates)\.assurance\b/,
];

type Texts = Record<string, string>;

/** Answers a line for each key that is missing, is not needed, or has other placeholders. */
export function faults(english: Texts, translated: Texts): string[] {
  const isTranslated = (key: string) => !kEnglishOnly.test(key) || kFrame.some((part) => part.test(key));
  const core = Object.keys(english).filter(isTranslated);
  const unknown = Object.keys(translated).filter((key) => !core.includes(key));
  return [
    ...core.filter((key) => !translated[key]).map((key) => `${key} is missing`),
    ...unknown.map((key) => `${key} is not translated, or has no English text`),
    ...core
      .filter(
        (key) => translated[key] && placeholders(key, translated[key]) !== placeholders(key, english[key]!),
      )
      .map((key) => `${key} has other placeholders than the English text`),
  ];
}

// "One file" needs no number.
function placeholders(key: string, text: string): string {
  const names = text.match(/\{\w+\}/g) ?? [];
  return names
    .filter((name) => !(key.endsWith(".one") && name === "{count}"))
    .sort()
    .join();
}

/**
 * Answers the keys that no page seems to use. A key may be built from parts, `sort.toast.${name}`, so one whose
 * beginning stands before a "${" counts as used.
 */
export function unused(english: Texts, sources: string): string[] {
  const quoted = new Set([...sources.matchAll(/["'`]([\w.]+)["'`]/g)].map((match) => match[1]!));
  const beginnings = [...new Set([...sources.matchAll(/`([\w.]+)\$\{/g)].map((match) => match[1]!))];
  return Object.keys(english).filter((key) => {
    const base = key.replace(/\.(one|other)$/, "");
    const names = [key, base].flatMap((name) => [name, name.slice(name.indexOf(".") + 1)]);
    return !names.some((name) => quoted.has(name) || beginnings.some((start) => name.startsWith(start)));
  });
}
