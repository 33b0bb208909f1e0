/*
 * Filters a match's events, snapshots and frames down to what hasn't been captured yet. Events are
 * told apart by id, frames by a change of id, and snapshots by game time plus a 5 s period. The
 * capture state is updated while filtering, so whatever is returned won't be offered again.
 */
#include "coach/quests/quest_capture.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/match_ids.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t period_ms = 5000;

// A yes also uses up the turn by storing the time, so ask only when ready to act on it.
bool take_turn(std::uint64_t& last_at_ms, std::uint64_t now_ms) {
    if (last_at_ms != 0 && !has_passed(last_at_ms, now_ms, period_ms)) return false;
    last_at_ms = now_ms;
    return true;
}

bool is_snapshot_due(QuestCaptureState& capture, const Json& snapshot, std::uint64_t now_ms) {
    const auto time = snapshot["gameData"]["gameTime"].as_f64();
    // Taking the turn must stay the last condition: a snapshot refused for its time or its missing
    // players would otherwise delay the next good one by 5 s.
    if (!time || time == capture.last_snapshot_time || snapshot_all_players(snapshot).empty() ||
        !take_turn(capture.last_snapshot_at_ms, now_ms))
        return false;
    capture.last_snapshot_time = time;
    return true;
}

}

std::optional<RawRuntimeInputs> take_new_inputs(QuestCaptureState& capture, const Json& snapshot, const Json& frame,
                                                std::uint64_t now_ms) {
    RawRuntimeInputs inputs;
    // Events without an id are left out, as repeats of them couldn't be recognised.
    for (const Json& event : snapshot_events(snapshot))
        if (std::string id = event_id_of(event); !id.empty() && capture.event_ids.insert(std::move(id)).second)
            inputs.events.push_back(event);
    if (is_snapshot_due(capture, snapshot, now_ms)) inputs.snapshot = snapshot;

    const Json* id = first_member(frame, {"frame_id", "frameId"});
    if (std::string frame_id = id ? lenient_text(*id) : ""; !frame_id.empty() && frame_id != capture.last_frame_id) {
        capture.last_frame_id = std::move(frame_id);
        inputs.hp_frame = frame;
    }
    if (inputs.events.empty() && inputs.snapshot.is_null() && inputs.hp_frame.is_null()) return {};
    return inputs;
}

// A new game key gets a fresh set instead of a cleared one, so holders of the earlier pointer keep
// theirs undisturbed.
QuestCaptureState::ReportedFailures reported_failures(QuestCaptureState& capture, const std::string& game_key) {
    if (!capture.reported || capture.game_key != game_key) {
        capture.game_key = game_key;
        capture.reported = std::make_shared<Guarded<std::set<std::string>>>();
    }
    return capture.reported;
}

bool is_trace_due(QuestCaptureState& capture, std::uint64_t now_ms) {
    return take_turn(capture.last_trace_at_ms, now_ms);
}

}
