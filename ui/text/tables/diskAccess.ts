// Shown when the system keeps Quorva from moving files.
export default {
  "heading.linux": "Quorva needs file access",
  "description.linux":
    "The OS blocked Quorva from moving your files. Make sure your user account has read/write permission on this folder, then try again.",
  folderLabel: "Folder:",
  gotIt: "Got it",
};
