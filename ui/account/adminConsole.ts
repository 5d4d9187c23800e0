// The admin console is a page of the service, and opens in the person's browser.
import { call } from "../bridge/bridge";
import { service } from "./webService";

// Without a team, its first page.
export async function openAdminConsole(teamId: string | null = null) {
  const url = `${service}/teams${teamId ? `/${encodeURIComponent(teamId)}` : ""}`;
  await call("open_url", { url }).catch(() => window.open(url, "_blank"));
}
