// The settings of the theme.
export default {
  label: "Theme",
  light: "Light",
  dark: "Dark",
  system: "System",
};
