#include "account/sign_in_records.h"

namespace quorva {

const json::Record TokenResponse::record{
    "TokenResponse",
    json::field("access_token", &TokenResponse::access_token),
    json::field("id_token", &TokenResponse::id_token).defaulted(),
    json::field("refresh_token", &TokenResponse::refresh_token).defaulted(),
    json::field("token_type", &TokenResponse::token_type).defaulted(),
    json::field("expires_in", &TokenResponse::expires_in).defaulted(),
};

const json::Record AcceptedInvite::record{
    "AcceptedInvite",
    json::flat(&AcceptedInvite::tokens),
    json::field("user", &AcceptedInvite::user).defaulted().omit_empty(),
};

const json::Record AuthMethod::record{
    "AuthMethod",
    json::field("auth_method", &AuthMethod::auth_method),
    json::field("auth_url", &AuthMethod::auth_url).defaulted(),
    json::field("team_id", &AuthMethod::team_id).defaulted(),
    json::field("team_name", &AuthMethod::team_name).defaulted(),
};

const json::Record DeviceFlowResponse::record{
    "DeviceFlowResponse",
    json::field("device_code", &DeviceFlowResponse::device_code),
    json::field("user_code", &DeviceFlowResponse::user_code),
    json::field("verification_uri", &DeviceFlowResponse::verification_uri),
    json::field("expires_in", &DeviceFlowResponse::expires_in),
    json::field("interval", &DeviceFlowResponse::interval),
    json::field("verification_uri_complete", &DeviceFlowResponse::verification_uri_complete)
        .defaulted()
        .omit_empty(),
};

const json::Record BrowserSignInStart::record{
    "BrowserSignInStart",
    json::field("authorize_url", &BrowserSignInStart::authorize_url),
    json::field("state", &BrowserSignInStart::state),
};

const json::Record DeletionConfirmationEmailed::record{
    "DeletionConfirmationEmailed",
    json::field("message", &DeletionConfirmationEmailed::message),
    json::field("expires_in_minutes", &DeletionConfirmationEmailed::expires_in_minutes),
};
const json::Record AccountDeleted::record{"AccountDeleted"};

}  // namespace quorva
