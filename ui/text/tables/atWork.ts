// What goes on behind another page.
export default {
  movingStart: "Moving files…",
  moving: "Moving {done} of {total} files",
  puttingBack: "Putting files back…",
  uploading: "Uploading {done} of {total} files to Clio",
  uploadPaused: "Upload to Clio paused at {done} of {total} files",
  show: "Show",
  stopFailed: "Couldn't stop it: {error}",
};
