// The password of the admin console.
import type { Texts } from "../form/texts";

export default {
  subtitle: {
    en: "The admin console is a page in your browser on which you invite people, remove them and lock settings. Your account's password opens it. You can also set a second one, which opens the console and nothing else.",
  },
  passwordPlaceholder: { en: "At least 8 characters" },
  confirmLabel: { en: "Confirm password" },
  confirmPlaceholder: { en: "Re-enter password" },
  setPassword: { en: "Set password" },
  settingPassword: { en: "Setting password..." },
  useAccountPassword: { en: "Or use your account's password" },
  doneTitle: { en: "Your password is set" },
  doneText: { en: "You can now sign in to the admin console with {email} and this password." },
  yourAccountEmail: { en: "your account email" },
  setAnother: { en: "Set another password" },

  errorTooShort: { en: "Password must be at least 8 characters." },
  errorTooLong: { en: "Password must be 128 characters or fewer." },
  errorMismatch: { en: "Passwords do not match." },
  errorInvalid: { en: "Password did not meet the requirements." },
  errorSignIn: { en: "You must be signed in to set a password." },
  errorExpired: { en: "Your session has expired. Sign in again to set a password." },
  errorNetwork: { en: "Could not reach the server. Check your connection and try again." },
  errorGeneric: { en: "Could not set password. Try again." },
} satisfies Texts;
