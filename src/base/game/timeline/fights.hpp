#pragma once
#include "base/game/timeline/match_timeline.hpp"

namespace tarnivel {

// The fights of a finished match that one player took part in: duels, skirmishes and teamfights, won and lost, and who
// was caught alone. A record that isn't "available" says why in "reason".
Json analyze_timeline_team_kills(const Json& detail, const Json& timeline, TimelineFocus about,
                                 std::string_view source);

}
