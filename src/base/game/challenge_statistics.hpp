#pragma once
#include <cstdint>
#include "base/game/match_fields.hpp"

// What the game itself counts about each player of a finished match: gold a minute, dodged skill shots and a hundred
// more. Sources put them in many places, and leave out what doesn't apply: that is unknown, not zero.
namespace tarnivel {

// The participant's statistics object; without one they stand in the participant itself.
const Json& statistics_of(const Json& participant);

const Json* find_challenge_value(const Json& participant, std::string_view key);

// The first of the keys that holds a number, among the statistics, in the participant or among the challenges.
std::optional<double> first_participant_metric(const Json& participant, Keys keys);

// All that we keep, as numbers; null when there is nothing.
Json build_challenge_stats(const Json& participant);

// The chosen ones for reviews, grouped, with what each may be used for ("challenge_summary_v1"). The focus names the
// player; the known statistics are those of build_challenge_stats, if they were stored with the match.
Json challenge_summary(std::int64_t game_id, const Json& focus, const Json& participant, const Json& known_statistics);

}
