// The service's calls below /api/integrations/. None has a time limit: a sort in Drive can take many minutes.
//
//   const { results } = await ask<{ results: Connection[] }>("GET", "connections/");
//   await ask("POST", "requests/", { name }).catch((failure) => toast.error(sayFailure(failure)));
import { auth } from "../account/account.svelte";
import { phraseIn, wordsIn } from "../account/serviceAnswer";
import { askService } from "../account/webService";
import { codeOf, errorText, Failure } from "../bridge/failure";
import type { SaidPhrase } from "../generated/commands";

const kSilent: SaidPhrase = {
  code: "service.silent",
  facts: { cause: { code: "net.connection_lost", facts: {} } },
};

type Method = "GET" | "POST" | "DELETE";

export class ServiceFailure extends Failure {
  constructor(
    message: string, // In English, for usage events.
    readonly status: number, // 0 when no answer came.
    phrase: SaidPhrase,
  ) {
    super({ error: message, ...phrase });
  }
}

// Rejects with a ServiceFailure. `signal` hangs up, which stops a preview.
export async function ask<Reply = object>(
  method: Method,
  path: string,
  body?: object,
  signal: AbortSignal | null = null,
): Promise<Reply> {
  if (!auth.token)
    throw new ServiceFailure("Not signed in", 401, { code: "service.sign_in_first", facts: {} });
  let answer: Response;
  let text: string;
  try {
    answer = await askService(`/api/integrations/${path}`, {
      method,
      signal,
      ...(body && { body: JSON.stringify(body) }),
    });
    text = await answer.text();
  } catch (failure) {
    console.warn("[integrations] no answer:", errorText(failure));
    throw new ServiceFailure(errorText(failure), 0, kSilent);
  }
  const reply = objectOf(text);
  if (answer.ok) return (reply ?? {}) as Reply;
  const { status } = answer;
  const words = wordsIn(text, reply) ?? `HTTP ${status}`;
  throw new ServiceFailure(words, status, phraseIn(reply) ?? { code: "service.says", facts: { words } });
}

// Whether only connecting that service again helps.
export function needsReauth(failure: unknown): boolean {
  return codeOf(failure) === "integration.needs_reauth";
}

function objectOf(text: string): Record<string, unknown> | undefined {
  try {
    return Object(JSON.parse(text));
  } catch {
    return undefined; // An empty body, or a proxy's page.
  }
}
