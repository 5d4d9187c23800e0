// Dark, light, or what the system prefers. index.html sets the theme before the first paint; from then on it
// is kept here.

export type Theme = "dark" | "light" | "system";

const kTheme = "quorva_theme";

const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
let choice = $state(storedTheme());

export const theme = {
  get current(): Theme {
    return choice;
  },
};

export function setTheme(wanted: Theme) {
  localStorage.setItem(kTheme, wanted);
  use(wanted);
}

systemIsDark.addEventListener("change", () => use(choice));

// Another window of the program changed it.
addEventListener("storage", ({ key }) => {
  if (key === kTheme) use(storedTheme());
});

function use(wanted: Theme) {
  choice = wanted;
  const dark = wanted === "system" ? systemIsDark.matches : wanted === "dark";
  document.documentElement.dataset["theme"] = dark ? "dark" : "light";
}

function storedTheme(): Theme {
  const stored = localStorage.getItem(kTheme);
  return stored === "light" || stored === "system" ? stored : "dark";
}
