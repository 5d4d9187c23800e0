// Who is signed in, as all pages of this window see it. session.ts changes it.
//
//   auth.email
//   headers: { Authorization: `Bearer ${auth.token}` }

export interface Account {
  token: string;
  refreshToken: string;
  email: string;
}

export type Role = "owner" | "admin" | "member";

export interface Team {
  id: string;
  role: Role;
}

// Why the sign-in wall stands before the pages.
export interface SignInRequest {
  source: "launch_unauthenticated" | "onboarding_closed" | "onboarding_complete" | "auth_required_401";
  message?: string | undefined;
}

const kHasAccount = "quorva_has_account";

// Whether somebody has ever been signed in here.
export const isComputerKnown = () => localStorage.getItem(kHasAccount) !== null;

let account = $state.raw<Account | null>(null);
let team = $state.raw<Team | null>(null); // None: the personal account. membership.svelte.ts changes it.
let request = $state.raw<SignInRequest | null>(null);

export const auth = {
  get authenticated(): boolean {
    return account !== null;
  },
  get token(): string | null {
    return account?.token ?? null;
  },
  get refreshToken(): string | null {
    return account?.refreshToken || null;
  },
  get email(): string | null {
    return account?.email || null;
  },
  get teamId(): string | null {
    return team?.id ?? null;
  },
  get role(): Role | null {
    return team?.role ?? null;
  },
  get signInRequest(): SignInRequest | null {
    return request;
  },
};

export function setSignedIn(signedIn: Account) {
  if (signedIn.email !== account?.email) team = null;
  account = signedIn;
  request = null;
  localStorage.setItem(kHasAccount, "true");
}

export function setTeam(next: Team | null) {
  if (next?.id !== team?.id || next?.role !== team?.role) team = next;
}

export function setSignedOut() {
  account = null;
  team = null;
  request = { source: "auth_required_401" };
}

// Whoever was signed in keeps the pages that are open, behind the wall.
export function requireSignIn(source: SignInRequest["source"], message?: string) {
  request = { source, message };
}
