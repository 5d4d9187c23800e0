// What the core says to people, in the language of the pages. Its English text is shown where there is no phrase: words
// of others, and older entries.
//
//   toast.error(t("spaces.addFailed", { error: sayFailure(failure) }));
//   {say(file.reason, file.reasonPhrase)}
import { errorText, Failure } from "../bridge/failure";
import type { SaidPhrase } from "../generated/commands";
import { locale, number, t } from "./language.svelte";
import { kOwnWords } from "./ownWords";
import type { Parameters } from "./translate";

export function sayFailure(failure: unknown): string {
  return say(errorText(failure), failure instanceof Failure ? failure.phrase : undefined);
}

export function say(text: string, phrase?: SaidPhrase | null): string {
  if (!phrase) return text;
  const key = kOwnWords[phrase.code] ?? (`core.${phrase.code}` as const);
  const said = t(key, factsOf(phrase));
  return said === key ? text : said; // A newer service may say what these pages don't know.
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

function factsOf({ facts }: SaidPhrase): Parameters {
  const said = Object.entries(facts).map(([name, fact]) => {
    if (typeof fact === "number") return [name, name === "count" ? fact : number(fact)];
    if (name === "when" && typeof fact === "string") return [name, time(fact)];
    // Names of files are anything, but stand on one line.
    return [name, typeof fact === "string" ? fact.replace(/\s*[\r\n]\s*/g, " ") : say("", fact)];
  });
  return Object.fromEntries(said);
}
