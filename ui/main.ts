import { mount } from "svelte";
import "./styles/tokens.css";
import "./styles/base.css";
import "./styles/motion.css";
import "./styles/controls.css";
import { guardDoubleClicks } from "./lib/doubleClick";
import { firstLanguage } from "./text/language.svelte";

guardDoubleClicks();
await firstLanguage;
// Not before: it begins with texts, such as what the chat says of a sort that was cut off.
const { default: App } = await import("./App.svelte");
mount(App, { target: document.body });
