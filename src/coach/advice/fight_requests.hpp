#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "coach/advice/fight_window.hpp"
#include "coach/context/tick_view.hpp"

// What the backend says of fights: the player's role in them, once for a match and line-up, and what he is to do in the
// fight that is starting.
namespace tarnivel::coach {

// A part of the coach's live state, under its lock. Times are Unix milliseconds, 0 for never.
struct TeamfightProfileRequests {
    bool in_flight = false;
    std::string key;  // of the last request
    std::uint64_t requested_at_ms = 0;
};

struct FightTaskbar {
    ObjectiveFightTracker fights;
    std::set<std::string, std::less<>> in_flight, completed;  // episodes that were asked about
    std::map<std::string, std::uint64_t, std::less<>> requested_at_ms;

    Json latest;  // "teamfight_taskbar_v1", as it was shown last
    std::string shown_key;
    std::uint64_t shown_at_ms = 0;
};

// The context is build_quest_match_up().
std::string teamfight_profile_key(const Json& context);
bool is_usable_teamfight_profile(const Json& profile);
// Marks the request as running when it is due.
bool admit_profile_request(TeamfightProfileRequests& requests, const std::string& key, const Json& profile,
                           std::uint64_t now_ms);
Result<Json> request_teamfight_profile(const CoachServices& services, const Scope& scope, Json context);
// The answer to that request; null when it is of no use, nothing when another one has taken its place.
std::optional<Json> settle_profile_request(TeamfightProfileRequests& requests, const std::string& key,
                                           Result<Json> answer);

bool admit_taskbar_request(FightTaskbar& taskbar, const std::string& key, std::uint64_t now_ms);
Result<Json> request_fight_taskbar(const CoachServices& services, const Scope& scope, Json context);
// The answer as it is to be shown, if the fight that it was asked for still goes on. The status is the one on show.
std::optional<Json> settle_taskbar_request(FightTaskbar& taskbar, const std::string& key, Result<Json> answer,
                                           const Json& status, std::uint64_t now_ms);

// The same answer again while its fight lasts; null when the current fight has none yet.
Json taskbar_of_current_fight(const FightTaskbar& taskbar, const Json& status, std::uint64_t now_ms);
// Takes away what was shown of a fight that is over.
Json ended_fight_taskbar(const TickView& tick, const std::string& game_key);
// Whether the windows don't know it yet, or have long been told. Then it is the latest.
bool take_taskbar_to_show(FightTaskbar& taskbar, const Json& record, std::uint64_t now_ms);

}
