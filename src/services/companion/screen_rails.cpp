/*
 * Connects the governor's gates and the window in front with what the main screen and the second
 * window do. When looking is forbidden, stop_looking suspends them and records why; look_on opens
 * the gates and starts again what was meant to resume. main_screen_target turns the chosen source
 * into something the camera can take. The functions work on the record they are given and take no
 * lock themselves.
 */
#include "services/companion/screen_rails.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

MainScreenStream::Gates gates_of(const RailGovernor& rails) {
    return {rails.gates().queue, rails.gates().mute, rails.gates().first_say};
}

Result<ScreenTarget> window_in_front(const std::optional<ForegroundWindow>& window) {
    if (!window) return fail("foreground_window_missing");
    return ScreenTarget{ScreenTarget::Kind::window, handle_text(window->id), window->process_id};
}

Result<ScreenTarget> chosen_window(const ScreenSource& source, std::string_view otherwise) {
    std::string handle = window_handle_in(source.id);
    if (handle.empty()) return fail(std::string(otherwise));
    return ScreenTarget{ScreenTarget::Kind::window, std::move(handle), source.process_id};
}

}

// Takes off at most one prefix, and its case matters: "window: 123" gives "123", while "123" stays
// as it is. "game:foreground", in whatever case, names no fixed window and gives an empty text.
std::string window_handle_in(std::string_view source_id) {
    std::string_view handle = trim(source_id);
    if (ascii_equal(handle, "game:foreground")) return {};
    for (const std::string_view prefix : {"window:", "hwnd:", "native:", "handle:"})
        if (handle.starts_with(prefix)) return std::string(trim(handle.substr(prefix.size())));
    return std::string(handle);
}

Result<ScreenTarget> main_screen_target(const RuntimeRecord& record) {
    const ScreenSource& source = record.main_screen.source();
    const auto& in_front = effective_capture_target(record.presence);
    switch (source.type) {
        using enum ScreenSourceType;
        case display:
            return fail("display_capture_not_implemented");
        case primary_display:
            return ScreenTarget{ScreenTarget::Kind::primary_display};
        case native_display:
            return ScreenTarget{ScreenTarget::Kind::native_display, source.id};
        case foreground_window:
            return window_in_front(in_front);
        // Whoever shares his game doesn't share what he turns to in between.
        case game_foreground:
            // The window in front is used only if the catalog knows its process. Otherwise the
            // window stored with the source is taken, even while another is in front; without a
            // stored handle there is no target.
            if (in_front && record.presence.catalog->find(in_front->process_name)) return window_in_front(in_front);
            return chosen_window(source, "game_foreground_window_missing");
        case unknown:
        case window:
            break;
    }
    return chosen_window(source, "main_screen_window_source_missing");
}

VisualRails looking(const RuntimeRecord& record) {
    return {.main_screen = record.main_screen.is_active(), .second_window = record.second_window.is_running()};
}

// The rails must already hold the closed gates, as loss and reason are read from them. was_looking
// has to come from before the stop.
void stop_looking(RuntimeRecord& record, VisualRails was_looking, std::uint64_t now_ms) {
    const ScreenLoss loss = loss_by_rails(record.rails);
    const std::string_view why = record.rails.reason();
    // A main screen that is already waiting to resume is suspended again, so its loss and reason
    // follow the gates that are closed now. Otherwise only its gates are updated.
    if (was_looking.main_screen || record.rails.resumes().main_screen) {
        record.main_screen.suspend(gates_of(record.rails), {why, now_ms});
        record.main_screen.lose_sample(loss, why, now_ms);
    } else {
        record.main_screen.set_gates(gates_of(record.rails), now_ms);
    }
    if (was_looking.second_window) record.second_window.suspend(loss, why, now_ms);
}

void look_on(RuntimeRecord& record, std::uint64_t now_ms) {
    const VisualRails wanted = record.rails.take_resume_intents({"", now_ms});
    // The gates are opened before a start is requested. Without a source there is nothing to
    // start, though the gates still open.
    record.main_screen.set_gates({}, now_ms);
    if (wanted.main_screen && record.main_screen.has_source())
        record.main_screen.request_start({"rail_governor_resume_main_screen", now_ms});
    if (wanted.second_window) record.second_window.resume(now_ms);
}

void follow_foreground(RuntimeRecord& record, Change change) {
    const auto& window = effective_capture_target(record.presence);
    record.main_screen.follow_window(window ? handle_text(window->id) : "", change);
}

}
