/*
 * Decides whether the last accepted frame, though degraded, may still give champion positions from
 * the map on a central panel. validated_panel_positions first checks the frame as a whole: its
 * source, its age, its one warning, the receipt for its map and the match it belongs to. Then
 * panel_champion_positions checks the portraits one by one and turns those that pass into minimap
 * entries. The order of the checks counts, since later ones read values that earlier ones have
 * proved present. A failed frame gives null, while a good map without a usable portrait gives an
 * empty list.
 */
#include "services/sidecar/panel_positions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/sidecar/minimap_box.hpp"
#include "services/sidecar/minimap_champions.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

// Functions here that return a reference give this one for "nothing", so it has to outlive their
// calls.
const Json none;

// A flag that is missing is neither true nor false, so is_false isn't the opposite of is_true: it
// asks for a false that was really written.
bool is_true(const Json& value) { return value.as_bool() == true; }
bool is_false(const Json& value) { return value.as_bool() == false; }

bool all_true(const Json& record, Keys flags) {
    return std::ranges::all_of(flags, [&](std::string_view flag) { return is_true(record[flag]); });
}

// The only record of the list with this text; null when there is none, or several.
const Json& only_one(const Json& list, std::string_view key, std::string_view text) {
    const Json* found = &none;
    for (const Json& record : list.items()) {
        if (record[key].as_text() != text) continue;
        // A second match ends the search with null, since nothing tells which of the two is right.
        if (!found->is_null()) return none;
        found = &record;
    }
    return *found;
}

ChampionTeams teams_of(const Json& champions) {
    ChampionTeams teams;
    for (const Json& champion : champions.items()) {
        const auto key = champion["championKey"].as_text(), team = champion["team"].as_text();
        if (key && team) teams.insert_or_assign(std::string(*key), std::string(*team));
    }
    return teams;
}

// Asked of enemies alone. `transformContextPresent` may be missing, but `clearPortrait` must be
// there and true.
bool is_clear_portrait(const Json& portrait) {
    return is_true(portrait["clearPortrait"]) && lies_between(portrait["confidence"], 0.4, 1) &&
           lies_between(portrait["detectionConfidence"], 0.35, 1) && portrait["positionRecovery"].is_null() &&
           !is_true(portrait["transformContextPresent"]);
}

// Whose it is was decided among the match's players, and not by the looks alone.
bool is_bound_to_match(const Json& portrait, const Json& context_id) {
    return portrait["matchContextId"] == context_id && portrait["classificationScope"].as_text() == "match_roster" &&
           is_false(portrait["appearanceOnly"]) && is_false(portrait["identityAmbiguous"]);
}

bool has_place(const Json& portrait, std::uint64_t map_size) {
    constexpr double last_unit = 14'820;
    const Json &point = portrait["minimap_point"], &at = portrait["game_coord"];
    const auto on_map = [&](const Json& pixel) {
        const auto value = pixel.as_f64();
        // The upper edge is outside: on a map of size 300 a pixel at 299.5 counts and one at 300
        // doesn't.
        return value && *value >= 0 && *value < static_cast<double>(map_size);
    };
    // The place is written in the portrait and again in its `game_coord`; both must agree, or it
    // isn't known which one holds.
    return point.size() == 2 && on_map(point[0]) && on_map(point[1]) && is_true(portrait["xy_valid"]) &&
           is_true(at["xy_valid"]) && lies_between(at["x"], 0, last_unit) && lies_between(at["y"], 0, last_unit) &&
           portrait["x"] == at["x"] && portrait["y"] == at["y"];
}

// Who is known to be dead isn't where his portrait still shows him.
bool is_dead(const Json& match_context, std::string_view champion, std::uint64_t captured_at_ms) {
    constexpr std::uint64_t known_for_ms = 1500;
    const auto dead = match_context["deadAllyChampionKeys"].items();
    // Age is measured back from the capture and not from now. For a frame captured at 10'000, a
    // list observed at 8'500 still counts, while one from 8'400 is too old and one from 10'001 is
    // too late; in both of those cases nobody is taken for dead.
    return is_recent(match_context["observedAtMs"], captured_at_ms, known_for_ms) &&
           std::ranges::any_of(dead, [&](const Json& key) { return key.as_text() == champion; });
}

// What must hold of the last frame before its panel's map counts

bool is_meant(const Json& identity, const Json& frame, const SidecarRuntimeState& state) {
    // Needs a cursor, which it reads without a test: last_accepted_frame must have returned a
    // frame before this is called. The fields are those that degraded_frame_identity sets, so an
    // identity made for an earlier frame fails here.
    return identity["availability"]["status"].as_text() == "degraded" &&
           identity["sourceFrameId"].as_text() == state.freshness.last_cursor()->frame_id &&
           identity["observedAtMs"].as_u64() == state.raw_frame_at_ms &&
           std::ranges::all_of(Keys{"sourceInstanceId", "sourceGeneration", "observationSeq"},
                               [&](std::string_view key) { return identity[key] == frame[key]; });
}

// The panel's warning must be the only one. With a second warning the frame is degraded for
// another reason too, and the receipt says nothing about that.
bool only_a_panel_covers(const Json& frame) {
    const Json& warnings = frame["warnings"];
    return is_true(frame["degraded"]) && frame["sourceMode"].as_text() != "replay" &&
           !is_true(frame["captureIsReplay"]) && all_true(frame["debug"]["ui_panel"], {"checked", "blocked"}) &&
           warnings.size() == 1 && warnings[0].as_text() == "main_view_blocked_by_ui_panel";
}

// The frame's id must be a number, because two missing ids would also be equal.
bool vouches_for(const Json& receipt, const Json& frame) {
    return receipt["schemaVersion"].as_text() == "minimap_position_receipt_v1" &&
           receipt["reason"].as_text() == "central_panel_map_visible" &&
           all_true(receipt, {"verified", "verifiedForeground", "geometryVerified"}) && frame["frame_id"].as_u64() &&
           receipt["sourceFrameId"] == frame["frame_id"] && receipt["capturedAtMs"] == frame["capturedAtMs"];
}

bool is_timely(const Json& frame, const SidecarRuntimeState& state, std::uint64_t now_ms) {
    const auto captured = frame["capturedAtMs"].as_u64(), published = frame["sourcePublishedAtMs"].as_u64();
    // Times must run in order: captured, published, received. If no time of receipt is known, the
    // comparison with the empty optional fails. With a limit of 1500, a frame captured at 1'000
    // counts up to 2'500.
    return captured && published && *captured <= *published && published <= state.raw_frame_at_ms &&
           observation_time_is_fresh(frame, now_ms) &&
           is_recent(frame["capturedAtMs"], now_ms, map_fresh_for_ms(state));
}

bool is_of_match(const Json& frame, const Json& receipt, const Json& match_context) {
    const Json &told = match_of_frame(frame), &game_id = match_context["gameId"], &id = match_context["contextId"];
    return told["gameId"] == game_id && receipt["gameId"] == game_id && told["contextId"] == id &&
           receipt["matchContextId"] == id;
}

}

std::string_view sightings_context_id(const SidecarRuntimeState& state, const WatchedMatch& match) {
    // `resumed_at_ms` is set when a pause ends, so nothing seen is used until that mark has been
    // cleared again.
    const bool sees = state.wanted && state.status == "running" && !state.visual_source_unavailable &&
                      state.last_error.empty() && !state.resumed_at_ms && capture_target_readiness(state).ready &&
                      is_recent(state.raw_frame_at_ms, match.now_ms, state.fresh_for_ms);
    const bool is_played = is_true(match.context["active"]) && match.game_id > 0 &&
                           match.context["gameId"].as_text() == std::to_string(match.game_id);
    // The view points into the caller's context and mustn't outlive it.
    return sees && is_played ? text_of(match.context["contextId"]) : std::string_view();
}

const Json& last_accepted_frame(const SidecarRuntimeState& state) {
    const auto& cursor = state.freshness.last_cursor();
    // `raw_frame` can be used just when it is the accepted one. Equal times alone don't prove
    // that, so its cursor is parsed anew and compared with the one that was kept.
    const bool is_last = cursor && cursor->source && state.raw_frame_at_ms &&
                         state.raw_frame_at_ms == state.freshness.last_accepted_ms() &&
                         parse_observation_cursor(state.raw_frame) == cursor;
    return is_last ? state.raw_frame : none;
}

const Json& match_of_frame(const Json& frame) {
    const Json& match = frame["matchContext"];
    // The id stands in the frame and in its match; an empty id or two different ones leave the
    // frame unbound.
    const bool is_bound = match["status"].as_text() == "active" &&
                          match["schemaVersion"].as_text() == "hp_match_context_v1" &&
                          !text_of(match["contextId"]).empty() && match["contextId"] == frame["matchContextId"];
    return is_bound ? match : none;
}

bool shows_map_in(const Json& frame, const Json& box) {
    const Json& minimap = frame["minimap"];
    return is_true(minimap["enabled"]) && minimap["error"].is_null() && minimap["box"] == box;
}

std::uint64_t map_fresh_for_ms(const SidecarRuntimeState& state) {
    // The limit can be tightened by the setting but not widened: 800 stays 800, and 5000 becomes
    // 1500.
    return std::min<std::uint64_t>(state.fresh_for_ms, 1500);
}

Json panel_champion_positions(const Json& match_context, const PanelMap& map, Placed placed) {
    const Json& champions = match_context["champions"];
    if (!champions.is_array() || !map.portraits.is_array()) return {};
    const ChampionTeams teams = teams_of(champions);
    Json positions = Json::array();
    for (const Json& portrait : map.portraits.items()) {
        const auto champion = portrait["champion"].as_text();
        // Two portraits of one champion are both dropped, as he can't be in two places.
        if (!champion || only_one(map.portraits, "champion", *champion).is_null()) continue;
        const std::string_view team = text_of(only_one(champions, "championKey", *champion)["team"]);
        // A champion who is missing from the match, or listed twice, has an empty team here and so
        // isn't placed.
        const bool may_be_placed = team == "ally" || (team == "enemy" && placed == Placed::allies_and_clear_enemies &&
                                                      is_clear_portrait(portrait));
        if (!may_be_placed || !is_bound_to_match(portrait, match_context["contextId"]) ||
            !has_place(portrait, map.size) || !evidence::minimap_entry_confident(portrait) ||
            is_dead(match_context, *champion, map.captured_at_ms))
            continue;
        Json entry = minimap_champion_entry(portrait, teams);
        // The entry is a new record made from the portrait, so its confidence is tested again
        // before it is passed on.
        if (evidence::minimap_entry_confident(entry)) positions.push(std::move(entry));
    }
    return positions;
}

Json degraded_frame_identity(const SidecarRuntimeState& state) {
    const auto& cursor = state.freshness.last_cursor();
    if (!cursor) return {};
    Json identity = state.freshness.source_freshness(state.fresh_for_ms);
    identity.set("availability", Json::object({{"status", "degraded"}}));
    identity.set("sourceFrameId", cursor->frame_id);
    identity.set("observedAtMs", state.raw_frame_at_ms);
    return identity;
}

Json validated_panel_positions(const Json& frame_identity, const SidecarRuntimeState& state, const WatchedMatch& match,
                               Placed placed) {
    const Json &frame = last_accepted_frame(state), &receipt = frame["minimapPositionReceipt"];
    const auto size = panel_box_size(receipt["box"]);
    // The null test comes first because is_meant reads the cursor, and the size is tested before
    // it is used below.
    if (frame.is_null() || !size || !state.visual_quality_degraded || sightings_context_id(state, match).empty() ||
        !is_meant(frame_identity, frame, state) || !only_a_panel_covers(frame) || !vouches_for(receipt, frame) ||
        !is_timely(frame, state, match.now_ms) || !shows_map_in(frame, receipt["box"]) ||
        !is_of_match(frame, receipt, match.context))
        return {};
    // is_timely has shown that the capture time is a number, so it can be read without a test.
    return panel_champion_positions(match.context, {frame["minimap_champions"], *size, *frame["capturedAtMs"].as_u64()},
                                    placed);
}

}
