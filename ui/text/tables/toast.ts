export default {
  dismissAll: "Dismiss all ({count})",
  close: "Close",
};
