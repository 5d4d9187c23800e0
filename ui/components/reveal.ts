import { tick } from "svelte";

// For an answer that has just come, perhaps below the window's edge: <div {@attach reveal}>
export const reveal = (element: HTMLElement) => element.scrollIntoView({ block: "nearest" });

// For a button that adds something above itself, or it would move away below a bar.
export async function revealAgain({ currentTarget: button }: { currentTarget: HTMLElement }) {
  await tick();
  reveal(button);
}
