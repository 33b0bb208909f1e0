#pragma once
#include "services/companion/presence_state.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// Which window the user has in front, and since when: a part of the companion's record. Times are Unix milliseconds.
class DesktopActivity {
public:
    explicit DesktopActivity(std::uint64_t now_ms) : last_change_{.at_ms = now_ms} {}

    // After each look at the desktop. True when something has changed since the last one.
    bool observe(const PresenceState& presence, Change change);

    Json to_json() const;

private:
    enum class Status { unavailable, foreground, suspended };
    struct Window {
        WindowId id = 0;
        std::uint32_t process_id = 0;
        std::string process_name;
        Json to_json() const;
    };
    struct State {
        Status status = Status::unavailable;
        std::optional<Window> window;
        std::optional<FullscreenMode> mode;  // nothing while nobody can tell
    };
    static State seen_in(const PresenceState& presence);
    static std::string_view event_between(const State& before, const State& now);  // empty for none

    bool initialized_ = false;
    State now_;
    std::optional<std::uint64_t> in_front_since_ms_;
    std::uint64_t events_ = 0;
    Json last_event_;
    LastChange last_change_;  // its time is that of the last look
};

}
