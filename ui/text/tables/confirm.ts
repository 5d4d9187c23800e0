// The two buttons of a question.
export default {
  defaultConfirm: "Confirm",
  defaultCancel: "Cancel",
};
