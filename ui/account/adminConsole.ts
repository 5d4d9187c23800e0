// The admin console is a page of the service, and opens in the person's browser.
import { openAddress } from "../bridge/openAddress.svelte";
import { service } from "./webService";

// Without a team, its first page.
export async function openAdminConsole(teamId: string | null = null) {
  const url = `${service}/teams${teamId ? `/${encodeURIComponent(teamId)}` : ""}`;
  await openAddress(url);
}
