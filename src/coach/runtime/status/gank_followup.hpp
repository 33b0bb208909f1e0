#pragma once
#include "coach/jungle/jungle_followup.hpp"

// Follows one gank call at a time, from the tick that delivers it to its end.
namespace tarnivel::coach {

struct GankFollowupState {
    std::optional<JungleCallFollowup> pending;
    std::optional<std::int64_t> game_id;
    std::optional<double> last_game_time;
};

// What a tick has seen
struct FollowupTick {
    std::uint64_t now_ms = 0;
    double game_time = 0;
    const JungleCall* active_call = nullptr;
    std::optional<FollowupPositionSample> position;  // the player's own
    std::vector<RecentChampionKill> kills;
    bool has_events = false;  // whether the game told of any events
};

// Only for ganks and counter-ganks, and only while none is followed.
void start_gank_followup(GankFollowupState& state, std::string_view call_event_id, const JungleCall& call,
                         const FollowupTick& tick);
// The record of a follow-up that ends with this tick; else null.
Json update_gank_followup(GankFollowupState& state, const FollowupTick& tick);
// The same when another match has begun
Json observe_followup_game(GankFollowupState& state, std::optional<std::int64_t> game_id, double game_time,
                           std::uint64_t now_ms);

}
