#include "coach/voice/voice_call.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

VoiceWindows VoiceWindows::of(Application& application) {
    return {
        .exists = [&application](std::string_view label) { return application.window(label).has_value(); },
        // A window that has gone needs no news.
        .tell = [&application](std::string_view label, std::string_view event,
                               const Json& payload) { static_cast<void>(application.emit_to(label, event, payload)); },
        .tell_all = [&application](std::string_view event,
                                   const Json& payload) { static_cast<void>(application.emit(event, payload)); }};
}

std::uint64_t VoiceCall::now_ms() const { return context.bridge.clock().unix_ms_u64(); }

}
