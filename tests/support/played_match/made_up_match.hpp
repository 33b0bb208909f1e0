#pragma once
#include <span>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::test {

// A ranked match of half an hour that nobody has played, with all that the official record tells of a real one. The
// players are numbered from 1 to 10: the blue team from top to support, then the red one.
struct MadeUpMatch {
    Json detail, timeline;
};
struct MatchStory;
MadeUpMatch made_up_match(const MatchStory& story);
MadeUpMatch made_up_match(std::string_view name);  // throws when its story can't have happened
std::span<const std::string_view> made_up_match_names();

}
