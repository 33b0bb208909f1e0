#include "services/companion/reply_panel.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::companion {

std::string_view present_visible_reply(const bridge::ServiceContext&, VisibleReply) {
    return missing<"companion: replies on the screen", std::string_view>();
}

}
