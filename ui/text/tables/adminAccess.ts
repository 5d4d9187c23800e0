// The password of the admin console.
export default {
  subtitle:
    "The admin console is a page in your browser on which you invite people, remove them and lock settings. Your account's password opens it. You can also set a second one, which opens the console and nothing else.",
  passwordPlaceholder: "At least 8 characters",
  confirmLabel: "Confirm password",
  confirmPlaceholder: "Re-enter password",
  setPassword: "Set password",
  settingPassword: "Setting password...",
  useAccountPassword: "Or use your account's password",
  doneTitle: "Your password is set",
  doneText: "You can now sign in to the admin console with {email} and this password.",
  yourAccountEmail: "your account email",
  setAnother: "Set another password",

  errorTooShort: "Password must be at least 8 characters.",
  errorTooLong: "Password must be 128 characters or fewer.",
  errorMismatch: "Passwords do not match.",
  errorInvalid: "Password did not meet the requirements.",
  errorSignIn: "You must be signed in to set a password.",
  errorExpired: "Your session has expired. Sign in again to set a password.",
  errorNetwork: "Could not reach the server. Check your connection and try again.",
  errorGeneric: "Could not set password. Try again.",
};
