export default {
  defaultConfirm: "Confirm",
  defaultCancel: "Cancel",
};
