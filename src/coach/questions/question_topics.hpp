#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What a question turns on beyond its family, as `about` in its plan, by the player's own words: a dive has a tower in
// it ("dive"), "should I roam?" wants a yes or a no ("roam"), "is it safe to recall?" an answer about the recall
// ("safe_recall"), and "how long is Lee dead?" a time ("respawn"). To numbers of the match it adds whose they are
// (`side`), and which ability is meant (`slot`).
Json plan_with_topic(std::string_view words, Json plan);

}
