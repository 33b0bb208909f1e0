/*
 * Tells the ReminderRuntime that lessons are on show while the window "overlay-main" exists, and
 * clears the mark when that window is destroyed.
 */
#include "coach/reminders/library/lesson_overlay.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::coach {

void show_lessons_on_main_overlay(const bridge::ServiceContext& context) {
    const auto window = context.application.window("overlay-main");
    const auto reminders = context.application.managed().find<ReminderRuntime>();
    // The exchange sets and tests the mark in one step, so a repeated call adds no second handler.
    if (!window || !reminders || reminders->shows_lessons.exchange(true)) return;
    // The reminders last longer than the windows.
    window->on_event([reminders](const WebWindow&, WindowEvent& event) {
        if (event.kind == WindowEvent::Kind::destroyed) reminders->shows_lessons = false;
    });
}

}
