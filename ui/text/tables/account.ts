// The account section of the settings.
import type { Texts } from "../form/texts";

export default {
  email: { en: "Email" },
  notSignedIn: { en: "Not signed in" },
  signOut: { en: "Sign Out" },
} satisfies Texts;
