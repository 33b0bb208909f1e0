/*
 * Gathers what is known at a decision into one JSON frame and then marks the payload of that
 * decision with it. build_runtime_authority_summary has a helper shape each larger section from
 * the input and adds an id made of role and game second. attach_runtime_authority_frame writes
 * that id and some extracts into the status bubble and the coach note, and adds the whole frame to
 * the payload. The stamping helpers read the frame by the key names that the building side writes,
 * so the two have to change together.
 */
#include "services/evidence/runtime_authority.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/laning.hpp"

namespace tarnivel::evidence {

namespace {

constexpr std::string_view schema = "runtime_authority_frame_v1", authority_source = "tarnivel_desktop_runtime";

// The first that is an object, even an empty one
const Json& object_in(const Json& value, Keys keys) {
    // A value of another type under an earlier key doesn't end the search. The result refers into
    // value or to the shared null, so it can be used only while value lives.
    for (const std::string_view key : keys)
        if (const Json& found = value[key]; found.is_object()) return found;
    return RuntimeAuthorityInput::none;
}

// The first text decides, even a blank one.
std::string_view text_in(const Json& value, Keys keys) { return json_first_string(value, keys); }

// The evidence's own minimap_positions decides as soon as the key is there, even if it holds null.
// The nested records are asked only when it is missing.
const Json& positions_in(const Json& evidence) {
    if (const Json* own = evidence.find("minimap_positions")) return *own;
    for (const char* key : {"map_position_evidence", "mapPositionEvidence"})
        if (const Json* found = evidence[key].find("positions")) return *found;
    return RuntimeAuthorityInput::none;
}

struct PositionCounts {
    std::size_t total = 0, ally = 0, enemy = 0;
    // Can't fall below zero, as an entry has one team text and so counts for one side at most. Of
    // 10 icons with 5 ally and 3 enemy, 2 are unknown.
    std::size_t unknown() const { return total - ally - enemy; }
    Json json() const {
        return Json::object({{"total", total}, {"ally", ally}, {"enemy", enemy}, {"unknown", unknown()}});
    }
};
PositionCounts count_positions(const Json& positions) {
    // The team has to match exactly, so an entry without one, or with another spelling, ends up as
    // unknown.
    const auto of = [&](std::string_view team) {
        return static_cast<std::size_t>(std::ranges::count_if(
            positions.items(), [&](const Json& entry) { return entry["team"].as_text() == team; }));
    };
    return {positions.items().size(), of("ally"), of("enemy")};
}

// The time is rounded down, so the role "mid" at 754.9 gives runtime_authority:MID:754, and frames
// of one role within the same second share their id. NaN is caught first because std::max would
// pass it on; a time before zero becomes 0.
std::string frame_id(std::string_view role, double game_time) {
    const std::int64_t second = std::isnan(game_time) ? 0 : rounded_i64(std::floor(std::max(game_time, 0.0)));
    return fmt::format("runtime_authority:{}:{}", ascii_upper(trim(role)), second);
}

Json both_teams(const Json& context, const char* own, const char* enemy) {
    return Json::object({{"ally", context[own]}, {"enemy", context[enemy]}});
}

// What is missing, and whether that forbids to rest on the frame
Json diagnostics_of(const RuntimeAuthorityInput& input, const PositionCounts& counts) {
    // Each row holds a code, whether it applies and whether it blocks. Only an unknown role and a
    // map on which no icon has a known team can block: 6 icons without a team do, 6 with one ally
    // among them don't, and neither does a map without icons. The other gaps are just listed.
    const std::tuple<const char*, bool, bool> checks[] = {
        {"identity_role_unknown", trim(input.role).empty() || input.role == "UNKNOWN", true},
        {"camera_lane_unavailable", input.camera_lane.empty(), false},
        {"minimap_team_binding_missing", counts.total > 0 && counts.unknown() == counts.total, true},
        {"lane_pressure_unavailable", input.lane_pressure.is_null(), false},
        {"objective_state_unavailable", input.objectives.is_null(), false}};
    Json items = Json::array();
    bool blocks = false;
    for (const auto& [code, is_missing, is_blocking] : checks) {
        if (!is_missing) continue;
        items.push(code);
        blocks |= is_blocking;
    }
    Json diagnostics = Json::object({{"items", std::move(items)}});
    set_both(diagnostics, "hasBlockingIssue", "has_blocking_issue", blocks);
    return diagnostics;
}

Json identity_of(const RuntimeAuthorityInput& input) {
    const Json& context = input.client_context;
    Json identity = Json::object({{"role", input.role},
                                  {"lineup", both_teams(context, "myTeam", "enemyTeam")},
                                  {"assignments", both_teams(context, "myLaneAssignments", "enemyLaneAssignments")}});
    // A champion whose name isn't recognised keeps the spelling of the input instead of being
    // lost.
    set_both(identity, "activeChampionName", "active_champion_name",
             canonical_champion_key(input.champion).value_or(input.champion));
    set_both(identity, "activeTeam", "active_team", input.team);
    set_both(identity, "laneAuthority", "lane_authority", context["laneAuthority"]);
    set_both(identity, "matchContext", "match_context", context["matchContext"]);
    return identity;
}

// Source and lane are filled independently. With the default source and no lane, the section still
// names ostrel_camera_box, and the gap shows in currentLane and in the diagnostics.
Json camera_of(const RuntimeAuthorityInput& input) {
    const std::string_view source = trim(input.camera_source);
    Json camera = Json::object({{"source", source.empty() ? "camera_lane_unavailable" : source},
                                {"policy", Json::object({{"camera_lane_authority", "ostrel_camera_box"},
                                                         {"minion_count_fallback_allowed", false}})}});
    set_both(camera, "currentLane", "current_lane", input.camera_lane);
    return camera;
}

// The positions come from the same lookup that the counts were made with, so positionCounts
// describes the very list beside it. Changing the lookup in one place only would break that.
Json map_of(const RuntimeAuthorityInput& input, const PositionCounts& counts) {
    Json map = Json::object();
    set_both(map, "minimapPositions", "minimap_positions", positions_in(input.visual_evidence));
    set_both(map, "positionCounts", "position_counts", counts.json());
    set_both(map, "selfPosition", "self_position", object_in(input.jungle_evidence, {"selfPosition", "self_position"}));
    return map;
}

Json lanes_of(const RuntimeAuthorityInput& input) {
    // The lane pressure stands here under lanes and again under lanePressure with its second
    // spelling. The policy entries are constants that don't depend on the input.
    Json lanes = Json::object(
        {{"lanes", input.lane_pressure},
         {"policy", Json::object({{"lane_minion_counts_can_strengthen_only_when_camera_matches_target", true},
                                  {"lane_minion_counts_do_not_select_target_lane", true}})}});
    set_both(lanes, "lanePressure", "lane_pressure", input.lane_pressure);
    set_both(lanes, "visualModel", "visual_model", input.visual_model);
    return lanes;
}

Json jungle_of(const RuntimeAuthorityInput& input) {
    Json jungle = Json::object();
    set_both(jungle, "jungleRuntimeEvidence", "jungle_runtime_evidence", input.jungle_evidence);
    set_both(jungle, "enemyJungleTrackingState", "enemy_jungle_tracking_state", input.enemy_jungle_tracking);
    set_both(jungle, "jungleLiveState", "jungle_live_state", input.jungle_live_state);
    set_both(jungle, "jungleLiveVerdict", "jungle_live_verdict", input.jungle_live_verdict);
    set_both(jungle, "teamPowerContext", "team_power_context",
             object_in(input.team_power, {"teamPowerContext", "team_power_context"}));
    return jungle;
}

Json status_of(const Json& status) {
    // Only an object passes as the selected status. With anything else selected is null, while the
    // display mode and priority key are still read.
    const Json& bubble = first_present_key(status, {"statusBubble", "status_bubble"});
    Json selected = Json::object(
        {{"selected", bubble.is_object() ? bubble : Json()}, {"policy", "single_selected_status_for_live_minimal"}});
    set_both(selected, "displayMode", "display_mode", text_in(status, {"displayMode", "display_mode"}));
    set_both(selected, "priorityKey", "priority_key", text_in(status, {"priorityKey", "priority_key"}));
    return selected;
}

// In short, for a note
Json projection_of(const Json& frame, std::string_view id) {
    // Reads the finished frame, not the input, so it can be called only after the sections are in
    // place.
    return Json::object({{"schemaVersion", schema},
                         {"authorityFrameId", id},
                         {"gameTime", frame["game"]["gameTime"]},
                         {"role", frame["identity"]["role"]},
                         {"cameraLane", frame["camera"]["currentLane"]},
                         {"status", frame["status"]["selected"]},
                         {"jungleLiveVerdict", first_present_key(frame, {"jungleLiveVerdict", "jungle_live_verdict"})},
                         {"diagnostics", frame["diagnostics"]}});
}

// Each step may be the last one. The source is set in any case, the id and diagnostics only if
// evidence is an object or missing, and the verdict and trace only if the frame's verdict is an
// object.
void stamp_bubble(Json& bubble, const Json& frame, std::string_view id) {
    bubble.set("source", authority_source);
    // Evidence of another type, such as a text, stays as it is rather than being replaced by an
    // object.
    if (const Json* there = std::as_const(bubble).find("evidence"); there && !there->is_object()) return;
    if (!std::as_const(bubble).contains("evidence")) bubble.set("evidence", Json::object());
    Json& evidence = bubble.member("evidence");
    set_both(evidence, "authorityFrameId", "authority_frame_id", id);
    set_both(evidence, "runtimeAuthoritySchema", "runtime_authority_schema", schema);
    evidence.set("runtimeAuthorityDiagnostics", frame["diagnostics"]);
    const Json& verdict = first_present_key(frame, {"jungleLiveVerdict", "jungle_live_verdict"});
    if (!verdict.is_object()) return;
    set_both(evidence, "jungleLiveVerdict", "jungle_live_verdict", verdict);
    // A trace that is already there is kept, and only its presence is checked, not which verdict
    // it tells of.
    if (std::as_const(evidence).contains("decisionTrace")) return;
    Json trace = Json::object({{"source", "jungle_live_verdict_v1"}});
    set_both(trace, "schemaVersion", "schema_version", "jungle_decision_trace_v1");
    set_both(trace, "selectedVerdict", "selected_verdict", verdict);
    evidence.set("decisionTrace", std::move(trace));
}

void stamp_note(Json& note, const Json& frame, std::string_view id) {
    // Stamping an empty note would make it look filled, so it stays empty.
    if (std::as_const(note).empty()) return;
    Json summary = projection_of(frame, id);
    set_both(note, "authorityFrameId", "authority_frame_id", id);
    if (std::as_const(note)["jungle_decision_event_log"].is_object()) {
        Json& log = note.member("jungle_decision_event_log");
        set_both(log, "authorityFrameId", "authority_frame_id", id);
        // Copied here and moved only at the end, since the note needs the same summary after the
        // log.
        log.set("runtime_authority_summary", summary);
    }
    note.set("runtimeAuthoritySummary", std::move(summary));
}

}

Json build_runtime_authority_summary(const RuntimeAuthorityInput& input) {
    // Counted once and handed to both the map section and the diagnostics, so that the two can't
    // disagree.
    const PositionCounts counts = count_positions(positions_in(input.visual_evidence));
    const double time = input.game_time;
    Json game = Json::object({{"phase", match_stage_at(time)}});
    // Keeps the fraction that the frame id drops: at 754.9 the id ends in 754, but this stays
    // 754.9.
    set_both(game, "gameTime", "game_time", time);
    Json frame = Json::object({{"source", authority_source},
                               {"game", std::move(game)},
                               {"identity", identity_of(input)},
                               {"camera", camera_of(input)},
                               {"map", map_of(input, counts)},
                               {"laneState", lanes_of(input)},
                               {"jungleState", jungle_of(input)},
                               {"status", status_of(input.status)},
                               {"diagnostics", diagnostics_of(input, counts)},
                               {"policy", Json::object({{"summoners_rift_live_minimal_only", true},
                                                        {"mayhem_unchanged", true},
                                                        {"no_ai_fallback", true},
                                                        {"compat_mirrors_are_derived_from_authority", true}})}});
    set_both(frame, "schemaVersion", "schema_version", schema);
    set_both(frame, "authorityFrameId", "authority_frame_id", frame_id(input.role, time));
    set_both(frame, "objectiveState", "objective_state", input.objectives);
    set_both(frame, "jungleLiveState", "jungle_live_state", input.jungle_live_state);
    // The verdict stands in jungleState as well, but projection_of and stamp_bubble look for it
    // here at the top.
    set_both(frame, "jungleLiveVerdict", "jungle_live_verdict", input.jungle_live_verdict);
    set_both(frame, "championState", "champion_state", input.champions);
    set_both(frame, "runeContext", "rune_context", input.runes);
    return frame;
}

// If the payload has a bubble or note under both spellings, each is stamped, and whatever isn't an
// object there is passed over. The id is a view into frame, which must not change meanwhile.
void attach_runtime_authority_frame(Json& payload, const Json& frame) {
    if (!payload.is_object()) return;
    const std::string_view id = text_in(frame, {"authorityFrameId", "authority_frame_id"});
    for (const char* key : {"statusBubble", "status_bubble"})
        if (std::as_const(payload)[key].is_object()) stamp_bubble(payload.member(key), frame, id);
    for (const char* key : {"coachNote", "coach_note"})
        if (std::as_const(payload)[key].is_object()) stamp_note(payload.member(key), frame, id);
    // The frame is attached even when there was neither a bubble nor a note to stamp.
    set_both(payload, "runtimeAuthority", "runtime_authority", frame);
}

}
