#include "relay/link/protocol.h"

namespace quorva::relay {

const json::Record EnrollRequest::record{
    "EnrollRequest",
    json::field("device_name", &EnrollRequest::device_name),
};
const json::Record EnrollResp::record{
    "EnrollResp",
    json::field("relay_device_id", &EnrollResp::relay_device_id),
    json::field("device_secret", &EnrollResp::device_secret),
    json::field("secret_version", &EnrollResp::secret_version),
    json::field("device_name", &EnrollResp::device_name),
    json::field("relay_url", &EnrollResp::relay_url),
};
const json::Record DeviceProof::record{
    "DeviceProof",
    json::field("relay_device_id", &DeviceProof::relay_device_id),
    json::field("device_secret", &DeviceProof::device_secret),
};

}  // namespace quorva::relay
