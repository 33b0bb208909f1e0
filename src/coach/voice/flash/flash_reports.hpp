#pragma once
#include "coach/voice/flash/flash_timer_state.hpp"

// What the player tells of an enemy's Flash starts its timer. Every answer says whether that was a report at all
// ("handled") and whether a timer was started ("recorded"), and has a sentence for the player where there is one.
namespace tarnivel::coach {

struct FlashReporter {
    FlashTimerState& state;
    std::uint64_t now_ms = 0;
    bool in_english = false;  // the answers; else in Chinese
    FlashMatch match = state.match();

    // A line that was said or typed. A spoken one may have been misheard. One beside a reminder may belong to that, and
    // is no report until it says whom it means.
    enum class Heard : std::uint8_t { as_written, as_spoken, beside_reminder };
    Json report_flash_from_text(std::string_view line, Heard heard) const;

    // A click on an enemy in the overlay, some seconds after he used it
    Json record_flash_click(std::string_view role, std::string_view champion, std::uint64_t seconds_ago) const;

    // A click on the game's scoreboard, at a part of its width and height. A timer that runs isn't started again.
    Json record_flash_report(std::string_view role, std::string_view champion,
                             std::optional<std::pair<double, double>> click) const;

private:
    struct Enemy;
    Json record_line(MatchRole role) const;
    std::optional<Enemy> enemy_in_role(MatchRole role) const;
    std::optional<Enemy> enemy_called(std::string_view champion, MatchRole role) const;
    Json start_timer(const Enemy& enemy, std::uint64_t seconds_ago, Json own_members) const;
    template <class... A>
    std::string say(std::string_view key, const A&... values) const;
    Json refusal(std::string_view why) const;  // a text's key
};

}
