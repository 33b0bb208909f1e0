#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_members.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/game/map_geometry.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/event_payloads.hpp"

// What a recording keeps of the status that the coach has decided on. It is decided anew every second; a line is
// written when it means something else than before.
namespace tarnivel::coach {

namespace {

void copy_scalars(const Json& source, Keys keys, Json& into) {
    for (const std::string_view key : keys)
        if (const Json* value = source.find(key); value && !value->is_object() && !value->is_array())
            into.set(key, *value);
}

void copy_texts(const Json& source, std::string_view key, Json& into) {
    const Json& list = source[key];
    if (!list.is_array()) return;
    Json::Items texts;
    for (const Json& item : list.items())
        if (item.is_text()) texts.push_back(item);
    into.set(key, std::move(texts));
}

Json recorded_decision(const Json& decision, bool with_times) {
    Json recorded = Json::object();
    copy_scalars(
        decision,
        {"schemaVersion", "role", "action", "candidateAction", "candidateState", "limitingCause", "effectiveRank",
         "targetLane", "targetChampion", "targetObjective", "verdict", "taskProgressEligible"},
        recorded);
    if (with_times)
        copy_scalars(decision,
                     {"epoch", "revision", "issuedAtMs", "observedAtMs", "expiresAtMs", "gameTime", "expiresAtGameTime",
                      "sourceObservationKey"},
                     recorded);
    for (const char* gates : {"passedGates", "missingGates", "blockedGates"}) copy_texts(decision, gates, recorded);
    return recorded;
}

Json recorded_status_publication(const Json& bubble) {
    if (!bubble.is_object()) return {};
    Json recorded = Json::object({{"schemaVersion", "recorded_status_publication_v1"}});
    copy_scalars(bubble, {"copyId", "situation", "label", "short", "detail", "tone", "source", "stateKey", "gameTime"},
                 recorded);
    copy_texts(bubble, "options", recorded);
    for (const std::string_view name : {"actionDecision", "roleDecision", "topDecision"})
        if (const Json& decision = bubble["evidence"][name]; decision.is_object())
            recorded.set(name, recorded_decision(decision, name == "actionDecision"));
    return recorded;
}

// Without what changes although the decision stays the same
Json publication_semantic_form(Json publication) {
    if (std::as_const(publication)["actionDecision"].is_object())
        for (const char* key : {"revision", "sourceObservationKey"}) publication.member("actionDecision").erase(key);
    return publication;
}

// "dragon:12": one of these names, and a number
bool is_cycle_key(std::string_view text, Keys names) {
    constexpr std::size_t longest_number = 20;
    const std::size_t colon = text.find(':');
    if (colon == text.npos || std::ranges::find(names, text.substr(0, colon)) == names.end()) return false;
    const std::string_view number = text.substr(colon + 1);
    return !number.empty() && number.size() <= longest_number &&
           std::ranges::all_of(number, [](char c) { return is_ascii_digit(static_cast<unsigned char>(c)); });
}

Json jungle_reminder_evidence(const Json& evidence) {
    Json found = Json::object();
    const auto flag = [&](const char* key, const Json& value) {
        if (value.as_bool()) found.set(key, value);
    };
    const auto cycle = [&](const char* key, const Json& value, Keys names) {
        if (is_cycle_key(text_of(value), names)) found.set(key, value);
    };
    flag("pendingOnlyVetoesLeft", evidence["pendingOnlyVetoesLeft"]);
    flag("objectiveOnlyLaneLeft",
         evidence["resourceDecision"]["jungleResourceDecisionTreePackage"]["objectiveOnlyLaneLeft"]);
    cycle("windowId", evidence["jungleGankWindow"]["windowId"], {"top", "mid", "bot"});
    cycle("objectiveCycle", evidence["objectiveWindow"]["key"], {"dragon", "voidgrubs", "herald", "baron"});
    const Json& lanes = evidence["objectiveLanes"]["remainingLanes"];
    if (lanes.size() == 1 && one_of(lanes[0], {"top", "mid", "bot"})) found.set("remainingLane", lanes[0]);
    if (found.empty()) return {};
    found.set("schemaVersion", "jungle_reminder_evidence_v1");
    return found;
}

std::optional<MapPoint> place_of_player(const Json& player) {
    const Json& point = present_or(player, {"game_coord", "gameCoord"}, {});
    const auto coordinate = [&](const char* axis) {
        const auto own = json_f64_or_text(point[axis]);
        return own ? own : json_f64_or_text(player[axis]);
    };
    const auto x = coordinate("x"), y = coordinate("y");
    return x && y ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

Json position_snapshot_entry(const Json& player, const MapPoint& place) {
    static const PayloadKeys semantic({"zoneId", "zoneRole", "laneCode", "laneTag", "segmentTag", "progress"});
    return Json::object(
        {{"team", text_or_null(json_first_present_string(player, {"team", "side"}))},
         {"role", text_or_null(json_first_present_string(player, {"role", "position"}))},
         {"champion", text_or_null(json_first_present_string(player, {"champion", "championKey", "champion_key"}))},
         {"game_coord", Json::object({{"x", place.x}, {"y", place.y}})},
         {"confidence", json_f64_or_text(player["confidence"])},
         {"lane_region", json_first_present(player, {"lane_region", "laneRegion"})},
         {"semantic", project_payload_keys(player["semantic"], semantic, 2)},
         {"epistemic_scope", "player_observed_minimap"}});
}

Json position_snapshot(const Json& authority) {
    constexpr std::size_t most_players = 12;
    Json::Items entries;
    for (const char* place : {"/map/minimapPositions", "/map/minimap_positions", "/visualEvidence/minimap_positions",
                              "/visual_evidence/minimap_positions"}) {
        const Json& players = authority.at_pointer(place);
        if (!players.is_array()) continue;
        for (const Json& player : players.items())
            if (const auto at = place_of_player(player); at && entries.size() < most_players)
                entries.push_back(position_snapshot_entry(player, *at));
        break;
    }
    return entries;
}

// To the nearest cell of the map, so that a few steps are no news; in an order that doesn't depend on the list's.
Json semantic_positions(const Json& entries) {
    constexpr double cell = 250;
    std::vector<std::pair<std::string, Json>> positions;
    for (const Json& entry : entries.items()) {
        const auto steps = [&](const char* axis) {
            return rounded_i64(entry["game_coord"][axis].as_f64().value_or(0) / cell);
        };
        Json position = Json::object({{"team", entry["team"]},
                                      {"role", entry["role"]},
                                      {"champion", entry["champion"]},
                                      {"x", steps("x")},
                                      {"y", steps("y")}});
        std::string text = position.to_text();
        positions.emplace_back(std::move(text), std::move(position));
    }
    std::ranges::stable_sort(positions, {}, &std::pair<std::string, Json>::first);
    Json sorted = Json::array();
    for (auto& [text, position] : positions) sorted.push(std::move(position));
    return sorted;
}

// Moments and ages differ each second, also where nothing else does.
bool is_time(std::string_view key) {
    const std::string name = snake_case(key);
    return std::ranges::any_of(Keys{"_at", "_at_ms", "age_ms", "game_time", "game_time_ms", "game_time_sec"},
                               [&](std::string_view ending) { return name.ends_with(ending); });
}

std::string semantic_signature(const Json& event) {
    Json meaning = Json::object({{"statusPublication", publication_semantic_form(event["statusPublication"])},
                                 {"positions", semantic_positions(event["positionSnapshot"])}});
    for (const char* key :
         {"status", "jungleReminderEvidence", "resourceDecision", "jungleLiveVerdict", "decisionTrace", "camera"})
        meaning.set(key, event[key]);
    erase_members(meaning, [](const Json::Member& member) { return is_time(member.key); });
    return meaning.to_text();
}

std::uint64_t time_of_status(const Json& status, double otherwise) {
    const auto ms = json_f64_or_text(json_first_present(status, {"gameTimeMs", "game_time_ms", "/timeV2/gameTimeMs"}));
    if (ms && *ms >= 0) return static_cast<std::uint64_t>(rounded_i64(*ms));
    const auto seconds =
        json_f64_or_text(json_first_present(status, {"gameTime", "game_time", "gameTimeSec", "game_time_sec"}));
    return game_time_ms(seconds && *seconds >= 0 ? *seconds : otherwise);
}

const Json& resource_decision(const Json& status) {
    return json_first_present(status,
                              {"/statusBubble/evidence/resourceDecision", "/statusBubble/evidence/resource_decision",
                               "/status_bubble/evidence/resourceDecision", "/status_bubble/evidence/resource_decision",
                               "/coachNote/jungle_decision_event_log/resource_decision",
                               "/coachNote/jungle_decision_event_log/resourceDecision",
                               "/coach_note/jungle_decision_event_log/resource_decision"});
}

const Json& jungle_live_verdict(const Json& status) {
    return json_first_present(status,
                              {"/statusBubble/evidence/jungleLiveVerdict", "/statusBubble/evidence/jungle_live_verdict",
                               "/status_bubble/evidence/jungleLiveVerdict", "/runtimeAuthority/jungleLiveVerdict",
                               "/runtime_authority/jungleLiveVerdict"});
}

const Json& decision_trace(const Json& status) {
    return json_first_present(
        status, {"/statusBubble/evidence/decisionTrace", "/statusBubble/evidence/decision_trace",
                 "/status_bubble/evidence/decisionTrace", "/coachNote/jungle_decision_event_log/decision_trace",
                 "/coach_note/jungle_decision_event_log/decision_trace"});
}

void add_authority(const Json& authority, Json& event) {
    static const PayloadKeys camera({"currentLane", "source", "confidence", "frameAgeMs"});
    static const PayloadKeys objectives({"dragon", "voidgrubs", "herald", "baron", "dragonKills", "allyDragonKills",
                                         "enemyDragonKills", "voidMonsterKills", "heraldKills", "baronKills"});
    static const PayloadKeys diagnostics({"schemaVersion", "missing", "missingFields", "reasons", "degraded",
                                          "degradationReasons", "bindingDiagnostics"});
    event.set("camera", project_payload_keys(authority["camera"], camera, 2));
    event.set(
        "objectiveState",
        project_payload_keys(json_first_present(authority, {"objectiveState", "objective_state"}), objectives, 3));
    event.set("diagnostics", project_payload_keys(authority["diagnostics"], diagnostics, 4));
    event.set("positionSnapshot", position_snapshot(authority));
}

void add_decisions(const Json& status, Json& event) {
    static const PayloadKeys resource({"schemaVersion",       "objective",      "objectiveKey", "objectiveType",
                                       "objectiveValue",      "decision",       "prepBucket",   "requiredGates",
                                       "availableGates",      "stableEvidence", "missingGates", "riskGates",
                                       "fallbackOptions",     "userAction",     "doNotClaim",   "objectiveLanes",
                                       "enemyJungleRelation", "teamPower",      "junglePower",  "aliveCounts"});
    static const PayloadKeys verdict(
        {"schemaVersion", "kind", "color", "lane", "objective", "confidence", "reasons", "expiresAt"});
    constexpr std::size_t most_steps = 16;
    event.set("resourceDecision", project_payload_keys(resource_decision(status), resource, 5));
    event.set("jungleLiveVerdict", project_payload_keys(jungle_live_verdict(status), verdict, 3));
    event.set("decisionTrace", sanitize_payload_value(decision_trace(status), 5, most_steps));
}

}

Json build_status_bubble_runtime_event(const Json& status, std::string_view fallback_role, double game_time,
                                       std::string_view delivery_status) {
    static constexpr RuntimeEventKind kind{
        "status_decision",           "runtime_decision",          "runtime/status/final_arbitration",
        "tarnivel_status_bubble_v1", "derived_runtime_authority", "decision_output"};
    Json event = runtime_decision_event_envelope(kind, delivery_status, time_of_status(status, game_time));
    const std::string role = event_role(status, fallback_role);
    const Json& bubble = recorded_bubble_of(status);
    event.set("role", role);
    event.set("authorityFrameId", authority_frame_id_of(status));
    event.set("status", event_status_block(status));
    if (Json publication = recorded_status_publication(bubble); !publication.is_null())
        event.set("statusPublication", std::move(publication));
    if (role == "JUNGLE")
        if (Json evidence = jungle_reminder_evidence(bubble["evidence"]); !evidence.is_null())
            event.set("jungleReminderEvidence", std::move(evidence));
    add_decisions(status, event);
    add_authority(recorded_authority_of(status), event);
    event.set("claimPolicy", Json::object({{"provesSystemDecision", true},
                                           {"provesFrontendEventEmitted", delivery_status == "emitted"},
                                           {"provesRendered", false},
                                           {"provesUserAttention", false},
                                           {"positionsArePlayerObservedOnly", true},
                                           {"missingPositionDoesNotProveAbsence", true}}));
    event.set("_recording",
              Json::object({{"dedupeMode", delivery_status == "evaluated" ? "semantic_transition" : "none"},
                            {"dedupeChannel", fmt::format("status:{}:{}", delivery_status, role)},
                            {"semanticSignature", semantic_signature(event)}}));
    return event;
}

}
