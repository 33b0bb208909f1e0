#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"
#include "services/companion/visible_reply.hpp"

namespace tarnivel::companion {

// Shows the player a reply beside the figure, and tells where he sees it: "reply_panel", or "anchor_fallback" when only
// the figure itself can show it.
std::string_view present_visible_reply(const bridge::ServiceContext& context, VisibleReply reply);

}
