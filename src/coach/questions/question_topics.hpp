#pragma once
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// What a question turns on beyond what is learned of it, by a few of the player's own words: a dive has a tower in it
// (`about` "dive", or `isDive` for several), "is it safe to recall?" wants an answer about the recall ("safe_recall"),
// and "how long is Lee dead?" a time ("respawn"). To numbers of the match it adds whose they are (`side`), and which
// ability is meant (`slot`).
Json plan_with_topic(const Said& said, Json plan);

}
