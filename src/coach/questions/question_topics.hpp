#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What a question turns on beyond its family, as `about` in its plan, by the player's own words: a dive has a tower in
// it ("dive"), "can we end?" has a nexus ("end"), who is dead is counted ("dead", with `side`), "should I roam?" wants
// a yes or a no ("roam"), and "is it safe to recall?" an answer about the recall ("safe_recall").
// When somebody is back is asked of whoever he is where ("respawn"): the facts of the match tell who that may be.
Json plan_with_topic(std::string_view words, Json plan, const Json& match_facts);

}
