// Whether Super+Shift+S opens the quick search. Some desktops on Wayland let no program listen to keys.
import { call } from "../bridge/bridge";

export const hasShortcut = () => call("has_search_shortcut").catch(() => false);
