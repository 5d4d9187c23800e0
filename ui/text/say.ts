// What the core says to people, in the language of the pages. Its English text is shown where there is no phrase: words
// of others, and older entries.
//
//   toast.error(t("spaces.addFailed", { error: sayFailure(failure) }));
//   {say(file.reason, file.reasonPhrase)}
import { errorText, Failure } from "../bridge/failure";
import type { SaidPhrase } from "../generated/commands";
import { locale, number, t } from "./language.svelte";
import type { Parameters } from "./translate";

// They may begin small, since most stand behind a colon.
const kCauses = /^(?:system\.(?!(?:program_)?failed$)|database\.)/;

export function sayFailure(failure: unknown): string {
  return say(errorText(failure), failure instanceof Failure ? failure.phrase : undefined);
}

export function say(text: string, phrase?: SaidPhrase | null): string {
  const said = phrase && worded(phrase);
  return said && kCauses.test(phrase.code) ? said.charAt(0).toUpperCase() + said.slice(1) : (said ?? text);
}

// Nothing when a newer service says what these pages don't know, be it only as a fact.
function worded(phrase: SaidPhrase): string | undefined {
  const facts = factsOf(phrase);
  const key = `core.${phrase.code}` as const;
  const said = facts && t(key, facts);
  return said === key ? undefined : said;
}

// A list of texts, whose phrases are missing where none has one.
export function sayAll(texts: readonly string[], phrases?: readonly (SaidPhrase | null)[] | null): string[] {
  return texts.map((text, i) => say(text, phrases?.[i]));
}

function time(text: string): string {
  const at = Date.parse(text);
  const format = new Intl.DateTimeFormat(locale.current, { dateStyle: "medium", timeStyle: "short" });
  return Number.isNaN(at) ? text : format.format(at);
}

function factsOf({ facts }: SaidPhrase): Parameters | undefined {
  const said = Object.entries(facts).map(([name, fact]): [string, string | number | undefined] => {
    if (typeof fact === "number") return [name, name === "count" ? fact : number(fact)];
    if (name === "when" && typeof fact === "string") return [name, time(fact)];
    // Names of files are anything, but stand on one line.
    return [name, typeof fact === "string" ? fact.replace(/\s*[\r\n]\s*/g, " ") : worded(fact)];
  });
  if (said.some(([, value]) => value === undefined)) return undefined;
  return Object.fromEntries(said) as Parameters;
}
