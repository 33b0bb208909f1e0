/*
 * Changes the coach's timeline inside a review's payload: it removes records that are made anew,
 * notes why positions are absent, and takes out the ids meant for this program. Clearing leaves a
 * payload without a timeline as it is, whereas noting a reason creates the missing objects on the
 * way.
 */
#include "commands/postgame/records/timeline_records.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::commands {

namespace {

void erase_from_timeline(Json& payload, Keys keys) {
    if (Json* timeline = coach_timeline_of(payload))
        for (const std::string_view key : keys) timeline->erase(key);
}

}

Json* coach_timeline_of(Json& payload) {
    // Looked at as const first, so that nothing is changed or created when there is no timeline.
    if (!std::as_const(payload)["postgame_authority"]["coach_timeline_v1"].is_object()) return nullptr;
    return &payload.member("postgame_authority").member("coach_timeline_v1");
}

void clear_client_records(Json& payload) { erase_from_timeline(payload, {"coachSaid", "plan", "ownState"}); }

bool are_positions_wanted() { return env_switch_or_on("TARNIVEL_REVIEW_V4_POSITIONS"); }

void clear_position_candidates(Json& payload) {
    erase_from_timeline(payload, {"positionCandidatesV1", "positionCandidatesOmissionReason"});
}

void omit_position_candidates(Json& payload, std::string_view reason) {
    Json* record = &payload;
    for (const char* key : {"postgame_authority", "coach_timeline_v1"}) {
        // Only missing steps are created. If "postgame_authority" is there but is a text, say, it
        // is kept and no reason is noted.
        if (!record->is_object()) return;
        if (!record->contains(key)) record->set(key, Json::object());
        record = &record->member(key);
    }
    if (record->is_object()) record->set("positionCandidatesOmissionReason", reason);
}

Json take_minimap_backfills(Json& payload) {
    if (!payload.is_object() || !payload.contains(minimap_backfills_key)) return Json::array();
    // Moved out before the key is erased. The key goes even if its value is no array, so it
    // doesn't stay in the payload.
    Json taken = std::move(payload.member(minimap_backfills_key));
    payload.erase(minimap_backfills_key);
    return taken.is_array() ? taken : Json::array();
}

}
