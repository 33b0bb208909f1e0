/*
 * Ties the voice to the running application: `of` fills a `VoiceWindows` with functions that look
 * up windows, send messages and reach the companion. They hold references to the application and
 * its managed objects, so both must outlive each copy of the struct.
 */
#include "coach/voice/voice_call.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/companion/companion_panels.hpp"
#include "services/companion/companion_windows.hpp"

namespace tarnivel::coach {

VoiceWindows VoiceWindows::of(Application& application) {
    return {.exists = [&application](std::string_view label) { return application.window(label).has_value(); },
            .is_visible =
                [&application](std::string_view label) {
                    // A label without a window counts as hidden, and so does a window that can't
                    // say whether it is visible.
                    const auto window = application.window(label);
                    return window && window->is_visible().value_or(false);
                },
            .tell = std::bind_front(bridge::emit_if_open, std::ref(application)),
            .tell_all = std::bind_front(bridge::emit_to_all, std::ref(application)),
            .show_companion =
                [&managed = application.managed()] {
                    // Looked up when called, not when `of` runs, so the companion may be
                    // registered later.
                    managed.get<companion::CompanionWindows>().open_soon("composition brief anchor unavailable");
                },
            .open_captions =
                [&managed = application.managed()] {
                    return managed.get<companion::CompanionPanels>().reply.open_for_caption();
                },
            .close_captions =
                [&managed = application.managed()] {
                    managed.get<companion::CompanionPanels>().reply.close_after_caption();
                }};
}

// Unix time, so it can be compared with the stamps that cards carry.
std::uint64_t VoiceCall::now_ms() const { return context.bridge.clock().unix_ms_u64(); }

}
