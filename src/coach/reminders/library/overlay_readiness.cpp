/*
 * Turns the lessons on for the main overlay and off again when its window is destroyed.
 */
#include "coach/reminders/library/overlay_readiness.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::coach {

void mark_overlay_main_ready(const bridge::ServiceContext& context) {
    const auto window = context.application.window("overlay-main");
    const auto reminders = context.application.managed().find<ReminderRuntime>();
    // The exchange comes last, so the flag stays unset without a window; it returns the old value,
    // so repeated calls add no second handler.
    if (!window || !reminders || reminders->shows_lessons.exchange(true)) return;
    // The reminders last longer than the windows.
    window->on_event([reminders](const WebWindow&, WindowEvent& event) {
        if (event.kind == WindowEvent::Kind::destroyed) reminders->shows_lessons = false;
    });
}

}
