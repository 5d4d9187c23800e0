// The tree of planned folders.
export default {
  label: "Planned folders",
  toggleAllAria: "Toggle all files going to {path}",
  renameFolder: "Rename this folder",
  renameFolderAria: "Rename destination folder {path}",
  unsorted: "(top level)",
  stays: "Stay where they are",
  whereTo: "Choose a folder for it.",
  newFolder: "new",
  numbered: "name taken",
  numberedHint: "Another file in this folder has the same name, so this one gets a number.",
  moveFile: "Send this file somewhere else",
  moveFileAria: "Change destination folder for {file}",
};
