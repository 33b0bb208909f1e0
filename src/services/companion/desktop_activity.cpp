#include "services/companion/desktop_activity.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view schema = "tarnivel_companion_desktop_window_activity_v1";

std::string_view mode_text(const std::optional<FullscreenMode>& mode) {
    return mode ? fullscreen_mode_text(*mode) : "unknown";
}

}

Json DesktopActivity::Window::to_json() const {
    return Json::object({{"nativeHandle", handle_text(id)}, {"processId", process_id}, {"processName", process_name}});
}

DesktopActivity::State DesktopActivity::seen_in(const PresenceState& presence) {
    if (!presence.desktop_session.is_interactive) return {.status = Status::suspended};
    State state{.mode = presence.fullscreen_mode};
    const auto& window = presence.foreground;
    if (!window || window->process_id == 0 || trim(window->process_name).empty()) return state;
    state.status = Status::foreground;
    state.window = {window->id, window->process_id, std::string(trim(window->process_name))};
    return state;
}

std::string_view DesktopActivity::event_between(const State& before, const State& now) {
    if (now.status == Status::suspended) return before.status == Status::suspended ? "" : "session_suspended";
    if (before.status == Status::suspended) return "session_resumed";
    if (!before.window) return now.window ? "foreground_entered" : "";
    if (!now.window) return "foreground_cleared";
    if (before.window->id != now.window->id || before.window->process_id != now.window->process_id)
        return "foreground_changed";
    return before.mode != now.mode ? "fullscreen_changed" : "";
}

bool DesktopActivity::observe(const PresenceState& presence, Change change) {
    const State before = std::exchange(now_, seen_in(presence));
    const std::string_view event = initialized_ ? event_between(before, now_) : "";
    last_change_.at_ms = change.now_ms;
    if (initialized_ && event.empty()) return false;

    last_change_.reason = clip_text_or_default(change.reason, "desktop_window_activity_observed");
    if (event != "fullscreen_changed") in_front_since_ms_ = now_.window ? std::optional(change.now_ms) : std::nullopt;
    if (!std::exchange(initialized_, true)) return false;

    events_ += 1;
    const auto window_json = [](const State& state) { return state.window ? state.window->to_json() : Json(); };
    last_event_ = Json::object({{"schemaVersion", schema},
                                {"sequence", events_},
                                {"kind", event},
                                {"atMs", change.now_ms},
                                {"fromWindow", window_json(before)},
                                {"toWindow", window_json(now_)},
                                {"fromFullscreenMode", mode_text(before.mode)},
                                {"toFullscreenMode", mode_text(now_.mode)},
                                {"reason", last_change_.reason}});
    return true;
}

Json DesktopActivity::to_json() const {
    constexpr std::array<std::string_view, 3> status_texts{"unavailable", "foreground", "suspended"};
    return Json::object({{"schemaVersion", schema},
                         {"initialized", initialized_},
                         {"status", status_texts[static_cast<std::size_t>(now_.status)]},
                         {"currentWindow", now_.window ? now_.window->to_json() : Json()},
                         {"currentFullscreenMode", mode_text(now_.mode)},
                         {"foregroundStartedAtMs", in_front_since_ms_},
                         {"eventSequence", events_},
                         {"transitionCount", events_},
                         {"lastEvent", last_event_},
                         {"lastTransitionReason", last_change_.reason},
                         {"updatedAtMs", last_change_.at_ms}});
}

}
