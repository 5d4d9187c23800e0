// What goes wrong between the program, the service and the person's sign-in, in words that pages translate.
// What the service itself refuses with is told by net/refusals.h.
#pragma once

#include "base/phrase.h"

namespace quorva {

// Holds the failures of account and sign-in as constants: a key, the words for the person and, for
// some, Fixed words that stay the same for programs. Places such as {cause} are filled in where
// the failure is thrown. Several sign-in phrases share their words for the person and differ in
// key and Fixed words, so they cannot be merged. add_account_commands() lists these phrases for
// the command table, and grant_refusal() finds four of them by their Fixed words.
inline constexpr Phrase kServiceSilent{"service.silent", "Quorva’s service doesn’t answer: {cause}"};
inline constexpr Phrase kServiceSays{"service.says", "Quorva’s service says: “{words}”"};
inline constexpr Phrase kServiceUnreadable{"service.unreadable",
                                           "Quorva’s service gave an answer that can’t be read."};
inline constexpr Phrase kNoSafeAddress{
    "service.no_safe_address",
    "Others could read along at the service’s address, so nothing was sent there."};

// The access token has run out, and a renewal may help. For the second only a new sign-in does, and for the
// third, too: the service renews no more.
inline constexpr Phrase kTokenRunOut{"account.token_run_out",
                                     "Your session expired. Please sign in again to continue.",
                                     Fixed("AUTH_EXPIRED_401")};
// Adds no words of its own: both texts consist of the cause alone.
inline constexpr Phrase kSignInOver{"account.sign_in_over", "{cause}", Fixed("{cause}")};
inline constexpr Phrase kNotRenewed{"account.not_renewed", "{cause}", Fixed("{cause}")};
inline constexpr Phrase kSignedOutMeanwhile{"account.signed_out_meanwhile", "You were signed out meanwhile."};
// Thrown by update_profile() before anything is sent, when the access token belongs to nobody. The
// next phrase does the same for update_user_preferences().
inline constexpr Phrase kSignInForProfile{"account.sign_in_for_profile",
                                          "You must be signed in to edit your profile."};
inline constexpr Phrase kSignInForPreferences{"account.sign_in_for_preferences",
                                              "You must be signed in to update preferences."};
// What update_user_preferences() makes of a 404; other refusals keep their own words.
inline constexpr Phrase kNoPreferences{"account.no_preferences",
                                       "The service behind your account can’t keep these choices yet.",
                                       Fixed("Preferences endpoint not available yet.")};
// Thrown by sign_out() after all its steps were tried, with the cause of the last one that failed.
inline constexpr Phrase kStillSignedIn{"account.still_signed_in", "You could not be signed out: {cause}",
                                       Fixed("Failed to clear auth: {cause}")};

// Has no Fixed words, because account/device.cpp supplies a plain text for each step that can
// fail.
inline constexpr Phrase kNoDeviceId{"account.no_device_id",
                                    "This computer’s id can’t be read or kept: {cause}"};

// Of a sign-in in the browser. Other programs read the words.
inline constexpr Phrase kPortTaken{"sign_in.port_taken", "Sign-in could not be started. Please try again.",
                                   Fixed("port_unavailable")};
// Also what await() throws when its state does not belong to the present attempt, for instance
// after a newer begin().
inline constexpr Phrase kSignInCancelled{"sign_in.cancelled", "Sign-in didn't finish. Please try again.",
                                         Fixed("cancelled")};
// Reads the same to the person as kCodeExpired, but programs see "timeout" here and
// "expired_token" there.
inline constexpr Phrase kSignInTooLate{"sign_in.too_late", "Authorization expired. Please try again.",
                                       Fixed("timeout")};
// The fallback of BrowserSignIn::await(): used when the identity pages refuse without a code, or
// with one that grant_refusal() does not know.
inline constexpr Phrase kNotSignedIn{"sign_in.failed", "Sign-in didn't finish. Please try again.",
                                     Fixed("token_exchange_failed")};
inline constexpr Phrase kNoTokenYet{"sign_in.no_token", "Sign-in didn't finish. Please try again.",
                                    Fixed("Unknown error during token polling")};
// The Fixed words here, and in the next three phrases, are the very codes the identity pages send.
// grant_refusal() compares them letter by letter, so a changed word would turn a known refusal
// into an unknown one.
inline constexpr Phrase kCodeNotEntered{
    "sign_in.code_not_entered", "Sign-in didn't finish. Please try again.", Fixed("authorization_pending")};
inline constexpr Phrase kAskedTooOften{"sign_in.asked_too_often", "Sign-in didn't finish. Please try again.",
                                       Fixed("slow_down")};
inline constexpr Phrase kCodeExpired{"sign_in.code_expired", "Authorization expired. Please try again.",
                                     Fixed("expired_token")};
inline constexpr Phrase kSignInDenied{"sign_in.denied", "Sign-in didn't finish. Please try again.",
                                      Fixed("access_denied")};

// What the browser shows then:
inline constexpr Phrase kBackToQuorva{"sign_in.back_to_quorva",
                                      "You can close this page and go back to Quorva."};
inline constexpr Phrase kTryAgainInQuorva{
    "sign_in.try_again", "You are not signed in. You can close this page and try again in Quorva."};
inline constexpr Phrase kNotAwaited{"sign_in.not_awaited", "Quorva does not wait for this sign-in."};

}  // namespace quorva
