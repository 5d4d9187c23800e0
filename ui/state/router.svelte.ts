// Which page the window shows. A page goes on with navigate(), or with a plain link: <a href="/settings#ai">.
//
//   route.path                                     "/settings"
//   route.query.get("folder")
//   onDestroy(beforeLeaving((to) => !isSorting))   keeps the person here; `to` is where they wanted to go

let address = $state.raw(new URL(location.href));

export const route = {
  get path(): string {
    return pathOf(address);
  },
  get query(): URLSearchParams {
    return address.searchParams;
  },
  get hash(): string {
    return address.hash.slice(1);
  },
};

type Guard = (to: string) => boolean;
const guards = new Set<Guard>();

// A guard answers whether the person may leave the page.
export function beforeLeaving(guard: Guard): () => void {
  guards.add(guard);
  return () => void guards.delete(guard);
}

export function navigate(to: string, { replace = false } = {}) {
  const next = new URL(to, address);
  if (next.href === address.href || !mayLeaveTo(next)) return;
  if (!replace) ++place;
  history[replace ? "replaceState" : "pushState"]({ place }, "", next);
  address = next;
}

// For a page that has taken what its address asked for. Whoever comes back to it finds it as they left it.
export function forgetQuery() {
  history.replaceState(history.state, "", pathOf(address));
}

export function goBack() {
  history.back();
}

// Each entry of the window's history knows its place, so that a refused step can be taken back.
let place = (history.state as { place?: number } | null)?.place ?? 0;
history.replaceState({ place }, "");

addEventListener("popstate", ({ state }: PopStateEvent) => {
  const next = new URL(location.href);
  const nextPlace = (state as { place?: number } | null)?.place ?? 0;
  if (next.href === address.href) return;
  if (!mayLeaveTo(next)) return history.go(place - nextPlace);
  place = nextPlace;
  address = next;
});

document.addEventListener("click", (event) => {
  const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey && !event.altKey;
  const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>("a[href]") : null;
  if (!link || !isPlain || event.defaultPrevented || link.target || link.hasAttribute("download")) return;
  if (link.protocol !== address.protocol || link.host !== address.host) return;
  event.preventDefault();
  navigate(link.href);
});

function mayLeaveTo(next: URL): boolean {
  if (pathOf(next) === pathOf(address)) return true;
  const to = next.pathname + next.search + next.hash;
  return [...guards].every((guard) => guard(to));
}

function pathOf({ pathname }: URL): string {
  return pathname === "/index.html" ? "/" : pathname;
}
