// An invitation to a team, from its preview to the sign-in that accepting it brings.
import { auth, setTeam } from "../../account/account.svelte";
import { resolveTeam } from "../../account/membership.svelte";
import { fieldsOf, readService, textOf } from "../../account/serviceAnswer";
import { refreshTeamPolicy } from "../../account/teamPolicy.svelte";
import { beginSession, endSession } from "../../account/session";
import { readRole } from "../../account/teamClient";
import { claimsOf } from "../../account/tokenClaims";
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { codeOf } from "../../bridge/failure";
import type { AcceptedInvite, PhraseCode } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import { sayFailure } from "../../text/say";
import type { TextKey } from "../../text/tables";

interface Preview {
  team: string;
  inviter: string;
  email: string; // Whom it is for.
  role: "admin" | "member";
}

type View =
  | { kind: "loading" | "accepted" }
  | { kind: "invalid"; message: string }
  | { kind: "form" | "success"; preview: Preview };

const kShortest = 8;

// For somebody who is being invited, these can say more than they do elsewhere.
const kOwnWords: Partial<Record<PhraseCode, TextKey>> = {
  "service.already_member": "invite.errorAlreadyAccepted",
  "service.invite_accepted": "invite.errorAlreadyAccepted",
  "service.invite_expired": "invite.errorExpired",
  "service.invite_unknown": "invite.errorExpired",
  "service.too_many_attempts": "invite.errorTooMany",
  "service.too_many_wrong_passwords": "invite.errorTooMany",
  "service.wrong_password": "invite.errorPassword",
};

export class Invitation {
  view = $state.raw<View>({ kind: "loading" });
  password = $state("");
  confirmation = $state("");
  isSending = $state(false);
  error = $state("");

  readonly isTooShort = $derived(this.password !== "" && this.password.length < kShortest);
  readonly mismatches = $derived(this.confirmation !== "" && this.confirmation !== this.password);
  readonly maySend = $derived(
    this.password.length >= kShortest && this.confirmation === this.password && !this.isSending,
  );

  constructor(
    private readonly token: string,
    private readonly onSignedIn: (accessToken: string) => void,
  ) {}

  async load() {
    const invalid = t("invite.invalidOrExpired");
    if (!this.token) return void (this.view = { kind: "invalid", message: invalid });
    try {
      const { team_name, inviter_email, email, role, accepted } = await readService(
        `/api/v2/invites/${encodeURIComponent(this.token)}/preview/`,
        { isPublic: true, texts: { 400: invalid, 404: invalid }, malformed: t("invite.malformed") },
      );
      const preview: Preview = {
        team: textOf(team_name),
        inviter: textOf(inviter_email),
        email: textOf(email),
        role: role === "admin" ? "admin" : "member",
      };
      this.view = accepted === true ? { kind: "accepted" } : { kind: "form", preview };
    } catch (failure) {
      this.view = { kind: "invalid", message: sayFailure(failure) || invalid };
    }
  }

  async accept() {
    const { view, token, password } = this;
    if (!this.maySend || view.kind !== "form") return;
    this.isSending = true;
    this.error = "";
    try {
      const answer = await call("accept_team_invite", { token, password });
      await signIn(answer);
      this.onSignedIn(answer.access_token);
      this.view = { kind: "success", preview: view.preview };
    } catch (failure) {
      this.error = reasonOf(failure);
    } finally {
      this.isSending = false;
    }
  }
}

async function signIn({ access_token: token, refresh_token, user }: AcceptedInvite) {
  if (!token) throw new Error("Server returned no access token");
  const told = (key: string) => textOf(fieldsOf(user)[key]) || textOf(claimsOf(token)[key]);
  const [email, id, role] = [told("email"), told("team_id"), readRole(told("role"))];

  // Somebody else is signed out in full, so that nothing of theirs stays connected.
  const { refreshToken } = auth;
  if (auth.authenticated && auth.email !== email) await endSession();
  else if (refreshToken) void call("logout_account", { refreshToken }).catch(() => {});

  await beginSession({ token, refreshToken: refresh_token ?? "", email });
  setTeam(id ? { id, role } : null);
  void refreshTeamPolicy();
  resolveTeam().catch(() => {}); // For its name, which else comes within half a minute.
  analytics.track("invite_accepted", { team_id: id || null, role: id ? role : null });
}

function reasonOf(failure: unknown): string {
  const code = codeOf(failure);
  const ownWords = code && kOwnWords[code];
  if (ownWords) return t(ownWords);
  return code ? sayFailure(failure) : t("invite.errorGeneric");
}
