#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"
#include "commands/postgame/records/own_state.hpp"
#include "commands/postgame/records/player_names.hpp"

namespace tarnivel::commands {

struct SpokenSources {
    std::int64_t game_id = 0;
    std::span<const Json> events;  // what the recordings kept of the coach
    const Json& archive;           // what he explained before and during the match; null where he didn't
    const RecordedClock& clock;
    const PlayerNames& names;
};

// What the coach said and showed in a match, each with its time, as far as a review may have it
Json coach_said(const SpokenSources& sources);
Json delivered_plan(const SpokenSources& sources);  // the first parts of what he explained at its beginning

}
