import { expect, test, vi } from "vitest";
import { beforeLeaving, goBack, navigate, route } from "../../../ui/state/router.svelte";

const address = () => location.pathname + location.search + location.hash;

function click(link: string, options: MouseEventInit = {}) {
  document.body.innerHTML = link;
  const event = new MouseEvent("click", { bubbles: true, cancelable: true, ...options });
  document.querySelector("span")!.dispatchEvent(event);
  return event.defaultPrevented;
}

test("a page opens with its query and fragment, by call or by link", () => {
  navigate("/sort?folder=%2Fhome%2Ft");
  expect(route.path).toBe("/sort");
  expect(route.query.get("folder")).toBe("/home/t");

  expect(click(`<a href="/settings#ai"><span>AI</span></a>`)).toBe(true);
  expect([route.path, route.hash, address()]).toEqual(["/settings", "ai", "/settings#ai"]);
});

test("a page can keep the person, also from going back, and learns where they wanted to go", async () => {
  navigate("/settings");
  navigate("/sort");
  const asked: string[] = [];
  const release = beforeLeaving((to) => {
    asked.push(to);
    return false;
  });

  navigate("/sort?folder=a"); // Leaves no page.
  navigate("/settings?sync=activity#account");
  expect(address()).toBe("/sort?folder=a");
  expect(asked).toEqual(["/settings?sync=activity#account"]);

  goBack(); // To "/sort": still the same page.
  await vi.waitFor(() => expect(address()).toBe("/sort"));
  goBack();
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  await vi.waitFor(() => expect(address()).toBe("/sort"));
  expect(route.path).toBe("/sort");

  release();
  goBack();
  await vi.waitFor(() => expect(route.path).toBe("/settings"));
});

// Last: the test's browser follows the link.
test("links out of the program and clicks for a new window stay the browser's", () => {
  navigate("/sort");
  expect(click(`<a href="https://example.com/settings"><span>out</span></a>`)).toBe(false);
  expect(click(`<a href="/settings"><span>new</span></a>`, { ctrlKey: true })).toBe(false);
  expect(route.path).toBe("/sort");
});
