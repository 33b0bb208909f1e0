#pragma once
#include "services/telemetry/growth/live_record.hpp"

namespace tarnivel::telemetry {

std::optional<std::int64_t> snapshot_game_ms(const Json& snapshot);  // none while the game doesn't run

// Takes what the game tells at this moment, unless the last time was just before. False when it isn't about these
// players.
bool take_live_sample(LiveRecord& record, const Json& snapshot);
bool is_sample_due(const LiveRecord& record, std::int64_t now_ms);

}
