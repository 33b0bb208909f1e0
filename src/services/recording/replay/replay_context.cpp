/*
 * Assembles the record of what the coach had at one moment, so that its rules can run again later
 * over the same inputs. build_replay_context_record builds the client payload once and hands it to
 * both the client part and the identity part, so the two describe the same snapshot. Documents
 * copied in from settings, client, plan and evidence go through sanitize_archive_value or
 * reduce_cached_runtime, while the identity is put together from a few named fields. The helpers
 * change nothing in their arguments: each builds a new value.
 */
#include "services/recording/replay/replay_context.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::recording {

namespace {

// Matches any part of the key and ignores case, so "accessToken" and "chatLog" are both caught. It
// also drops harmless keys such as "tokenCount": losing a field is preferred to archiving a
// secret.
bool may_be_secret(std::string_view key) {
    constexpr std::string_view words[] = {"token",         "password", "secret",  "credential",
                                          "authorization", "apikey",   "api_key", "chat"};
    // The list is in lower case, so a word added to it must be too, or it never matches.
    const std::string name = ascii_lower(key);
    return std::ranges::any_of(words, [&](std::string_view word) { return name.contains(word); });
}

// Names the fields that reduce_cached_runtime copies with all they hold. Each stands here in both
// spellings, camel case and snake case. A new field needs both, or evidence written in the other
// spelling loses it in the archive.
bool tells_of_enemy_jungler(std::string_view key) {
    return one_of(key, {"selfPosition",
                        "self_position",
                        "enemyJunglerLastSeen",
                        "enemy_jungler_last_seen",
                        "enemyJunglerSide",
                        "enemy_jungler_side",
                        "knownEnemyJunglePosition",
                        "known_enemy_jungle_position",
                        "enemyJungleOpeningSide",
                        "enemy_jungle_opening_side",
                        "enemyJunglerOpeningSide",
                        "enemy_jungler_opening_side",
                        "openingSide",
                        "opening_side",
                        "startSide",
                        "start_side",
                        "enemyJungleTrackingPlan",
                        "enemy_jungle_tracking_plan",
                        "campRespawnState",
                        "camp_respawn_state",
                        "campTimerState",
                        "camp_timer_state",
                        "routeRecalibration",
                        "route_recalibration",
                        "cameraLaneInspection",
                        "camera_lane_inspection"});
}

// Names the containers that reduce_cached_runtime looks into instead of copying. Their other
// content is dropped, so a field nested under a container that isn't listed here doesn't reach the
// archive.
bool holds_runtime(std::string_view key) {
    return one_of(key, {"runtimeEvidence", "runtime_evidence", "jungleRuntimeEvidence", "jungle_runtime_evidence",
                        "mapSignal", "map_signal", "coachPlan", "coach_plan"});
}

// Only the settings listed here are archived, so a new setting that shapes the coach must be added
// by hand. One without a value gets no key at all, which a reader has to tell from a stored null.
Json chosen_settings(const settings::Settings& settings) {
    Json chosen = Json::object();
    for (const char* key : {"recordingPreferences", "autoTriggerConfig", "activeVisualConfig", "activeShortcuts",
                            "overlayToggles", "betaCoachFeatures", "coachMode", "userRole", "coachVoiceSettings"})
        if (const auto value = settings.read_setting_value(key)) chosen.set(key, sanitize_archive_value(*value));
    return chosen;
}

// Copies only the listed fields, and leaves out those that the payload lacks. The lane corrections
// are the exception: they come from the bridge's draft choices and are set in every record.
Json client_record(const bridge::BridgeState& bridge, const Json& client) {
    Json record = Json::object({{"laneCorrectionsSource", "user_corrections"}});
    for (const char* key : {"lcuTransportAvailable", "lcuTransportGeneration", "gamePhase", "matchContext",
                            "laneAuthority", "laneAuthorityReason", "myLaneAssignments", "enemyLaneAssignments",
                            "myTeam", "enemyTeam", "theirTeam", "localPlayerCellId"})
        if (const Json* value = client.find(key)) record.set(key, sanitize_archive_value(*value));
    // The lock's temporary lives until the end of this statement, so the corrections are copied
    // while it is held.
    record.set("laneCorrections", sanitize_archive_value(bridge.area<bridge::DraftChoices>().lock()->lane_correction));
    return record;
}

// Ties the record to a game only if the client's gameflow names the same one. With game_id 5 and a
// gameflow that tells of game 7, gameflowBound is false and queueId stays null, since that queue
// would be another match's. The queue is also left null while the client's transport is
// unavailable.
Json identity_record(const bridge::BridgeState& bridge, const Json& client, std::optional<std::int64_t> game_id) {
    const bool available = client["lcuTransportAvailable"].as_bool() == true;
    const Json session = bridge::current_gameflow_session(bridge);
    const Json& game = session["gameData"];
    // The check that game_id is there comes first: two absent ids would compare equal and bind the
    // record to no game.
    const bool bound = game_id && json_i64_or_text(game["gameId"]) == game_id;
    return Json::object(
        {{"gameId", game_id},
         {"queueId", bound && available ? positive(json_i64_or_text(game["queue"]["id"])) : std::nullopt},
         {"source", "lcu_gameflow"},
         {"gameflowBound", bound},
         {"transportAvailable", available}});
}

}

// Walks the value depth first and builds a copy. Arrays keep their length and order, so positions
// in them still hold; objects lose the members with a suspicious key, together with all that lies
// under them.
Json sanitize_archive_value(const Json& value) {
    if (value.is_array()) {
        Json::Items items;
        items.reserve(value.size());
        for (const Json& item : value.items()) items.push_back(sanitize_archive_value(item));
        return items;
    }
    if (!value.is_object()) return value;
    Json::Members members;
    members.reserve(value.size());
    for (const auto& [key, member] : value.members())
        if (!may_be_secret(key)) members.push_back({key, sanitize_archive_value(member)});
    return Json::object_from(std::move(members));
}

// Keeps a listed field wherever it stands at the top or inside nested containers. From
// {"coachPlan": {"startSide": "blue", "goal": 1}} comes {"coachPlan": {"startSide": "blue"}}. A
// container that holds nothing of interest remains as an empty object, and one that isn't an
// object is dropped.
Json reduce_cached_runtime(const Json& evidence) {
    if (!evidence.is_object()) return {};
    Json reduced = Json::object();
    for (const auto& [key, value] : evidence.members()) {
        if (tells_of_enemy_jungler(key))
            reduced.set(key, sanitize_archive_value(value));
        else if (holds_runtime(key) && value.is_object())
            reduced.set(key, reduce_cached_runtime(value));
    }
    return reduced;
}

// The game version seen with the sample goes before the client's, which only fills in when the
// sample has none. In inputCapture the fixed flags belong to keys that this function sets in every
// record; only the quest plan's flag depends on the evidence.
Json build_replay_context_record(const bridge::ServiceContext& context, std::optional<std::int64_t> game_id,
                                 const SampleEvidence& evidence) {
    const bridge::BridgeState& bridge = context.bridge;
    const Json client = bridge::build_lcu_update_payload(bridge);
    return Json::object(
        {{"schemaVersion", "recording_replay_context_v1"},
         {"snapshotId", replay_static_inputs()["snapshotId"]},
         {"gameVersion", evidence.game_version.is_null() ? client["lcuRuntime"]["gameVersion"] : evidence.game_version},
         {"settings", chosen_settings(context.settings)},
         {"lcu", client_record(bridge, client)},
         {"coachPlan", sanitize_archive_value(bridge::current_match_plan(bridge).coach_plan)},
         {"cachedRuntime", reduce_cached_runtime(evidence.runtime)},
         {"identity", identity_record(bridge, client, game_id)},
         {"models", sanitize_archive_value(evidence.sidecar_models)},
         {"references", sanitize_archive_value(evidence.coach_references)},
         {"teamPowerContext", sanitize_archive_value(bridge::live_policy_context(bridge)["teamPowerContext"])},
         {"inputCapture", Json::object({{"schemaVersion", "jungle_replay_inputs_v1"},
                                        {"coachPlanObserved", true},
                                        {"questPlanObserved", evidence.coach_references.contains("questPlan")},
                                        {"cachedRuntimeObserved", true},
                                        {"teamPowerContextObserved", true}})}});
}

}
