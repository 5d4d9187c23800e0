// Phrases of the core whose English text is for other programs: pages have words of their own for them.
import type { PhraseCode } from "../generated/commands.ts";
import type { TextKey } from "./tables.ts";

export const kOwnWords: Partial<Record<PhraseCode, TextKey>> = {
  "backup.cannot_grow": "history.backup.cannotGrow",
  "backup.copy_damaged": "history.backup.copyDamaged",
  "backup.damaged": "history.backup.damaged",
  "backup.earlier_moves_unknown": "history.backup.earlierMovesUnknown",
  "backup.files_not_copied": "history.backup.filesNotCopied",
  "backup.gone": "history.backup.gone",
  "backup.not_stored": "history.backup.notStored",
  "backup.unreadable": "history.backup.unreadable",
  "backup.unsafe_entry": "history.backup.unsafeEntry",
  "duplicates.bad_selection": "duplicates.error.badSelection",
  "duplicates.inside_duplicates": "duplicates.error.insideDuplicates",
  "duplicates.cannot_create_folder": "duplicates.error.cannotCreateFolder",
  "duplicates.ledger": "duplicates.error.ledger",
  "duplicates.not_found": "duplicates.error.notFound",
  "duplicates.protected": "duplicates.error.protectedReason",
  "duplicates.scan_expired": "duplicates.error.scanExpired",
  "merge.left_open": "sort.error.mergeLeftOpen",
  "set_aside.bad_folder_name": "chatHome.sort.setAside.error.badName",
  "set_aside.inside_duplicates": "chatHome.sort.setAside.error.insideDuplicates",
  "set_aside.not_found": "chatHome.sort.setAside.error.notFound",
  "set_aside.program_folder": "chatHome.sort.cleanup.error.programFolder",
  "set_aside.protected": "chatHome.sort.setAside.error.protected",
  "tag_library.no_folder": "core.folder.is_none",
  "tag_library.no_target": "core.folder.is_none",
  "update.unusable": "layout.updateUnusable",
};
