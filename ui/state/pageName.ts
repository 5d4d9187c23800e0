// What a page is called on the screen. The frame knows it; pages inside it ask by path.
import { getContext, setContext } from "svelte";

type NameOf = (path: string) => string; // Empty when no page is there.

const kPageName = "pageName";

export const tellPageNames = (nameOf: NameOf) => setContext(kPageName, nameOf);
export const pageNames = (): NameOf => getContext(kPageName) ?? (() => "");
