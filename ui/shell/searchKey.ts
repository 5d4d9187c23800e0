// "/" leads to the search from every page, unless it is typed into a field or a dialog is open.
import { navigate, route } from "../state/router.svelte";

export function onSearchKey(event: KeyboardEvent) {
  if (event.key !== "/" || event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return;
  const target = event.target instanceof HTMLElement ? event.target : undefined;
  if (target?.isContentEditable || target?.closest("input, textarea, select, [role='dialog']")) return;
  if (document.querySelector("[aria-modal='true']")) return;
  event.preventDefault();
  if (route.path === "/search") return document.getElementById("search-query")?.focus();
  navigate("/search");
  if (route.path === "/search") target?.blur(); // The page takes the focus when nobody has it.
}
