#pragma once
#include <cstdint>
#include "commands/postgame/payload/match_roster.hpp"

// The players of a finished match as reviews get them: their official numbers, with who they are from the context.
namespace tarnivel::commands {

// Of the official detail; null when nobody has the number
const Json& participant_by_id(const Json& detail, std::int64_t participant);

Json player_entry(const Json& participant, const MatchRoster& roster, std::int64_t focus);  // null without a number
Json focus_scoreboard(const Json& detail, const Json& focus);  // the focus of the match context

}
