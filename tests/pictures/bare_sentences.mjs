// What the core and the service still say in English alone, by what will tell it with a phrase. Who does that empties
// the line, and gives the phrase to the picture's data.
export const bareSentences = [
  // Activity
  "Undo complete: 125 files restored, 2 skipped, 1 failed",
  "Put back 3,120 files from 31 changes.",
  // Watched folders
  "Permission denied",
  // Sorting
  "No space left on device",
  // Models
  "out of memory",
  // The database, which has only these words
  "database disk image is malformed",
  "database is locked",
  "disk I/O error",
];
