/*
 * Finds the one roster player marked as the focus and returns their number if the coach timeline
 * names the same one.
 */
#include "commands/postgame/records/focus_participant.hpp"
#include <cmath>
#include "base/core/json_conversions.hpp"

namespace tarnivel::commands {

Result<std::int64_t> focus_participant(const Json& payload) {
    const Json* focus = nullptr;
    // The exchange returns the previous pointer: null for the first marked player, set for a
    // second, which ends the search as a failure.
    for (const Json& player : payload["core"]["match"]["roster"]["players"].items())
        if (player["is_focus_player"].as_bool() == true && std::exchange(focus, &player)) return fail("focus_missing");
    if (!focus) return fail("focus_missing");
    const auto id = json_whole(json_f64_or_text((*focus)["participantId"]));
    const auto told = payload["postgame_authority"]["coach_timeline_v1"]["focus_participant_id"].as_i64();
    if (!id || *id < 1 || *id > 10 || told != id) return fail("focus_mismatch");
    return *id;
}

}
