// Who answers a message: the agent, or the router of simple mode. It is decided afresh for each one.
import { auth } from "../../account/account.svelte";
import { claimsOf } from "../../account/tokenClaims";
import { vendor } from "../../account/vendor";
import { isServiceHere } from "../../account/webService";
import { call } from "../../bridge/bridge";
import type { Agent, AgentFailure, AgentRequest } from "../model/agent";
import { hasSaid } from "../model/conversation";
import { say, sayNote, untilStopped, type Flow, type TurnContext } from "../model/turn";
import { t } from "../words/words";

// "off": there is no agent, so nobody is told that it is missing.
export type Mode = "agent" | "off" | "not_cloud" | "signed_out" | "unreachable";

const kPause = 60_000; // Milliseconds for which a service that is down is left alone.
const kNotes = {
  unreachable: "simpleMode",
  not_cloud: "simpleModeNotCloud",
  signed_out: "simpleModeSignedOut",
} as const;

export class Modes {
  readonly #loadAgent: (() => Promise<Agent>) | undefined;
  #rejectedToken: string | null = null;
  #pausedUntil = 0;
  #serviceSaid = ""; // Why the service on this computer does not answer.

  constructor(loadAgent: (() => Promise<Agent>) | undefined) {
    this.#loadAgent = loadAgent;
  }

  async choose(): Promise<Mode> {
    if (!this.#loadAgent) return "off";
    const settings = await call("get_llm_settings").catch(() => undefined);
    if (settings?.strategy !== "cloud") return "not_cloud";
    const { token } = auth;
    const isDevice = /^(?:quorva\|device|auth0\|app_store)\|/.test(String(claimsOf(token ?? "")["sub"]));
    if (!token || isDevice || token === this.#rejectedToken) return "signed_out";
    return Date.now() < this.#pausedUntil ? "unreachable" : "agent";
  }

  // `simply` is how simple mode answers the same message.
  async answer(mode: Mode, request: AgentRequest, simply: Flow): Promise<unknown> {
    const { turn } = request;
    if (mode !== "agent") {
      this.#explain(turn, mode);
      return simply(turn);
    }
    const agent = await untilStopped(turn, this.#loadAgent!());
    const end = await agent(request);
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
      this.#explain(turn, this.#learn(end.error));
      if (end.outcome === "fallback") await simply(turn);
    }
    return `agent_${end.outcome}`;
  }

  #learn({ kind, status, message }: AgentFailure): Mode {
    if (kind === "unauthorized") {
      this.#rejectedToken = auth.token;
      return "signed_out";
    }
    const isDown =
      kind === "unavailable" && (status === null || status === 404 || status === 500 || status >= 503);
    if (isDown || kind === "rate_limited") this.#pausedUntil = Date.now() + kPause;
    this.#serviceSaid = isServiceHere && kind === "unavailable" && status !== null ? message : "";
    return "unreachable";
  }

  // Each note stands once in a conversation.
  #explain(turn: TurnContext, mode: Mode) {
    if (mode === "agent" || mode === "off") return;
    for (const note of [
      t(`chatHome.engine.agent.${kNotes[mode]}`),
      mode === "unreachable" ? this.#serviceSaid : "",
    ]) {
      if (note && !hasSaid(turn.conversation, note)) sayNote(turn, note);
    }
  }
}
