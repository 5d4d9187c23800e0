// What Quorva's service says when it refuses what a person wants of their account or team. It sends each
// phrase with its answer, and pages say it in the person's language. An older service sends its words alone.
#pragma once

#include "base/phrase.h"

namespace quorva::refusals {

// Signing in and signing up:
inline constexpr Phrase kSignInFirst{"service.sign_in_first", "Please sign in first."};
// Different from kSignedOut and kTokenExpired: those speak of a sign-in or token that was good
// once, this one of a sign-in the service has no knowledge of.
inline constexpr Phrase kUnknownSignIn{"service.unknown_sign_in", "This sign-in is not known here."};
inline constexpr Phrase kSignedOut{"service.signed_out", "You were signed out. Please sign in again."};
// Or damage to the accounts' database has cost it.
inline constexpr Phrase kAccountDeleted{
    "service.account_deleted",
    "This account no longer exists. Create a new one to go on. Your files, "
    "rules and activity are still on this computer."};
inline constexpr Phrase kTokenExpired{"service.token_expired", "This token has expired."};
inline constexpr Phrase kUnknownDevice{"service.unknown_device", "This device is not known here."};
// One text for both mistakes, so it leaves open whether the address or the password was wrong.
inline constexpr Phrase kWrongPassword{"service.wrong_password",
                                       "The email address or the password is wrong."};
// The first wording is for one minute and has no {count}; the second is for more, as in "Please
// try again in 5 minutes." The number is the wait in minutes, not the number of attempts.
inline constexpr Phrase kTooManyWrongPasswords{
    "service.too_many_wrong_passwords", "Too many wrong passwords. Please try again in a minute.",
    "Too many wrong passwords. Please try again in {count} minutes."};
// Has a fixed wait of a minute and nothing to fill in, unlike kTooManyWrongPasswords, and doesn't
// say what was attempted.
inline constexpr Phrase kTooManyAttempts{"service.too_many_attempts",
                                         "Too many attempts. Please try again in a minute."};
inline constexpr Phrase kSignUpClosed{"service.sign_up_closed",
                                      "This service takes new accounts by invitation only. Please ask "
                                      "whoever runs it, or the owner of your team."};
inline constexpr Phrase kTermsFirst{"service.terms_first",
                                    "Please agree to the Terms of Service and the Privacy Policy first."};
inline constexpr Phrase kEmailTaken{"service.email_taken",
                                    "This email address already has an account. Please sign in."};
inline constexpr Phrase kEmailUnknown{"service.email_unknown",
                                      "There is no account with this email address on this computer."};
inline constexpr Phrase kEmailNotWhole{"service.email_not_whole", "Please enter a whole email address."};
inline constexpr Phrase kNameTooLong{"service.name_too_long", "Please enter a shorter name."};
// Together with kPasswordTooLong this gives the range from 8 to 128 characters, both ends allowed:
// 7 and 129 are refused. The numbers are written out, so a changed limit needs new words here and
// in each translation.
inline constexpr Phrase kPasswordTooShort{"service.password_too_short",
                                          "Please choose a password of at least 8 characters."};
inline constexpr Phrase kPasswordTooLong{"service.password_too_long",
                                         "Password must be 128 characters or fewer."};
inline constexpr Phrase kUnknownCode{
    "service.unknown_code",
    "This code is too old or has a mistake in it. Please look again at what Quorva shows."};

// Teams:
inline constexpr Phrase kInviteAccepted{"service.invite_accepted", "This invite was already accepted."};
// Only for an invite that is known and whose time has run out. kInviteUnknown, the next one,
// covers both cases in one text, for when they are not told apart.
inline constexpr Phrase kInviteExpired{"service.invite_expired", "This invite has expired."};
inline constexpr Phrase kInviteUnknown{"service.invite_unknown", "This invite is invalid or has expired."};
inline constexpr Phrase kAlreadyMember{"service.already_member", "{email} is already a member of this team."};
// Also fits an empty name, since it asks for a name as well as for its length. A name of exactly
// 100 characters is allowed.
inline constexpr Phrase kTeamNameLength{"service.team_name_length",
                                        "Please give the team a name of at most 100 characters."};
inline constexpr Phrase kTeamNotFound{"service.team_not_found", "Team not found"};
// Speaks of the person who asks, whereas kNotInTeam speaks of somebody else, whom the request was
// about.
inline constexpr Phrase kNoMember{"service.no_member", "Not a member of this team"};
inline constexpr Phrase kOnlyAdmins{"service.only_admins",
                                    "Only the owner and the admins of a team can do this."};
inline constexpr Phrase kNotInTeam{"service.not_in_team", "This person is not in the team."};
// Holds whoever asks, the owner included, so it is no question of rights as kOnlyAdmins is.
inline constexpr Phrase kOwnerStays{"service.owner_stays", "The owner of a team cannot be removed."};
inline constexpr Phrase kSyncsAsAnother{
    "service.syncs_as_another",
    "This computer sends its changes to the team as another member. Sign in as that one."};

// Rules that are synced:
inline constexpr Phrase kRulesTooLarge{
    "service.rules_too_large", "Your rules are larger than 4 MB together. Delete some, then sync again."};

// Pages in a browser:
inline constexpr Phrase kNothingHere{"service.nothing_here", "There is nothing at this address."};
inline constexpr Phrase kNoRelease{"service.no_release", "There is no such release."};
// This and the next four each turn a request away for another reason: the page its form came from,
// the address it was sent to, the computer it comes from, the person behind it, or the program
// that sends it. Keep them apart, because the person can do something different about each.
inline constexpr Phrase kFormOfAnotherPage{"service.form_of_another_page",
                                           "This form belongs to another page."};
inline constexpr Phrase kOnlyAtItsAddress{"service.only_at_its_address",
                                          "This service answers only at its own address."};
inline constexpr Phrase kOnlyOnThisComputer{"service.only_on_this_computer",
                                            "This service answers only on this computer."};
inline constexpr Phrase kOnlyItsPerson{"service.only_its_person",
                                       "This service answers only the person whose Quorva it is."};
inline constexpr Phrase kOnlyQuorva{"service.only_quorva", "This service answers only Quorva."};

// Feedback, in the assistant's panel:
inline constexpr Phrase kFeedbackStored{
    "service.feedback_stored", "Your feedback is stored on this computer. It was not sent to anyone."};
// kFeedbackStored promises that nothing left this computer, which is untrue once the service runs
// elsewhere. This text is for that case and says who can read the feedback; mixing up the two
// would mislead people about their privacy.
inline constexpr Phrase kFeedbackStoredShared{
    "service.feedback_stored_shared",
    "Your feedback is stored at your service, where whoever runs it can read it."};

// All calls:
inline constexpr Phrase kNoRoom{
    "service.no_room",
    "Your account and its teams keep 200 MB at this service, and it takes no more. "
    "Delete some of your rules, then try again."};
// The general answer when no other phrase fits. It gives no cause, and suggests trying again, so a
// refusal that would come back each time is better served by a phrase of its own.
inline constexpr Phrase kServiceFault{"service.fault",
                                      "Quorva's service could not do this. Please try again."};

}  // namespace quorva::refusals
