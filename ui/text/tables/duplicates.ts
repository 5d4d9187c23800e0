import type { Texts } from "../form/texts";

export default {
  folderTag: { en: "duplicates" },
  folderTooltip: {
    en: "Exact copies of files in this sort. The copy that stays is sorted with the rest, and these move to _Duplicates in this folder. Nothing is deleted.",
  },
  copyOf: { en: "copy of {path}" },
  "note.cloudOnly.one": { en: "{count} online-only file not downloaded or checked" },
  "note.cloudOnly.other": { en: "{count} online-only files not downloaded or checked" },
  "note.unreadable.one": { en: "{count} file could not be read" },
  "note.unreadable.other": { en: "{count} files could not be read" },
  "note.packages.one": { en: "{count} app, library or code folder left alone" },
  "note.packages.other": { en: "{count} app, library or code folders left alone" },
  "note.hardLinks.one": { en: "{count} hard link counted once" },
  "note.hardLinks.other": { en: "{count} hard links counted once" },

  starting: { en: "Finding duplicates..." },
  walking: { en: "Finding duplicates: {processed} files looked at" },
  comparing: { en: "Finding duplicates: {processed} of {total}" },
  movingStart: { en: "Setting aside duplicates..." },
  moving: { en: "Setting aside duplicates: {processed} of {total}" },

  "assuranceMoves.one": { en: "Move {count} file" },
  "assuranceMoves.other": { en: "Move {count} files" },
  "assuranceSetAside.one": { en: "set aside {count} duplicate" },
  "assuranceSetAside.other": { en: "set aside {count} duplicates" },

  "applied.one": {
    en: "{count} duplicate set aside in _Duplicates. Delete that folder when you've checked it.",
  },
  "applied.other": {
    en: "{count} duplicates set aside in _Duplicates. Delete that folder when you've checked it.",
  },
  appliedTooltip: {
    en: "Quorva never deletes files. If this folder syncs to the cloud, the copies use storage until you delete them.",
  },
  revealMac: { en: "Show in Finder" },
  revealWindows: { en: "Show in File Explorer" },
  revealLinux: { en: "Show folder" },
  revealFailed: { en: "Could not open the folder: {error}" },
  "skippedChanged.one": { en: "{count} copy was left in place because it changed after the check." },
  "skippedChanged.other": { en: "{count} copies were left in place because they changed after the check." },
  "failed.one": { en: "{count} copy could not be moved." },
  "failed.other": { en: "{count} copies could not be moved." },

  "error.generic": { en: "Set aside duplicates ran into a problem: {error}" },
  "error.notFound": { en: "That folder is no longer there. Choose it again." },
  "error.protected": { en: "Quorva does not look for duplicates in this folder. Choose one inside it." },
  "error.protectedRoot": { en: "Quorva does not scan a whole disk. Choose a folder on it instead." },
  "error.protectedHome": {
    en: "Quorva does not scan your whole home folder. Choose a folder in it, such as Downloads.",
  },
  "error.protectedSystem": { en: "This folder belongs to the system, so Quorva leaves it alone." },
  "error.protectedAppData": { en: "Programs keep their data in this folder, so Quorva leaves it alone." },
  "error.protectedReason": { en: "Quorva does not look for duplicates here: this is {reason}." },
  "error.insideDuplicates": {
    en: "This folder contains copies that were already set aside. Choose its parent folder.",
  },
  "error.scanExpired": {
    en: "The duplicates check is out of date, for example because Quorva restarted, so nothing was moved. Preview the folder again to check it afresh.",
  },
  "error.badSelection": {
    en: "The selected copies have changed since they were checked, so nothing was moved. Preview the folder again.",
  },
  "error.cannotCreateFolder": {
    en: "Quorva could not create the _Duplicates folder. Check that you have permission to write to this folder.",
  },
  "error.ledger": { en: "Quorva could not record this in Activity, so nothing was moved. Try again." },
} satisfies Texts;
