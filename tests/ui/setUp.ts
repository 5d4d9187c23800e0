import { configure } from "@testing-library/svelte";
import { afterAll } from "vitest";
// Pages are shown when their language is there, as in ui/main.ts.
import { firstLanguage } from "../../ui/text/language.svelte";

await firstLanguage;

// Only guards against hangs. One second, as is usual, is too short on a busy machine.
configure({ asyncUtilTimeout: 60_000 });

// A window tells its page before it closes. What the page would do later has nothing left to work with.
afterAll(() => void dispatchEvent(new Event("pagehide")));
