// The frame of a toast. What one says stands with the page that shows it.
export default {
  dismissAll: "Dismiss all ({count})",
  close: "Close",
};
