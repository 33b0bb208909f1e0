#pragma once
#include "base/core/json.hpp"
#include "base/game/live_match.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// A plan with all that the player's own words add to it, whoever has understood them. Nothing is left of an order that
// he may not have asked for.
Json plan_with_words(const Said& said, const Json& plan, const LiveMatch& match = {});

// What somebody asks who speaks to the coach, by his words alone, with or without a question mark: "damage to lee"
Json plan_of_words(const Said& said, const LiveMatch& match = {});

}
