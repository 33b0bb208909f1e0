/*
 * Builds the coach's evidence record from the sidecar's latest frame. What is needed from the
 * shared state is copied under its lock in one go; naming the heroes and gathering map evidence
 * then work on that copy. All steps share one `now_ms`, so freshness is judged against the same
 * moment throughout. Without a fresh frame a record is still built, with null observations and the
 * status that explains them. In one degraded case, lane waves from the minimap panel are added at
 * the end.
 */
#include "services/sidecar/coach_observation.hpp"
#include "services/evidence/visual_evidence_record.hpp"
#include "services/sidecar/level_identity.hpp"
#include "services/sidecar/map_evidence.hpp"
#include "services/sidecar/minimap_waves.hpp"

namespace tarnivel::sidecar {

namespace {

// What the state tells at one moment. The slow work follows without its lock.
struct Reading {
    Json frame;  // null unless it is fresh
    // Filled along with the frame, and null when it is stale.
    Json lane_priority, lane_wave, vision_zones;
    Json source_freshness;
    std::string source_status;
    VisualEvidenceStatus evidence;
    // `source_frame_id` in the record arguments points into this cursor, so the reading has to
    // outlive that call.
    std::optional<ObservationCursor> cursor;
    std::optional<std::uint64_t> frame_at_ms, captured_at_ms;
};

// Runs under the caller's lock, so all the copies stem from the same state.
Reading read_state(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    const bool is_fresh = stable_frame_is_fresh(state, now_ms);
    Reading reading{.source_freshness = state.freshness.source_freshness(state.fresh_for_ms),
                    .source_status = state.status,
                    .evidence = visual_evidence_status(state, is_fresh),
                    .cursor = state.freshness.last_cursor(),
                    .frame_at_ms = is_fresh ? state.stable_frame_at_ms : state.raw_frame_at_ms,
                    .captured_at_ms = state.freshness.last_capture_ms()};
    // A stale state still yields its status, cursor and times, with the time of the raw frame
    // instead of the stable one.
    if (!is_fresh) return reading;
    reading.frame = state.stable_frame;
    reading.lane_priority = lane_priority_summary(state.lane_pressure, now_ms);
    reading.lane_wave = state.observations.lane_wave;
    reading.vision_zones = state.observations.vision_zones;
    return reading;
}

void identify_heroes(const SidecarCore& core, Json& frame, const MatchReading* newer, std::uint64_t now_ms) {
    auto names = core.nameplates.latest();
    // Nameplates were read separately and may belong to another frame; those that don't match are
    // discarded.
    if (names && !nameplate_recognition_matches_frame(*names, frame, now_ms)) names.reset();
    // With neither matching nameplates nor a level check due, the match is not looked up at all.
    if (!names && !level_resolution_due(frame, now_ms)) return;
    Json match = sidecar_match_context_active(*core.match.lock(), now_ms);
    // A newer reading refreshes an active match but cannot stand in for an absent one.
    if (newer && !match.is_null()) match = refresh_match_context_for_coach(match, *newer);
    if (match.is_null()) return;
    resolve_hero_level_identity(frame, match, now_ms);
    if (names) enemy_nameplate_states(frame, match, *names, now_ms);
}

Json seen_in(Reading& reading, std::string_view self_champion, const Json& lineup, std::uint64_t now_ms) {
    // The capture time is preferred, and the time of the frame is used when there is none.
    const auto taken_at_ms = reading.captured_at_ms ? reading.captured_at_ms : reading.frame_at_ms;
    Json seen = sidecar_map_evidence({reading.frame, taken_at_ms, now_ms}, self_champion, lineup);
    if (seen.is_null()) return seen;
    // Moved out of the reading, so these two can't be used from it afterwards. They are attached
    // only to existing evidence and don't produce any by themselves.
    if (!reading.lane_wave.is_null()) seen.set("laneWaveObservation", std::move(reading.lane_wave));
    if (!reading.vision_zones.is_null()) seen.set("visionZones", std::move(reading.vision_zones));
    return seen;
}

}

Json coach_observation(const SidecarCore& core, std::string_view self_champion, const Json& lineup,
                       const MatchReading* newer) {
    const std::uint64_t now_ms = core.now_ms();
    // The lock is a temporary and ends with this statement, before the heroes are identified.
    Reading reading = read_state(*core.state.lock(), now_ms);
    if (!reading.frame.is_null()) identify_heroes(core, reading.frame, newer, now_ms);
    Json seen = reading.frame.is_null() ? Json() : seen_in(reading, self_champion, lineup, now_ms);

    Json record = evidence::build_visual_evidence_record({
        .observation = std::move(seen),
        .lane_pressure = sidecar_lane_pressure(reading.frame, reading.frame_at_ms, now_ms),
        .lane_pressure_rolling = std::move(reading.lane_priority),
        .source_status = reading.source_status,
        .status = reading.evidence.status,
        .reason = reading.evidence.reason,
        .source_frame_id = reading.cursor ? reading.cursor->frame_id : std::string_view(),
        .source_game_time_sec = reading.cursor ? reading.cursor->game_time : std::nullopt,
        .observed_at_ms = reading.frame_at_ms,
        .captured_at_ms = reading.captured_at_ms,
        .generated_at_ms = now_ms,
        .source_available = reading.evidence.source_available,
    });
    copy_observation_identity(record, reading.source_freshness);

    // The game's own map may be open over the view.
    const std::int64_t game_id = core.game_id();
    if (reading.evidence.status == "degraded" && reading.evidence.source_available && game_id > 0) {
        // Fetched before the state is locked again, so the lock isn't held during this call. The
        // state may have moved on since the first reading.
        const Json match = core.shared_match();
        panel_minimap_waves(record, *core.state.lock(), {match, game_id, now_ms});
    }
    return record;
}

}
