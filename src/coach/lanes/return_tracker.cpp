/*
 * Estimates when each dead opponent is back in his lane. update_return_tracker keeps two forms of
 * that moment per champion: in game time, for announcing, and in the milliseconds of now_ms, for
 * active_return_timers, which has no game time at hand. The tracker carries this from call to
 * call, and clearing it leaves the champions in place so that one death isn't announced twice.
 */
#include "coach/lanes/return_tracker.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t event_lasts_ms = 3000;

// Whole seconds, as the game counts them down
double countdown(double seconds) { return std::max(std::ceil(seconds), 1.0); }

void follow_respawn(ChampionReturn& known, std::optional<double> respawn, std::string_view lane, double game_time,
                    const LaneMoment& moment) {
    // A sample seen again must not move the arrival, because game_time runs on by the local clock
    // and would push it later and later. With 20 seconds left in top at game time 600, he arrives
    // at 600 + 20 + 22 = 642. Once he is alive there is no respawn time, and the arrival stands
    // while he walks.
    const bool is_new_sample = known.last_game_time != moment.game_time || known.last_respawn_seconds != respawn;
    if (respawn && is_new_sample) {
        const double seconds = countdown(*respawn) + return_walk_seconds(lane);
        known.arrives_at = game_time + seconds;
        known.expires_at_ms = moment.now_ms + static_cast<std::uint64_t>(seconds * 1000);
    }
    known.last_respawn_seconds = respawn;
    known.last_game_time = moment.game_time;
}

}

std::vector<ReturnEvent> update_return_tracker(ReturnTracker& tracker, std::string_view lane,
                                               std::span<const LivePlayer* const> enemies, const LaneMoment& moment) {
    if (tracker.lane != lane) tracker = {.lane = std::string(lane)};
    // The clock remembers when the current game time was first seen; the milliseconds since then
    // are added to it below.
    if (!tracker.clock || tracker.clock->game_time != moment.game_time)
        tracker.clock = {moment.game_time, moment.now_ms};
    tracker.closed = outer_turret_destroyed(moment.match, lane);
    if (tracker.closed) return {};

    std::erase_if(tracker.champions, [&](const auto& known) {
        return std::ranges::find(enemies, known.first, &LivePlayer::champion) == enemies.end();
    });
    std::erase_if(tracker.events, [&](const ReturnEvent& event) {
        return has_passed(event.observed_at_ms, moment.now_ms, event_lasts_ms);
    });
    const double game_time =
        moment.game_time + static_cast<double>(ms_since(tracker.clock->observed_at_ms, moment.now_ms)) / 1000;
    std::vector<ReturnEvent> due;
    for (const LivePlayer* enemy : enemies) {
        const std::uint64_t deaths = enemy->scores.deaths.value_or(0);
        ChampionReturn& known = tracker.champions[enemy->champion];
        if (known.deaths != deaths) known = {.deaths = deaths};
        follow_respawn(known, seconds_to_respawn(*enemy), lane, game_time, moment);
        if (!known.arrives_at) continue;
        // An arrival at 642 is announced from 629 on, when 13 seconds are left, and is forgotten
        // at 642.
        if (game_time >= *known.arrives_at) {
            known.arrives_at.reset();
        } else if (!known.announced && countdown(*known.arrives_at - game_time) <= return_lead_seconds) {
            known.announced = true;
            due.push_back({enemy->champion, deaths, *known.arrives_at, game_time, moment.now_ms});
        }
    }
    tracker.events.insert(tracker.events.end(), due.begin(), due.end());
    return due;
}

std::vector<ReturnTimer> active_return_timers(const ReturnTracker& tracker, std::uint64_t now_ms) {
    std::vector<ReturnTimer> timers;
    if (tracker.closed) return timers;
    for (const auto& [champion, known] : tracker.champions)
        if (known.arrives_at && known.expires_at_ms > now_ms)
            timers.push_back({champion, known.deaths, known.expires_at_ms});
    return timers;
}

void clear_return_tracker(ReturnTracker& tracker) {
    tracker.events.clear();
    tracker.clock.reset();
    // Closed until the next update looks at the turret again, so no timers come out meanwhile.
    tracker.closed = true;
}

}
