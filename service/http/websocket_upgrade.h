// Turns a request into a websocket whose memory is bounded. For the thread of the server only.
//
// libsoup's own upgrade limits each frame, but not a message in many fragments nor what a compressed one
// grows to, so any stranger could fill our memory. Here nothing is compressed, and the connection breaks when
// far more than its max-incoming-payload-size has come without completing a message.
#pragma once

#include <libsoup/soup.h>

#include <functional>

namespace quorva::service {

// Answers the request: with 400 when it is no websocket handshake. The connection closes unless `opened`
// takes a reference to it.
void upgrade_to_websocket(SoupServerMessage* message, std::function<void(SoupWebsocketConnection*)> opened);

}  // namespace quorva::service
