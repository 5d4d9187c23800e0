// Pages are shown when their language is there, as in ui/main.ts.
import { firstLanguage } from "../../ui/text/language.svelte";

await firstLanguage;
