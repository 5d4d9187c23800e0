// The admin console is a page of the service, and opens in the person's browser.
import { openAddress } from "../bridge/openAddress.svelte";
import { servicePage } from "./webService";

// Without a team, its first page.
export async function openAdminConsole(teamId: string | null = null) {
  await openAddress(servicePage(`/teams${teamId ? `/${encodeURIComponent(teamId)}` : ""}`));
}
