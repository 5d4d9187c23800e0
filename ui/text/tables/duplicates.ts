// Finding equal files, and setting them aside.
export default {
  folderTag: "duplicates",
  folderTooltip:
    "Exact copies of files in this sort. The copy that stays is sorted with the rest, and these move to _Duplicates in this folder. Nothing is deleted.",
  copyOf: "copy of {path}",
  "note.cloudOnly.one": "{count} online-only file not downloaded or checked",
  "note.cloudOnly.other": "{count} online-only files not downloaded or checked",
  "note.unreadable.one": "{count} file could not be read",
  "note.unreadable.other": "{count} files could not be read",
  "note.packages.one": "{count} app, library or code folder left alone",
  "note.packages.other": "{count} app, library or code folders left alone",
  "note.hardLinks.one": "{count} hard link counted once",
  "note.hardLinks.other": "{count} hard links counted once",

  starting: "Finding duplicates...",
  walking: "Finding duplicates: {processed} files looked at",
  comparing: "Finding duplicates: {processed} of {total}",
  movingStart: "Setting aside duplicates...",
  moving: "Setting aside duplicates: {processed} of {total}",

  "applied.one": "{count} duplicate set aside in _Duplicates. Delete that folder when you've checked it.",
  "applied.other": "{count} duplicates set aside in _Duplicates. Delete that folder when you've checked it.",
  appliedTooltip:
    "Quorva never deletes files. If this folder syncs to the cloud, the copies use storage until you delete them.",
  revealMac: "Show in Finder",
  revealWindows: "Show in File Explorer",
  revealLinux: "Show folder",
  revealFailed: "Could not open the folder: {error}",
  "skippedChanged.one": "{count} copy was left in place because it changed after the check.",
  "skippedChanged.other": "{count} copies were left in place because they changed after the check.",
  "failed.one": "{count} copy could not be moved.",
  "failed.other": "{count} copies could not be moved.",

  "error.generic": "Set aside duplicates ran into a problem: {error}",
  "error.protected": "Quorva does not look for duplicates in this folder. Choose one inside it.",
  "error.protectedRoot": "Quorva does not scan a whole disk. Choose a folder on it instead.",
  "error.protectedHome":
    "Quorva does not scan your whole home folder. Choose a folder in it, such as Downloads.",
  "error.protectedSystem": "This folder belongs to the system, so Quorva leaves it alone.",
  "error.protectedAppData": "Programs keep their data in this folder, so Quorva leaves it alone.",
  "error.protectedPackage":
    "A program keeps this folder as one item, such as a photo library, so Quorva leaves it alone.",
};
