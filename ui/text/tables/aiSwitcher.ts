// The menu in the title bar that tells and changes where models run.
export default {
  tooltip: "Where AI runs. Click to change.",
  cloudHint: "Quorva's own service. Nothing to set up.",
  serviceHint: "Quorva's own service, running on this computer.",
  noModelHint: "No language model yet. Sorts by file type and date only.",
  "down.noModel": "no model",
  "down.unreachable": "unavailable",
  "down.keyMissing": "no key",
};
