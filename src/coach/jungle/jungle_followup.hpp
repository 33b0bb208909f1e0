#pragma once
#include <map>
#include <vector>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"
#include "coach/jungle/jungle_call.hpp"

// What the jungler did after a gank was called: for at most 45 seconds the coach notes where he went and who died.
namespace tarnivel::coach {

inline constexpr std::uint64_t followup_ms = 45'000;

struct FollowupPositionSample {
    MapPoint at;
    std::uint64_t observed_at_ms = 0;
};

struct RecentChampionKill {
    std::string event_id;
    std::string victim_champion;  // as the game writes it for the player; or empty
    double event_time = 0;        // game seconds
    bool focus_involved = false;  // the player killed or helped
    bool victim_is_focus = false;
};
std::vector<RecentChampionKill> recent_champion_kills(const LiveMatch& match, double game_time);  // of 45 seconds

struct JungleCallFollowup {
    std::string call_event_id;
    JungleCall call;  // its end moves on while it goes on
    std::uint64_t started_at_ms = 0;
    double start_game_time = 0, game_time = 0;
    std::map<std::uint64_t, FollowupPositionSample> positions;     // the first of each second since the start
    std::map<std::string, RecentChampionKill, std::less<>> kills;  // by the events' ids
    bool identity_available = false;                               // whether the game told of kills at all
};

// "jungle_call_followup_v1"
Json evaluate_jungle_followup(const JungleCallFollowup& followup, double end_game_time, std::uint64_t end_ms,
                              std::string_view reason);
// Ends a follow-up from outside: the match has changed. Null when none was pending.
Json take_expired_jungle_followup(std::optional<JungleCallFollowup>& pending, std::uint64_t now_ms);

}
