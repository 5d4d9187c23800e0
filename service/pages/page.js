// The pages follow the theme of the system, as Quorva's own can.
const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
const useTheme = () => {
  document.documentElement.dataset.theme = systemIsDark.matches ? "dark" : "light";
};
useTheme();
systemIsDark.addEventListener("change", useTheme);

// The way back into Quorva opens by itself. The button stays for browsers that ask for a click.
addEventListener("DOMContentLoaded", () => {
  document.querySelector("a[data-opens]")?.click();
});
