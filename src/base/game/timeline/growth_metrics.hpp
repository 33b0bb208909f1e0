#pragma once
#include "base/game/timeline/match_timeline.hpp"

namespace tarnivel {

// What a finished match's timeline tells about one player: the laning phase against the lane's opponent, and the part
// taken in kills and objectives. A record that isn't "available" says why in "reason".
Json analyze_timeline_growth_metrics(const Json& detail, const Json& timeline, TimelineFocus about,
                                     std::string_view source);

}
