import { mount } from "svelte";
import "./styles/tokens.css";
import "./styles/base.css";
import "./styles/motion.css";
import "./styles/controls.css";
import App from "./App.svelte";
import { guardDoubleClicks } from "./lib/doubleClick";
import { firstLanguage } from "./text/language.svelte";

guardDoubleClicks();
await firstLanguage;
mount(App, { target: document.body });
