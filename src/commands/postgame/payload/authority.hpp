#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>
#include "commands/postgame/payload/match_roster.hpp"

namespace tarnivel::commands {

// The official data of one match, and where it came from
struct OfficialMatch {
    std::int64_t game_id = 0;
    const Json& detail;
    const Json& timeline;  // null when there is none
    std::string_view detail_source, timeline_source;
};

Json default_coordinate_policy();  // which places a review may hold against the player

// What the official data says of the match and the reviewed player, and which evidence a review may rest on:
// "postgame_authority". The context is the match context; the known statistics those that are stored with the match.
Json postgame_authority(const OfficialMatch& match, const Json& context, const MatchRoster& roster,
                        std::size_t key_events, const Json& known_statistics);

}
