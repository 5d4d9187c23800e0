// The account section of the settings.
import type { Texts } from "../texts";

export default {
  email: { en: "Email" },
  notSignedIn: { en: "Not signed in" },
  signOut: { en: "Sign Out" },
} satisfies Texts;
