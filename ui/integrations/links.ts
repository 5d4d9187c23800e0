// The deep links by which the browser hands a person back to an integration. They are heard on every page, lead to
// the Integrations page, and wait until that takes them.
//
//   onDestroy(takeLinks((link) => …));   // The page.
//   onDestroy(holdLinks());              // A drawer, while it is open: no link changes it or leads away from it.
import { listen } from "../bridge/bridge";
import { forgetAddress } from "../bridge/openAddress.svelte";
import { toast } from "../components/toast.svelte";
import type { Events } from "../generated/commands";
import { navigate } from "../state/router.svelte";
import { t } from "../text/language.svelte";

const kEvents = ["integration-connected", "integration-picker-result", "clio-open-matter"] as const;

type LinkEvent = (typeof kEvents)[number];
export type Link = { [Name in LinkEvent]: { event: Name; payload: Events[Name] } }[LinkEvent];

const waiting = new Map<LinkEvent, Link>(); // The last of each kind.
let taker: ((link: Link) => void) | undefined;
let holders = 0;

export async function listenToLinks() {
  await Promise.all(kEvents.map((event) => listen(event, ({ payload }) => hear({ event, payload } as Link))));
}

export function takeLinks(take: (link: Link) => void): () => void {
  taker = take;
  queueMicrotask(handOver);
  return () => (taker = undefined);
}

export function holdLinks(): () => void {
  ++holders;
  return () => {
    --holders;
    queueMicrotask(handOver);
  };
}

function hear(link: Link) {
  forgetAddress(); // They have found a browser.
  if (taker && link.event === "integration-connected") return taker(link); // It opens nothing.
  waiting.set(link.event, link);
  if (holders > 0) toast.info(t("integrations.linkWaits"));
  handOver();
}

function handOver() {
  if (holders > 0 || waiting.size === 0) return;
  if (!taker) return navigate("/integrations");
  const links = [...waiting.values()];
  waiting.clear();
  links.forEach(taker);
}
