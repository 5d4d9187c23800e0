// Signing in and creating an account.
import type { Texts } from "../form/texts";

export default {
  welcomeTitle: { en: "Welcome to Quorva" },
  signInSubtitle: { en: "Sign in to your account" },
  createAccountSubtitle: { en: "Create your account" },
  signInTab: { en: "Sign in" },
  createAccountTab: { en: "Create account" },

  emailLabel: { en: "Email" },
  emailPlaceholder: { en: "you@example.com" },
  passwordLabel: { en: "Password" },
  passwordPlaceholder: { en: "Your password" },
  forgotPassword: { en: "Forgot your password?" },
  signInButton: { en: "Sign in" },
  signingIn: { en: "Signing in…" },
  or: { en: "or" },
  continueWithGoogle: { en: "Continue with Google" },
  otherSignInOptions: { en: "Other ways to sign in" },
  staysHere: { en: "Your account is stored only on this computer." },
  keptAt: { en: "Your account is kept at {host}." },
  cancel: { en: "Cancel" },

  "register.browserNote": {
    en: "Enter your email address and choose a password in your browser, then come back here.",
  },
  signUpWithEmail: { en: "Sign up with email" },
  "tos.continuePrefix": { en: "By continuing, you agree to the" },
  "tos.agreePrefix": { en: "I agree to the" },
  "tos.termsOfService": { en: "Terms of Service" },
  "tos.and": { en: "and the" },
  "tos.privacyPolicy": { en: "Privacy Policy" },
  "tos.hipaaHelper": {
    en: "Quorva is not HIPAA-compliant. Keep health records and other regulated data out of it, unless AI runs on this computer only.",
  },

  "webSignup.instruction": { en: "Create your account in your browser" },
  "webSignup.returnNote": { en: "You'll return to Quorva automatically when you're done." },
  "google.instruction": { en: "Sign in with your browser" },
  "google.reopen": { en: "Open the page again" },
  "auth0.instruction": { en: "Enter this code in your browser" },
  "auth0.codeLabel": { en: "Your code" },
  "auth0.waiting": { en: "Waiting for your browser…" },

  "error.loginNoToken": { en: "Login succeeded but no token received." },
  "error.loginFailed": { en: "Login failed. Please check your credentials." },
  "error.mustAgreeTos": { en: "You must agree to the Terms of Service and Privacy Policy." },
  "error.openSignupFailed": { en: "The sign-up page could not be opened. Please try again." },
  "error.authorizationExpired": { en: "Authorization expired. Please try again." },
  "error.googleSignInFailed": { en: "Sign-in didn't finish. Please try again." },
  "error.auth0StartFailed": { en: "Sign-in could not be started. Please try again." },
  "error.auth0LoginFailed": { en: "Sign-in didn't finish. Please try again." },
} satisfies Texts;
