#include "coach/voice/voice_call.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

VoiceWindows VoiceWindows::of(Application& application) {
    return {
        .exists = [&application](std::string_view label) { return application.window(label).has_value(); },
        .is_visible =
            [&application](std::string_view label) {
                const auto window = application.window(label);
                return window && window->is_visible().value_or(false);
            },
        // A window that has gone needs no news.
        .tell = [&application](std::string_view label, std::string_view event,
                               const Json& payload) { static_cast<void>(application.emit_to(label, event, payload)); },
        .tell_all = [&application](std::string_view event,
                                   const Json& payload) { static_cast<void>(application.emit(event, payload)); },
        .show_companion = [] { missing<"companion: its window">(); },
        .open_captions = [] { return missing<"companion: captions", bool>(); },
        .close_captions = [] { missing<"companion: captions">(); }};
}

std::uint64_t VoiceCall::now_ms() const { return context.bridge.clock().unix_ms_u64(); }

}
