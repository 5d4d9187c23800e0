// Who answers a message: the agent, or simple mode. It is decided afresh for each one.
import { auth } from "../../account/account.svelte";
import { claimsOf } from "../../account/tokenClaims";
import { vendor } from "../../account/vendor";
import { isServiceHere } from "../../account/webService";
import { call } from "../../bridge/bridge";
import type { LlmSettingsView } from "../../generated/commands";
import type { Agent, AgentFailure, AgentRequest, ChosenModel } from "../model/agent";
import { hasSaid } from "../model/conversation";
import { say, sayNote, untilStopped, type Flow, type TurnContext } from "../model/turn";
import { t } from "../words/words";

// "off": there is no agent, so nobody is told that it is missing.
// "stays_here": the chosen model runs on this computer, and the service elsewhere.
// "unknown_choice": it may be one that runs here, too.
export type Mode =
  "agent" | "off" | "own_key" | "stays_here" | "unknown_choice" | "signed_out" | "unreachable";

export interface Choice {
  mode: Mode;
  model?: ChosenModel | undefined;
}

const kPause = 60_000; // Milliseconds for which a service that is down is left alone.
const kNotes = {
  unreachable: "chatHome.engine.agent.simpleMode",
  own_key: "chatHome.engine.agent.simpleModeOwnKey",
  stays_here: "chatHome.engine.agent.simpleModeStaysHere",
  unknown_choice: "core.llm.choice_unreadable",
  signed_out: "chatHome.engine.agent.simpleModeSignedOut",
} as const;

export class Modes {
  readonly #loadAgent: (() => Promise<Agent>) | undefined;
  #rejectedToken: string | null = null;
  #pausedUntil = 0;
  #serviceSaid = ""; // Why the service on this computer does not answer.

  constructor(loadAgent: (() => Promise<Agent>) | undefined) {
    this.#loadAgent = loadAgent;
  }

  async choose(): Promise<Choice> {
    if (!this.#loadAgent) return { mode: "off" };
    const settings = await call("get_llm_settings").catch(() => undefined);
    if (!settings) return { mode: "unreachable" };
    if (settings.strategy === "unreadable") return { mode: "unknown_choice" };
    if (settings.strategy === "byok") return { mode: "own_key" };
    const model = chosenModel(settings);
    if (model && !isServiceHere) return { mode: "stays_here" };
    return { mode: this.#reach(), model };
  }

  #reach(): Mode {
    const { token } = auth;
    const isDevice = /^(?:quorva\|device|auth0\|app_store)\|/.test(String(claimsOf(token ?? "")["sub"]));
    if (!token || isDevice || token === this.#rejectedToken) return "signed_out";
    return Date.now() < this.#pausedUntil ? "unreachable" : "agent";
  }

  // `simply` is how simple mode answers the same message. `isQuiet`: that it does needs no word.
  async answer(
    { mode, model }: Choice,
    request: AgentRequest,
    simply: Flow,
    { isQuiet = false } = {},
  ): Promise<unknown> {
    const { turn } = request;
    if (mode !== "agent") {
      if (!isQuiet) this.#explain(turn, mode);
      return simply(turn);
    }
    const agent = await untilStopped(turn, this.#loadAgent!());
    const end = await agent({ ...request, model });
    if (!("error" in end)) return `agent_${end.outcome}`;

    const { kind } = end.error;
    if (kind === "refused") {
      const { supportAddress: address } = vendor;
      say(
        turn,
        t("chatHome.engine.agent.refused"),
        address && t("chatHome.engine.agent.refusedContact", { address }),
      );
    } else if (end.outcome === "failed" && kind !== "unauthorized") {
      say(turn, t("chatHome.engine.agent.lostConnection"));
    } else {
      const learned = this.#learn(end.error);
      if (!isQuiet || end.outcome !== "fallback") this.#explain(turn, learned);
      if (end.outcome === "fallback") await simply(turn);
    }
    return `agent_${end.outcome}`;
  }

  #learn({ kind, status, message }: AgentFailure): Mode {
    if (kind === "unauthorized") {
      this.#rejectedToken = auth.token;
      return "signed_out";
    }
    // On this computer it only says that a model is missing, and it is asked again as soon as somebody has one.
    const isItsAnswer = isServiceHere && kind === "unavailable" && status !== null;
    const isDown =
      kind === "unavailable" && (status === null || status === 404 || status === 500 || status >= 503);
    if ((isDown && !isItsAnswer) || kind === "rate_limited") this.#pausedUntil = Date.now() + kPause;
    this.#serviceSaid = isItsAnswer ? message : "";
    return "unreachable";
  }

  // Each note stands once in a conversation.
  #explain(turn: TurnContext, mode: Mode) {
    if (mode === "agent" || mode === "off") return;
    for (const note of [t(kNotes[mode]), mode === "unreachable" ? this.#serviceSaid : ""]) {
      if (note && !hasSaid(turn.conversation, note)) sayNote(turn, note);
    }
  }
}

function chosenModel(settings: LlmSettingsView): ChosenModel | undefined {
  const { strategy, ollamaModel, lmstudioModel, lmstudioHost } = settings;
  if (strategy === "ollama") return { server: "ollama", name: ollamaModel };
  if (strategy !== "lmstudio") return undefined;
  return { server: "lmstudio", name: lmstudioModel, ...(lmstudioHost && { address: lmstudioHost }) };
}
