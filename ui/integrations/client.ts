// The service's calls below /api/integrations/. None has a time limit: a sort in Drive can take many minutes.
//
//   const { results } = await ask<{ results: Connection[] }>("GET", "connections/");
//   await ask("POST", "requests/", { name }).catch((failure) => toast.error(errorText(failure)));
import { auth } from "../account/account.svelte";
import { askService } from "../account/webService";
import { errorText } from "../bridge/failure";
import { t } from "../text/language.svelte";

type Method = "GET" | "POST" | "DELETE";

export class ServiceFailure extends Error {
  readonly status: number; // 0 when no answer came.

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

// Rejects with a ServiceFailure, in the service's own words where it has some. `signal` hangs up, which
// stops a preview.
export async function ask<Reply = object>(
  method: Method,
  path: string,
  body?: object,
  signal: AbortSignal | null = null,
): Promise<Reply> {
  if (!auth.token) throw new ServiceFailure(t("integrations.signInRequired"), 401);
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
    throw new ServiceFailure(t("adminAccess.errorNetwork"), 0);
  }
  const reply = objectOf(text);
  if (answer.ok) return (reply ?? {}) as Reply;
  const { status } = answer;
  const said = reply ? [reply["detail"], reply["message"], reply["error"]] : [text];
  const message = said.find((words): words is string => typeof words === "string" && words !== "");
  throw new ServiceFailure(message ?? t("integrations.requestFailed", { status }), status);
}

// Whether only connecting that service again helps.
export function needsReauth(failure: unknown): boolean {
  const message = errorText(failure).toLowerCase();
  const isUnauthorized = failure instanceof ServiceFailure && failure.status === 401;
  return (
    message.includes("needs_reauth") ||
    (isUnauthorized && /reauth|reconnect|expired|revoked|unauthorized/.test(message))
  );
}

function objectOf(text: string): Record<string, unknown> | undefined {
  try {
    return Object(JSON.parse(text));
  } catch {
    return undefined; // An empty body, or a proxy's page.
  }
}
