/*
 * Decides which looks at the minimap are kept and makes a record of who is seen on the map. A look
 * is checked against the last accepted frame when it arrives and again when it is read, since both
 * the clock and the frame have moved on by then. The record comes from the kept look, or from the
 * panel while the visual quality is degraded, and carries the identity that sightings_still_hold
 * later compares. Nothing here takes a lock: the caller must hold the state during the call.
 */
#include "services/sidecar/sightings.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/sidecar/minimap_box.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

bool sighting_keys_equal(const Json& frame, const Json& other, Keys keys) {
    return std::ranges::all_of(keys, [&](std::string_view key) { return frame[key] == other[key]; });
}

// The frame must have all four fields, since two missing ones would otherwise count as equal. The
// game is compared through the match told in the frame.
bool is_of_frame(const Json& sighting, const Json& frame) {
    const Keys keys = {"sourceInstanceId", "sourceGeneration", "observationSeq", "matchContextId"};
    return std::ranges::none_of(keys, [&](std::string_view key) { return frame[key].is_null(); }) &&
           sighting_keys_equal(frame, sighting, keys) && !match_of_frame(frame).is_null() &&
           match_of_frame(frame)["gameId"] == sighting["gameId"];
}

// The frame was there first, and then the look was taken, ended and told.
bool is_in_order(const Json& sighting, const Json& frame, std::uint64_t now_ms) {
    // A frame published at 1000, with a look begun at 1010, captured at 1030 and published at
    // 1040, is in order at 1050. Equal neighbours pass too.
    const std::optional<std::uint64_t> times[] = {
        frame["sourcePublishedAtMs"].as_u64(), sighting["captureStartedAtMs"].as_u64(),
        sighting["capturedAtMs"].as_u64(), sighting["sourcePublishedAtMs"].as_u64(), now_ms};
    const auto frame_captured = frame["capturedAtMs"].as_u64();
    // Presence is tested first because an empty optional sorts below every number, so a missing
    // first time would look well ordered. The frame's own capture must be strictly earlier than
    // that of the look.
    return std::ranges::all_of(times, [](const auto& time) { return time.has_value(); }) &&
           std::ranges::is_sorted(times) && frame_captured && frame_captured < times[2];
}

bool minimap_sighting_fresh(const SidecarRuntimeState& state, const Json& sighting, std::uint64_t now_ms) {
    const Json& frame = last_accepted_frame(state);
    // The frame has to say outright that it is not degraded: a missing field fails. A missing
    // replay flag, however, passes. The look's three flags below must each be true.
    return observation_time_is_fresh(frame, now_ms) && frame["degraded"].as_bool() == false &&
           frame["captureIsReplay"].as_bool() != true && frame["sourceMode"].as_text() != "replay" &&
           sighting["schemaVersion"].as_text() == "minimap_sighting_v1" && is_of_frame(sighting, frame) &&
           std::ranges::all_of(Keys{"verifiedForeground", "geometryVerified", "mapVisible"},
                               [&](std::string_view flag) { return sighting[flag].as_bool() == true; }) &&
           shows_map_in(frame, sighting["box"]) && panel_box_size(sighting["box"]) &&
           is_in_order(sighting, frame, now_ms) && is_recent(sighting["capturedAtMs"], now_ms, map_fresh_for_ms(state));
}

// As the look at the minimap shows them
Json sighted_positions(const SidecarRuntimeState& state, const WatchedMatch& match) {
    const Json& sighting = state.minimap_sighting;
    // Tested anew although it was fresh when kept: it ages, and a newer frame may belong to
    // another run or match.
    if (!minimap_sighting_fresh(state, sighting, match.now_ms) || sighting["gameId"] != match.context["gameId"] ||
        sighting["matchContextId"] != match.context["contextId"])
        return {};
    // The box size and the capture time can be dereferenced here because minimap_sighting_fresh
    // has required both.
    return panel_champion_positions(
        match.context, {sighting["rows"], *panel_box_size(sighting["box"]), *sighting["capturedAtMs"].as_u64()},
        Placed::allies_and_clear_enemies);
}

}

bool accept_minimap_sighting(SidecarRuntimeState& state, Json sighting, std::uint64_t now_ms) {
    if (sighting.is_null() || !minimap_sighting_fresh(state, sighting, now_ms)) return false;
    // Only a strictly later capture replaces the kept one. With 5000 kept, another 5000 is refused
    // and 5001 is taken. With nothing kept, the first fresh look is taken.
    const auto kept = state.minimap_sighting["capturedAtMs"].as_u64();
    if (kept && kept >= sighting["capturedAtMs"].as_u64()) return false;
    state.minimap_sighting = std::move(sighting);
    return true;
}

Json panel_sightings_from_observation(const SidecarRuntimeState& state, const WatchedMatch& match) {
    if (sightings_context_id(state, match).empty() || state.raw_frame.is_null()) return {};
    const bool by_panel = state.visual_quality_degraded;
    Json positions = by_panel ? validated_panel_positions(degraded_frame_identity(state), state, match,
                                                          Placed::allies_and_clear_enemies)
                              : sighted_positions(state, match);
    const bool shows_enemy = std::ranges::any_of(std::as_const(positions).items(),
                                                 [](const Json& entry) { return entry["team"].as_text() == "enemy"; });
    // Allies alone give null, and so do empty positions.
    if (!shows_enemy) return {};
    // The time comes from the picture that the positions were read from: the frame for the panel,
    // the look otherwise. A capture at 5000 gets the id "map-5000".
    const std::uint64_t captured = *(by_panel ? state.raw_frame : state.minimap_sighting)["capturedAtMs"].as_u64();
    return Json::object({{"availability", Json::object({{"usable", true}})},
                         {"sourceFrameId", fmt::format("map-{}", captured)},
                         {"observedAtMs", captured},
                         {"freshForMs", map_fresh_for_ms(state)},
                         {"gameId", match.context["gameId"]},
                         {"matchContextId", match.context["contextId"]},
                         {"sourceInstanceId", state.raw_frame["sourceInstanceId"]},
                         {"sourceGeneration", state.raw_frame["sourceGeneration"]},
                         {"minimap_positions", std::move(positions)}});
}

bool sightings_still_hold(const Json& sightings, const SidecarRuntimeState& state, const WatchedMatch& match) {
    const auto fresh_for = sightings["freshForMs"].as_u64();
    // Positions are not compared, only age and identity. The record's own limit holds up to 1500
    // ms: 800 stays 800, 4000 becomes 1500. Without a limit the record does not hold.
    return !state.raw_frame.is_null() && !sightings_context_id(state, match).empty() && fresh_for &&
           is_recent(sightings["observedAtMs"], match.now_ms, std::min<std::uint64_t>(*fresh_for, 1500)) &&
           sightings["gameId"] == match.context["gameId"] &&
           sightings["matchContextId"] == match.context["contextId"] &&
           sighting_keys_equal(state.raw_frame, sightings, {"sourceGeneration", "sourceInstanceId", "matchContextId"});
}

}
