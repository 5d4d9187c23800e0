import { mount } from "svelte";
import "./styles/tokens.css";
import "./styles/base.css";
import "./styles/motion.css";
import "./styles/controls.css";
import App from "./App.svelte";
import { firstLanguage } from "./text/language.svelte";

// A button's own words cannot be marked, so the web view would mark the nearest others at a double click.
addEventListener("mousedown", (press) => {
  if (press.detail > 1 && (press.target as Element).closest("button")) press.preventDefault();
});

await firstLanguage;
mount(App, { target: document.body });
