// The account section of the settings.
import type { Texts } from "../form/texts";

export default {
  email: { en: "Email" },
  notSignedIn: { en: "Not signed in" },
  signOut: { en: "Sign Out" },
  profile: { en: "Profile" },
  profileDesc: { en: "The name on your account. Its email address cannot be changed." },
  firstName: { en: "First name" },
  firstNameExample: { en: "Jane" },
  lastName: { en: "Last name" },
  lastNameExample: { en: "Doe" },
  saveName: { en: "Save name" },
  saved: { en: "Saved." },
  mustBeSignedIn: { en: "You must be signed in." },
  deleteAccount: { en: "Delete account" },
  deleteAccountDesc: {
    en: "Permanently deletes your account and all associated data. This cannot be undone.",
  },
  deleteAccountButton: { en: "Delete Account" },
  deleteModalTitle: { en: "Delete account?" },
  deleteModalBody: {
    en: "Your account goes for good, with the rules in it and the packs that you published. Your files, and what Quorva keeps on this computer, stay as they are. Corrections that you shared stay with your team.",
  },
  deleteModalConfirmPrefix: { en: "To confirm, type your email address" },
  deleteModalConfirmSuffix: { en: "below." },
  deleteModalConfirmWord: { en: "To confirm, type DELETE below." },
  deleteMyAccount: { en: "Delete my account" },
  deleting: { en: "Deleting..." },
  mustBeSignedInDelete: { en: "You must be signed in to delete your account." },
  done: { en: "Done" },
} satisfies Texts;
