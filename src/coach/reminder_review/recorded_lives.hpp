#pragma once
#include <array>
#include <optional>
#include <string_view>
#include <vector>
#include "coach/reminder_review/official_roster.hpp"
#include "coach/reminder_review/timeline_life.hpp"

namespace tarnivel::coach {

// What a frame of the recording says of a player
struct RecordedLife {
    LifeState state = LifeState::unknown;
    std::optional<double> respawns_in;  // by the game's own count; only of the dead
};

// Who of the official record's players lived in which frame. Reads the whole recording once.
class RecordedLives {
public:
    RecordedLives(const ReviewedMatch& match, const OfficialRoster& roster);

    const RecordedLife& in(const ReviewFrame& frame, const OfficialPlayer& player) const;
    bool tell_of_all() const;  // some frame says of all ten whether they live

    // Who lives in both teams at a moment: {gameTime, alliedAlive, enemyAlive, advantage, players}
    Json counts_at(std::string_view own_team, double game_time, const TimelineLife& timeline) const;

private:
    struct Known;
    std::optional<Known> recorded_at(const ReviewFrame& frame, const OfficialPlayer& player, double game_time,
                                     const TimelineLife& timeline) const;

    const ReviewedMatch& match_;
    const OfficialRoster& roster_;
    std::vector<std::array<RecordedLife, players_in_match>> lives_;  // by frame and the player's number
};

}
