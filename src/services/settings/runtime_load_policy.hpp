#pragma once
#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// The user's choice, whether or not there is a match.
bool smooth_mode_enabled(const Settings& settings);

std::string smooth_mode_match_key(std::string_view account_key, std::int64_t game_id);
bool smooth_mode_history_contains(const Settings& settings, std::string_view match_key);
bool smooth_mode_recorded_for_match(const Settings& settings, std::string_view account_key, std::int64_t game_id);

// Decides whether the program runs with reduced load. Once a match has run so, it does until its end, also after the
// user has switched smooth mode off and after a restart.
class RuntimeLoadPolicy {
public:
    struct Match {
        std::optional<std::int64_t> game_id;  // not known at first
        std::string account_key;
    };
    // The match in progress, if there is one.
    using CurrentMatch = std::function<std::optional<Match>()>;

    RuntimeLoadPolicy(Settings& settings, CurrentMatch current_match, Clock& clock = system_clock())
        : settings_(settings), current_match_(std::move(current_match)), clock_(clock) {}

    bool evaluate_smooth_mode(std::optional<double> game_time_sec = {});

    // After the setting has changed; `source` says who changed it.
    void record_smooth_mode_change(bool enabled, std::string_view source);
    Json smooth_mode_timeline_snapshot() const;

    // Grows with every change of the setting, so that work begun before it can tell.
    void bump_smooth_mode_generation() { ++generation_; }
    std::uint64_t smooth_mode_generation() const { return generation_; }

private:
    struct State {
        bool active = false;   // a match was in progress at the last look
        bool decided = false;  // smooth mode applies to it
        std::optional<std::int64_t> game_id;
        std::optional<double> game_time_sec;
        std::deque<Json> timeline;
    };
    void remember(const std::string& match_key);

    Settings& settings_;
    CurrentMatch current_match_;
    Clock& clock_;
    Guarded<State> state_;
    std::mutex remembering_;  // the history is read, changed and written as one
    std::atomic<std::uint64_t> generation_ = 0;
};

}
