#pragma once
#include <optional>
#include <string_view>
#include "services/companion/runtime_store.hpp"

// The companion's replies, as the service sends them, pages play them, and the player interrupts them.
namespace tarnivel {
class Application;
}

namespace tarnivel::companion {

// Gives back what is to be shown of it now. While the companion is held back, its replies are suppressed.
std::optional<VisibleReply> store_apply_reply_downlink(RuntimeStore& store, const Json& document);

// Without an id, whatever the reply is
bool store_interrupt_reply(RuntimeStore& store, std::string_view reply_id, std::string_view reason);
void store_reply_playback_drained(RuntimeStore& store, std::string_view reply_id, std::string_view reason);
ReplyState::PersonaEnd store_persona_session_ended(RuntimeStore& store, std::string_view persona_session,
                                                   std::string_view reply_id, std::string_view reason);

// Who interrupts, and why
struct Interruption {
    std::string_view turn, reason;
};
// Its page falls silent, too. False when that isn't the last reply any more.
bool interrupt_reply_playback(Application& application, RuntimeStore& store, std::string_view reply_id,
                              const Interruption& interruption);

}
