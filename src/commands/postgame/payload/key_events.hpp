#pragma once
#include <span>
#include <string_view>
#include "base/core/json.hpp"
#include "commands/postgame/payload/match_roster.hpp"

// What a reviewer talks about: kills, buildings, great monsters, turret plates and the end of the match, in the words
// of the match context.
namespace tarnivel::commands {

Json::Items key_timeline_events(const Json& timeline, const MatchRoster& roster);
// As many of them as the review service takes
Json::Items limited_key_events(Json::Items events, std::string_view focus_slot);

// The fights of the reviewed player and of the lane's opponent, and all great objectives
Json::Items review_episodes(std::span<const Json> events, std::string_view focus_slot, std::string_view opponent_slot);

}
