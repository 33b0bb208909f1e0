#pragma once
#include <span>
#include "services/recording/replay/recorded_game.hpp"
#include "services/telemetry/calibration/pictures.hpp"
#include "services/telemetry/consent/capabilities.hpp"
#include "services/telemetry/package/record_lines.hpp"

namespace tarnivel::telemetry {

struct MatchToPack {
    const recording::RecordedGameSources& recorded;
    std::string_view channel;
    std::uint64_t max_compressed_bytes = 0;
    OptionalSections sections;
    std::span<const MinimapSnapshot> snapshots;
    MayGoOn may_go_on;
};

// A finished match as others may see it: a ZIP, made in memory, without anybody's name. The cause of a failure says
// what was wrong; `cancelled_package` when it may no longer be made, and "too_large" beyond the limit.
Result<std::string> build_game_telemetry_bundle(const MatchToPack& match);

}
