// One call of the web service's agent: the log goes in, the model's next message comes out.
import { auth } from "../../account/account.svelte";
import { askService } from "../../account/webService";
import { errorText } from "../../bridge/failure";
import { locale, t } from "../../text/language.svelte";
import { say } from "../../text/say";
import type { AgentFailure, ChosenModel } from "../model/agent";
import type { AgentMessage, ToolCall } from "../model/agentLog";
import { untilStopped, type TurnContext } from "../model/turn";
import { inWords } from "../words/when";
import { localDay } from "./tools/tool";

export type AgentReply = { content: string | null; calls: ToolCall[] } | { error: AgentFailure };

const kKinds: Record<number, AgentFailure["kind"]> = {
  400: "bad_request",
  401: "unauthorized",
  413: "bad_request",
  422: "bad_request",
  429: "rate_limited",
  451: "refused",
};

// As the person reads them, where that isn't English.
const kPages = [
  "uiux.nav.rules",
  "uiux.nav.folders",
  "uiux.nav.entities",
  "uiux.nav.activity",
  "layout.pageSettings",
] as const;
const pageNames = () => (locale.current === "en" ? "" : kPages.map((page) => t(page)).join(", "));

const toolsets = ["v3", "v2", "v1"]; // Those that the service does not know drop out.

export async function askAgent(
  messages: AgentMessage[],
  turn: Pick<TurnContext, "signal" | "home">,
  model?: ChosenModel,
): Promise<AgentReply> {
  if (!auth.token) return failed("unauthorized", "Not signed in", 401);
  const { signal, home } = turn;
  const context = {
    homeDir: home ? "~" : null,
    today: localDay(new Date()),
    platform: "linux",
    pages: pageNames(),
  };
  try {
    for (;;) {
      const [toolset] = toolsets;
      const body = inWords(JSON.stringify({ toolset, messages, locale: locale.current, context, model }));
      const answer = await untilStopped(
        turn,
        askService("/api/v2/chat-home/agent", { method: "POST", body, signal }),
      );
      const said = Object(await answer.json().catch(() => null));
      if (answer.ok) return replyIn(said);
      if (answer.status !== 400 || said.code !== "AGENT_UNSUPPORTED_TOOLSET" || toolset === "v1") {
        const reason = [said.message, said.error].find((text) => typeof text === "string");
        return failed(
          kKinds[answer.status] ?? "unavailable",
          say(reason ?? `HTTP ${answer.status}`, said.phrase),
          answer.status,
        );
      }
      if (toolsets[0] === toolset) toolsets.shift();
    }
  } catch (failure) {
    return signal.aborted ? failed("aborted", "Stopped") : failed("unavailable", errorText(failure));
  }
}

function replyIn(said: any): AgentReply {
  const { content, tool_calls: listed } = Object(said.message ?? said.choices?.[0]?.message ?? said);
  const calls = (Array.isArray(listed) ? listed : []).flatMap((call): ToolCall[] => {
    const { name, arguments: given } = Object(call?.function);
    if (typeof call?.id !== "string" || typeof name !== "string") return [];
    const text = typeof given === "string" ? given : JSON.stringify(given ?? {});
    return [{ id: call.id, type: "function", function: { name, arguments: text } }];
  });
  if (typeof content === "string") return { content, calls };
  return calls.length > 0 ? { content: null, calls } : failed("bad_response", "The agent sent no message");
}

function failed(kind: AgentFailure["kind"], message: string, status: number | null = null): AgentReply {
  return { error: { kind, message, status } };
}
