#pragma once
#include <optional>
#include <string_view>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Whether to fight the enemy under his own tower: what the two are worth against each other, and what the tower asks
// for besides
LiveAnswer answer_dive(const CoachLiveContext& context, const StrengthAnswer& strength, std::string_view locale);

// Where he is, if he was just seen at no tower, or not in the lane of which the player speaks
std::optional<LiveAnswer> answer_dive_elsewhere(const Json& facts, const Json& plan, std::string_view locale);

// "Can Volibear dive Mundo?", of a teammate and an enemy
LiveAnswer answer_dive_of_others(const LiveMatch& match, const LivePlayer& diver, const LivePlayer& target,
                                 std::string_view locale);

}
