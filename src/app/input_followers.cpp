/*
 * Binds named shortcuts, single keys and the middle mouse button to what they do in the overlays,
 * the voice and the companion. Objects that may be absent, such as the build overlay and the voice
 * room, are looked up at each event, and the event is dropped if they aren't there. One drag
 * object is shared by the mouse, key and reset callbacks, so that a key can end what the mouse
 * began. The context is captured by reference and must outlive the returned followers.
 */
#include "app/input_followers.hpp"
#include "base/core/log.hpp"
#include "coach/voice/voice_interrupts.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/surfaces.hpp"
#include "services/companion/window_shell.hpp"
#include "services/overlays/content/build_overlay.hpp"
#include "services/overlays/orchestrator/middle_drag.hpp"
#include "services/overlays/orchestrator/overlay_shortcuts.hpp"
#include "services/rooms/voice_room/voice_room.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};

// Written to the settings, and so not on the thread that the next key waits for
void toggle_smooth_mode(const bridge::ServiceContext& context) {
    // The task takes a reference to the application alone, since it may still run after this call
    // has returned. A failed toggle is only logged, as nobody waits for the result.
    context.tasks.start("smooth mode", [&application = context.application](const Scope&) {
        if (auto toggled = application.managed().get<settings::VisualSettings>().toggle_smooth_mode(); !toggled)
            log::warn(target, "input_hook: smooth mode toggle failed", {{"error", toggled.error().text()}});
    });
}

}

input::InputFollowers input_followers(const bridge::ServiceContext& context) {
    // The press, wheel, release, scoreboard, plain key and reset callbacks all need the same drag
    // state; a separate object for each would leave a drag that the others couldn't end.
    const auto drag = std::make_shared<overlays::MiddleDrag>(overlays::MiddleDrag::parts_of(context));
    // Gives null while there is no build overlay, so each caller checks the result before using
    // it.
    const auto build_overlay = [&managed = context.application.managed()] {
        return managed.find<overlays::BuildOverlay>();
    };
    const auto windows = std::make_shared<const coach::VoiceWindows>(coach::VoiceWindows::of(context.application));
    input::InputFollowers followers{.actions = {{"toggle", [&context] { overlays::toggle_overlays(context); }},
                                                {"refresh", [&context] { overlays::refresh_overlays(context); }},
                                                {"mouseMode", [&context] { overlays::toggle_mouse_mode(context); }},
                                                {"toggleSmoothMode", [&context] { toggle_smooth_mode(context); }},
                                                {"skipCoachVoiceLine",
                                                 [&context, windows] {
                                                     coach::skip_coach_voice_line(context.bridge, *windows,
                                                                                  context.bridge.clock().unix_ms_u64());
                                                 }}},
                                    .scoreboard_key =
                                        [&context, drag](bool held) {
                                            // Letting go of the key ends a drag on the build
                                            // overlay first, and only then is the scoreboard told.
                                            // Pressing it leaves the drag alone.
                                            if (!held) drag->leave_build_overlay();
                                            overlays::hold_scoreboard(context, held);
                                        },
                                    .has_voice_room =
                                        [&managed = context.application.managed()] {
                                            // A room object that exists but isn't open counts as
                                            // no room.
                                            const auto* const room = managed.find<rooms::VoiceRoom>();
                                            return room && room->is_open();
                                        },
                                    .voice_room_hold =
                                        [&managed = context.application.managed()](const Json& hold) {
                                            if (auto* const room = managed.find<rooms::VoiceRoom>()) room->hold(hold);
                                        },
                                    .plain_key =
                                        [build_overlay, drag](std::uint32_t key) {
                                            // Keys without a meaning for the build overlay end
                                            // here and touch neither the drag nor the overlay.
                                            const auto meant = overlays::build_key_of(key);
                                            if (!meant) return;
                                            // Recall is the one build key that lets a running drag
                                            // go on; the others end it before the overlay gets the
                                            // key. The key itself is passed on in both cases.
                                            if (meant != overlays::BuildKey::recall) drag->leave_build_overlay();
                                            if (auto* const build = build_overlay()) build->press(*meant);
                                        },
                                    .middle_press = [drag] { drag->begin(); },
                                    .middle_release = [drag] { drag->end(); },
                                    .wheel = [drag](int wheel) { drag->scale(wheel); },
                                    .reset =
                                        [build_overlay, drag] {
                                            // Cancels the drag instead of ending it as a release
                                            // would, then lets the build overlay forget its own
                                            // state.
                                            drag->cancel();
                                            if (auto* const build = build_overlay()) build->forget();
                                        }};
    // The slot is copied into each callback at the moment it is made, and the counter then moves
    // on: left gets 0, middle 1 and right 2. Capturing the counter by reference would leave the
    // callbacks with a variable that is gone.
    int slot = 0;
    for (const char* const side : {"mayhemConfirmLeft", "mayhemConfirmMiddle", "mayhemConfirmRight"})
        followers.actions[side] = [&context, slot = slot++] { overlays::confirm_mayhem_choice(context, slot); };
    // Without the native companion window the actions below aren't added at all, so their names
    // stay unknown to the caller instead of doing nothing.
    if (!companion::companion_native_window_switch()) return followers;
    followers.actions["companionInvokeChat"] = [&context] { companion::open_companion_chat(context); };
    // Each callback keeps a reference to its entry in the table, not to a copy. The loop must
    // therefore run over the table's own elements, and these must outlive the followers.
    for (const companion::PersonaCall& call : companion::persona_calls)
        followers.actions[std::string(call.action)] = [&context, &call] { companion::call_persona(context, call); };
    return followers;
}

}
