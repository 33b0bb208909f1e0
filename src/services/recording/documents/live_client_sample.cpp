/*
 * Builds the line that a recording keeps of one moment of the game, then appends it to the file of
 * samples. build_live_client_sample puts the snapshot, the evidence and the state of the session
 * together, with a helper for each larger part, and changes nothing in the session.
 * append_live_client_sample takes the finished sample, dedupes its replay context against the
 * session's replay_anchors, encodes it and writes it. The anchors are the state that ties one line
 * to the next: they are updated only after the write succeeded, so later lines don't refer to
 * something that never reached the file.
 */
#include "services/recording/documents/live_client_sample.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/documents/json_documents.hpp"

namespace tarnivel::recording {

namespace {

// Whole milliseconds, rounded: 12.3456 s gives 12346. No time stays no time, while a negative one
// becomes 0.
std::optional<std::uint64_t> in_ms(std::optional<double> seconds) {
    if (!seconds) return {};
    const double ms = std::round(std::max(*seconds, 0.0) * 1000);
    // This is 2^64 - 2048. The next larger double is 2^64 itself, which no longer fits.
    constexpr double most = 18'446'744'073'709'549'568.0;  // the largest that fits
    // NaN and too large values have to be sorted out before the conversion, because converting
    // them to an integer is undefined. NaN passes through std::max above, as it compares false
    // with everything.
    return std::isnan(ms) ? 0 : ms > most ? std::numeric_limits<std::uint64_t>::max() : std::uint64_t(ms);
}

// Unsigned subtraction would wrap round to a huge number if `then` were the later one, so that
// case gives 0.
std::uint64_t after(std::uint64_t now, std::uint64_t then) { return now > then ? now - then : 0; }

// The uncertainty is how long the request took, plus the join skew where there is no video. With a
// request of 40 ms and a skew of 15 ms, a telemetry recording says 55; one with a video says 40
// and leaves joinSkewMs null. The raw value stays in seconds beside the rounded gameTimeMs, so
// nothing is lost by rounding.
Json time_record(const RecordingSession& session, const SampleMoment& moment, const std::string& bundle) {
    const auto& snapshot = moment.snapshot;
    const auto game_time = recording_snapshot_game_time(snapshot.document);
    // Taken from the monotonic times, not the Unix ones, since the system's clock may be set while
    // a request runs.
    const std::uint64_t duration = after(snapshot.request_finished_monotonic_ms, snapshot.request_started_monotonic_ms);
    const bool telemetry = session.telemetry_only();
    return Json::object({{"schemaVersion", "recording_sample_time_v2"},
                         {"sampleBundleId", bundle},
                         {"segmentId", segment_id(session.id, session.segment)},
                         {"segmentReason", moment.segment_reason},
                         {"gameTimeMs", in_ms(game_time)},
                         {"captureRequestDurationMs", duration},
                         {"captureRequestStartedMonotonicMs", snapshot.request_started_monotonic_ms},
                         {"captureRequestFinishedMonotonicMs", snapshot.request_finished_monotonic_ms},
                         {"captureRequestStartedAtUnixMs", snapshot.request_started_at_ms},
                         {"captureRequestFinishedAtUnixMs", snapshot.request_finished_at_ms},
                         {"joinSkewMs", telemetry ? Json(moment.join_skew_ms) : Json()},
                         {"uncertaintyMs", duration + (telemetry ? moment.join_skew_ms : 0)},
                         {"sourceTime", Json::object({{"rawUnit", "seconds"},
                                                      {"rawValue", game_time ? Json(*game_time) : Json()},
                                                      {"sourceField", "gameData.gameTime"}})}});
}

// Tells three cases apart: the supported map, another map whose id is known, and no id at all.
// Only the first gets names for its coordinate system, profile and semantic map; in the other two
// they are null, so that nobody reads positions in a system that doesn't apply. The transform is
// marked as unavailable in each case.
Json map_record(const Json& snapshot) {
    const auto map = snapshot_map_id(snapshot);
    const bool is_known = map == summoners_rift;
    const auto of_map = [&](const char* name) { return is_known ? Json(name) : Json(); };
    return Json::object({{"schemaVersion", "recording_map_context_v1"},
                         {"mapId", map},
                         {"coordinateSemanticsStatus", is_known ? "supported"
                                                       : map    ? "unsupported_map"
                                                                : "unknown_map"},
                         {"coordinateSystemId", of_map("riot_world_0_14820_bottom_left")},
                         {"mapProfileId", of_map("summoners_rift_11_v1")},
                         {"semanticMapVersion", of_map("semantic_map_v1")},
                         {"transform", Json::object({{"available", false},
                                                     {"matrix", nullptr},
                                                     {"reason", "sidecar_transform_not_emitted"},
                                                     {"transformId", nullptr}})}});
}

// A missing member counts as false, and so does one that as_bool can't read as true.
bool is_true(const Json& record, Keys keys) {
    const Json* value = first_member(record, keys);
    return value && value->as_bool() == true;
}

// Says what a reader may expect of this sample. Some flags are fixed, the ones for video, frames
// and scenes follow the kind of recording, and the rest come from this moment's evidence. "ostrel"
// is true even when the sidecar isn't ready; the two readiness flags tell that.
Json capabilities(const RecordingSession& session, const SampleMoment& moment, const SampleEvidence& evidence) {
    const bool video = !session.telemetry_only();
    // Needs both the supported map and at least one entry marked as valid. An empty list gives
    // false, and so do valid entries on another map.
    const bool positions =
        snapshot_map_id(moment.snapshot.document) == summoners_rift &&
        std::ranges::any_of(evidence.map_evidence["minimap_positions"].items(), [](const Json& entry) {
            return is_true(entry, {"xy_valid", "xyValid"});
        });
    return Json::object(
        {{"activePlayerAbilities", moment.snapshot.active_player_abilities_merged},
         {"lanePressure", !evidence.lane_pressure.is_null()},
         {"liveClientTelemetry", true},
         {"minimapCoordinates", positions},
         {"ostrel", true},
         {"ostrelCaptureTargetReady", is_true(evidence.sidecar, {"captureTargetReady", "capture_target_ready"})},
         {"ostrelReady", is_true(evidence.sidecar, {"visualReady", "visual_ready"})},
         {"representativeFrames", video},
         {"sceneIndex", video},
         {"video", video},
         {"videoForAi", false},
         {"visualEvidence", is_true(evidence.map_evidence["availability"], {"usable"})}});
}

// The top-level member wins as soon as it is there, whatever it holds; the nested one is read only
// when it is absent.
Json authority_of(const Json& runtime) {
    const Json* own = runtime.find("runtimeAuthority");
    return own ? *own : runtime["runtimeEvidence"]["runtimeAuthority"];
}

std::string champion_of_player(const Json& snapshot) {
    const Json& player = active_player_json(snapshot);
    // The names that the player's record gives directly come first. Only if both are empty is the
    // name worked out by champion_name_of_player.
    const std::string_view named = first_nonempty_text(player, {"championName", "championKey"});
    return std::string(named.empty() ? champion_name_of_player(player) : named);
}

Json runtime_record(const SampleMoment& moment, const SampleEvidence& evidence) {
    const Json authority = authority_of(evidence.runtime);
    Json record = Json::object({{"activeChampionName", champion_of_player(moment.snapshot.document)},
                                {"lanePressure", evidence.lane_pressure},
                                {"minimapChampions", evidence.map_evidence["minimap_champions"]},
                                {"minimapPositions", evidence.map_evidence["minimap_positions"]},
                                {"ostrel", evidence.sidecar},
                                {"policy", Json::object({{"hp_visual_evidence", "soft_signal_only"},
                                                         {"lane_pressure", "minion_count_delta_with_lane_semantics"},
                                                         {"minimap_coordinates", "sidecar_yolo_projection"}})},
                                {"source", "tarnivel_app_recording"}});
    // The same value goes in under each spelling, so that readers of either find it. Whoever
    // changes one of them must change its twins as well.
    for (const char* key : {"questRuntimeState", "quest_runtime_state"}) record.set(key, evidence.quests);
    for (const char* key : {"runtimeAuthority", "runtime_authority"}) record.set(key, authority);
    for (const char* key : {"visualEvidence", "visualModel", "visual_model"}) record.set(key, evidence.map_evidence);
    return record;
}

// The counts and states are those of the session when the sample is built, so they can differ from
// line to line.
Json recording_record(const RecordingSession& session, const SampleMoment& moment) {
    return Json::object({{"frameRingCount", session.scenes.ring.size()},
                         {"playbackVideoReason", session.video.reason},
                         {"playbackVideoStatus", session.video.status},
                         {"sceneCaptureReason", session.scenes.reason},
                         {"sceneCaptureStatus", session.scenes.status},
                         {"sceneCount", session.scenes.scenes.size()},
                         {"sceneEventsCreated", moment.scene_events_created}});
}

}

Json build_live_client_sample(const RecordingSession& session, const SampleMoment& moment,
                              const SampleEvidence& evidence) {
    const Json& snapshot = moment.snapshot.document;
    // Session "s1" and index 3 give "s1:sample:3". The same text goes into timeV2, which ties the
    // time record to its sample.
    const std::string bundle = fmt::format("{}:sample:{}", session.id, moment.index);
    // Several values stand here twice on purpose of lookup: lane pressure, minimap data, quests
    // and authority are at the top level and again in runtimeEvidence. Both come from the same
    // evidence, so they agree. gameTime is the game's value as it came, gameTimeMs the converted
    // one.
    Json sample = Json::object({{"schemaVersion", "tarnivel_live_client_sample_v1"},
                                {"source", "live_client_api"},
                                {"accountKey", session.identity.account},
                                {"gameId", session.identity.game_id},
                                {"sessionId", session.id},
                                {"sampleBundleId", bundle},
                                {"sampleIndex", moment.index},
                                {"sequenceNo", moment.index},
                                {"capturedAtUnixMs", moment.captured_at_ms},
                                {"gameTime", snapshot["gameData"]["gameTime"]},
                                {"gameTimeMs", in_ms(recording_snapshot_game_time(snapshot))},
                                {"allGameData", snapshot},
                                {"capabilities", capabilities(session, moment, evidence)},
                                {"lanePressure", evidence.lane_pressure},
                                {"mapContextV1", map_record(snapshot)},
                                {"matchStateValue", evidence.match_state_value},
                                {"minimapChampions", evidence.map_evidence["minimap_champions"]},
                                {"minimapPositions", evidence.map_evidence["minimap_positions"]},
                                {"ostrel", evidence.sidecar},
                                {"questRuntimeState", evidence.quests},
                                {"recording", recording_record(session, moment)},
                                {"replayContext", evidence.replay_context},
                                {"runtimeAuthority", authority_of(evidence.runtime)},
                                {"runtimeEvidence", runtime_record(moment, evidence)},
                                {"timeV2", time_record(session, moment, bundle)},
                                {"visualEvidence", evidence.map_evidence}});
    return sample;
}

Result<> append_live_client_sample(RecordingSession& session, Json sample) {
    // Has to come before the encoding, so that the line is made from the deduped sample. The
    // changes to the anchors are only returned here, not yet applied.
    auto changes = TRY(dedupe_replay_context(session.replay_anchors, sample));
    const std::string line = TRY(store_recording_sample(sample, session.telemetry_only()))
    .to_text();
    LineFile file = TRY(in("write recording sample", LineFile::open(session.file(session_files::samples))));
    // Read before the append, because the old size is where the new line begins: in a file of 1000
    // bytes it starts at offset 1000.
    const std::uint64_t offset = file.size();
    TRY(in("write recording sample", file.append(line)));
    // Reached only if everything before it succeeded; any earlier failure returns and leaves the
    // anchors as they were. The line is passed with its line break.
    commit_replay_context_dedup(session.replay_anchors, std::move(changes), offset, line + "\n");
    return {};
}

}
