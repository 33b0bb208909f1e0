/*
 * Turns a raw sample into a checked view of its match, time and players, and reads from a player
 * whether he was seen dead.
 */
#include "commands/postgame/records/rift_sample.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::commands {

std::optional<RiftSample> rift_sample(std::int64_t game_id, const Json& sample) {
    const Json& game = sample["allGameData"];
    const auto time = sample["gameTimeMs"].as_u64();
    const RiftSample found{.id = text_of(sample["sampleBundleId"]),
                           .recording = text_of(sample["sessionId"]),
                           .segment = text_of(sample["timeV2"]["segmentId"]),
                           .time_ms = time.value_or(0),
                           .players = game["allPlayers"].items()};
    const bool is_placed = !trim(found.id).empty() && !trim(found.recording).empty() && !trim(found.segment).empty();
    // A missing game id equals no number, so it is refused like another match. The 0 that stands
    // in for a missing time never gets out either.
    if (sample["gameId"].as_i64() != game_id || !time || !is_placed || !is_classic_match(game)) return {};
    return found;
}

std::optional<bool> seen_dead(const Json& player) {
    // Only an explicit false in "observed" hides the value; without that mark "isDead" counts as
    // seen.
    return player["observed"]["isDead"].as_bool() == false ? std::nullopt : player["isDead"].as_bool();
}

}
