// What a failed call says. Pages show it with sayFailure() of text/say.ts; whoever must know what has happened asks for
// the code, never for the text:
//
//   if (codeOf(failure) === "undo.files_moving") …
import type { PhraseCode, SaidPhrase } from "../generated/commands";

// Where the core refuses with a record, its fields stand here, too: see Commands["apply_sort"]["error"].
export class Failure extends Error {
  readonly phrase?: SaidPhrase;
  readonly isLost: boolean; // The program went away before it could answer: what it has done is unknown.

  constructor({
    error,
    code,
    facts = {},
    isLost = false,
  }: {
    error: unknown;
    code?: PhraseCode;
    facts?: SaidPhrase["facts"];
    isLost?: boolean;
  }) {
    super(errorText(error));
    this.isLost = isLost;
    if (typeof error === "object") Object.assign(this, error);
    if (code) this.phrase = { code, facts };
  }
}

export function codeOf(failure: unknown): PhraseCode | undefined {
  return failure instanceof Failure ? failure.phrase?.code : undefined;
}

// How a model has failed, also where that is only the cause of what the core says.
export function modelFailureIn(failure: unknown): SaidPhrase | undefined {
  return modelFailureAmong(failure instanceof Failure ? failure.phrase : undefined);
}

export function modelFailureAmong(phrase?: SaidPhrase | null): SaidPhrase | undefined {
  while (phrase && !phrase.code.startsWith("llm.")) {
    const cause: SaidPhrase["facts"][string] | undefined = phrase.facts["cause"];
    phrase = typeof cause === "object" ? cause : undefined;
  }
  return phrase ?? undefined;
}

// On a computer where no model server runs. Asking again is of no use.
export const lacksModel = (failure: unknown) => modelFailureIn(failure)?.code === "llm.no_model";

// Nor does one answer whose server the person has yet to start.
export const isServerOff = (failure: unknown) => modelFailureIn(failure)?.code === "llm.no_server";

export const isAnswerLost = (failure: unknown) => failure instanceof Failure && failure.isLost;

// In English, for logs and usage events.
export function errorText(failure: unknown): string {
  if (typeof failure === "string") return failure;
  const message = (failure as { message?: unknown } | null | undefined)?.message;
  return typeof message === "string" ? message : String(failure);
}
