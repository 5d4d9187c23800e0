// What the service answers to a page's own call, as JSON, or as a failure with a sentence for the person.
//
//   const body = await readService("/api/v2/referral/me", { texts: { 401: t("…") } });
import { errorText } from "../bridge/failure";
import type { SaidPhrase } from "../generated/commands";
import { t } from "../text/language.svelte";
import { say } from "../text/say";
import { askService, askWithoutSignIn } from "./webService";

const kLongestWait = 30_000; // ms

export type Fields = Record<string, unknown>;

export class ServiceError extends Error {
  constructor(
    readonly status: number, // 0 when there was no answer.
    message: string,
    readonly body: Fields = {},
  ) {
    super(message);
  }
}

export interface Question {
  body?: object; // Makes it a POST.
  isPublic?: boolean; // It carries no sign-in.
  texts?: Record<number, string>; // For these statuses, whatever the service says.
  fallbacks?: Record<number, string>; // For these, when it says nothing.
  malformed?: string; // When a good answer is no JSON object.
}

// Throws ServiceError.
export async function readService(path: string, question: Question = {}): Promise<Fields> {
  const { body, isPublic, texts, fallbacks, malformed } = question;
  const options = body ? { method: "POST", body: JSON.stringify(body) } : {};
  let answer: Response, text: string;
  try {
    answer = await (isPublic ? askWithoutSignIn : askService)(path, {
      ...options,
      signal: AbortSignal.timeout(kLongestWait),
    });
    text = await answer.text();
  } catch (failure) {
    console.warn("[service] no answer:", errorText(failure));
    throw new ServiceError(0, t("adminAccess.errorNetwork"));
  }

  const { status } = answer;
  const fields = parse(text);
  const failed = t("team.client.failed", { status: String(status) });
  if (answer.ok && fields) return fields;
  if (answer.ok) throw malformed ? new ServiceError(500, malformed) : new ServiceError(status, failed);
  const words = wordsIn(text, fields);
  const detail = words && say(words, phraseIn(fields));
  throw new ServiceError(status, texts?.[status] ?? detail ?? fallbacks?.[status] ?? failed, fields);
}

// What the service says in a refusal, if anything. A proxy in front of it answers with a page.
export function wordsIn(text: string, body: Fields | undefined): string | undefined {
  const said = body ? [body["detail"], body["message"], body["error"]] : [text.replace(/^\s*<.*/s, "")];
  return said.map((sentence) => textOf(sentence).trim()).find(Boolean);
}

// An older service sends none.
export function phraseIn(body: Fields | undefined): SaidPhrase | undefined {
  const { code, facts } = fieldsOf(body?.["phrase"]);
  return textOf(code) && isFields(facts) ? ({ code, facts } as SaidPhrase) : undefined;
}

export const textOf = (value: unknown) => (typeof value === "string" ? value : "");

export const isFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const fieldsOf = (value: unknown): Fields => (isFields(value) ? value : {});

export const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fieldsOf) : []);

function parse(text: string): Fields | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isFields(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
