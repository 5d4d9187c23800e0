// The settings of the language.
export default {
  "ui.label": "Interface language",
  "ui.desc": "Language for the app's buttons, menus, and labels.",
  "content.label": "Content language",
  "content.desc": "Language the AI uses for new folder names and sort feedback.",
  "content.system": "System default",
  restartNote: "Notifications and the menu of Quorva's icon change after a restart.",
};
