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

// A form that cannot be taken back asks first.
addEventListener("submit", (event) => {
  const question = event.target.dataset.asks;
  if (question && !confirm(question)) event.preventDefault();
});

// Where the browser keeps the clipboard to itself, the text stays selected for Ctrl+C.
addEventListener("click", ({ target: button }) => {
  const field = document.getElementById(button.dataset.copies);
  if (!field) return;
  field.select();
  navigator.clipboard.writeText(field.value).then(
    () => (button.textContent = button.dataset.copied),
    () => (button.textContent = button.dataset.selected),
  );
});
