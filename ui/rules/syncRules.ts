// Brings the rules of this device and those of the account to the same state; throws the reasons when some did not
// get there. Packs are imported into the account and published from it, so neither is offered without this. The
// core has no rule sync yet.
export type SyncRules = (token: string) => Promise<void>;

export const syncRules: SyncRules | undefined = undefined;
