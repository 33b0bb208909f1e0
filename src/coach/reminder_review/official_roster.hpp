#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminder_review/reviewed_match.hpp"
#include "coach/reminder_review/timeline_life.hpp"

namespace tarnivel::coach {

// One of the ten players as the official record numbers them
struct OfficialPlayer {
    std::string champion, name;
    std::string_view team;  // "ORDER" or "CHAOS"
    std::uint64_t id = 0;
    bool is_self = false;
};
using OfficialRoster = std::vector<OfficialPlayer>;

// Found by what the recording shows, or, where there is none, by the record alone. Nothing unless all ten are sure, and
// the account's player is the recorded one.
std::optional<OfficialRoster> official_roster(const ReviewedMatch& match, std::string_view account,
                                              const Json& match_detail);

// The player in a frame of the recording; null when he isn't sure. And whether he lived then.
const Json* recorded_player(const ReviewFrame& frame, const OfficialPlayer& player);
LifeState recorded_life(const Json& player);

// Who lives in both teams at a moment: {gameTime, alliedAlive, enemyAlive, advantage, players}
Json alive_counts_at(const ReviewedMatch& match, const OfficialRoster& roster, std::string_view own_team,
                     double game_time, const TimelineLife& life);

}
