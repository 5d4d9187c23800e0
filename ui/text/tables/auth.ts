// Signing in and creating an account.
export default {
  welcomeTitle: "Welcome to Quorva",
  signInSubtitle: "Sign in to your account",
  createAccountSubtitle:
    "You need an account for more sorts, for rules that file by themselves, and for all other pages.",
  signInTab: "Sign in",
  createAccountTab: "Create account",

  emailLabel: "Email",
  emailPlaceholder: "you@example.com",
  passwordLabel: "Password",
  passwordPlaceholder: "Your password",
  forgotPassword: "Forgot your password?",
  signInButton: "Sign in",
  signingIn: "Signing in…",
  or: "or",
  continueWithGoogle: "Continue with Google",
  signInInBrowser: "Sign in with your browser",
  staysHere: "Your account is stored only on this computer.",
  keptAt: "Your account is kept at {host}.",
  cancel: "Cancel",

  "register.browserNote":
    "Enter your email address and choose a password in your browser, then come back here.",
  signUpWithEmail: "Sign up with email",
  "tos.continue": "By continuing, you agree to the {terms} and the {privacy}.",
  "tos.agree": "I agree to the {terms} and the {privacy}.",
  "tos.termsOfService": "Terms of Service",
  "tos.privacyPolicy": "Privacy Policy",
  "tos.hipaaHelper":
    "Quorva is not HIPAA-compliant. Keep health records and other regulated data out of it, unless AI runs on this computer only.",

  "webSignup.instruction": "Create your account in your browser",
  "webSignup.returnNote": "You'll return to Quorva automatically when you're done.",
  "google.instruction": "Sign in with your browser",
  "google.reopen": "Open the page again",
  "auth0.instruction": "Enter this code in your browser",
  "auth0.codeLabel": "Your code",
  "auth0.waiting": "Waiting for your browser…",

  "error.loginFailed": "Login failed. Please check your credentials.",
  "error.mustAgreeTos": "You must agree to the Terms of Service and Privacy Policy.",
  "error.openSignupFailed": "The sign-up page could not be opened. Please try again.",
};
