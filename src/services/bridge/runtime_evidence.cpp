/*
 * Gathers what loosely shaped reports say about the running match and keeps it in the bridge's
 * match documents. A report is first searched without the lock for an evidence record, notes, a
 * plan and a session profile; what was found is then merged under a single lock. Evidence is
 * replaced as a whole and ages, while notes are merged one by one up to a limit. Readers get a
 * copy of the evidence marked with its age, or null once it is too old.
 */
#include "services/bridge/runtime_evidence.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/match_documents.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::size_t note_limit = 48;

// Fields that may lie loose in a document instead of inside a jungle record. They are copied under
// the spelling they came with, so a reader may meet either one.
constexpr std::array<std::string_view, 21> jungle_keys{"minimapHeroPositionState",
                                                       "minimap_hero_position_state",
                                                       "laneChampionPositionState",
                                                       "lane_champion_position_state",
                                                       "campRespawnState",
                                                       "camp_respawn_state",
                                                       "campTimerState",
                                                       "camp_timer_state",
                                                       "campTimers",
                                                       "pathCostEstimate",
                                                       "path_cost_estimate",
                                                       "routeCostEstimate",
                                                       "route_cost_estimate",
                                                       "selfPosition",
                                                       "self_position",
                                                       "enemyJunglerLastSeen",
                                                       "enemy_jungler_last_seen",
                                                       "knownEnemyJunglePosition",
                                                       "known_enemy_jungle_position",
                                                       "targetLane",
                                                       "target_lane"};

// Where the parts of a document may lie. The first place that has one wins.
const Json* find_in(std::initializer_list<const Json*> places, Keys keys) {
    for (const Json* place : places)
        if (const Json* found = place ? first_object_field(*place, keys) : nullptr) return found;
    return nullptr;
}

// A vision state that was sent as such wins. Otherwise a vision subtraction is copied and labelled
// as a state, keeping its own schema and source if it has them.
Json vision_state_in(const Json& evidence, const Json& root, const Json& payload) {
    if (const Json* state = find_in({&evidence, &root, &payload}, {"visionState", "vision_state"})) return *state;
    const Json* subtraction = find_in({&evidence, &root, &payload}, {"visionSubtraction", "vision_subtraction"});
    if (!subtraction) return {};
    Json state = *subtraction;
    set_if_missing(state, "schemaVersion", "vision_state_from_minimap_detector_v1");
    set_if_missing(state, "source", "minimap_detector_vision_subtraction");
    return state;
}

// Earlier sources win, since a key that is already collected isn't overwritten. A source may be
// null. The camera comes last and so only fills a gap.
Json loose_jungle_keys(std::initializer_list<const Json*> sources, const Json* camera) {
    Json collected = Json::object();
    for (const Json* source : sources)
        for (std::string_view key : jungle_keys)
            if (source && !(*source)[key].is_null()) set_if_missing(collected, key, (*source)[key]);
    if (camera) set_if_missing(collected, "cameraLaneInspection", *camera);
    return collected;
}

// Null when the document holds no evidence.
Json evidence_record(const Json& payload, std::string_view kind, std::uint64_t now) {
    const Json* context = first_object_field(payload, {"context"});
    // Without a context the payload itself is the root, and without a separate evidence object the
    // root is the evidence. Flat documents thus pass through the same searches as nested ones.
    const Json& root = context ? *context : payload;
    const Json* own_evidence =
        find_in({&root, &payload}, {"runtimeEvidence", "runtime_evidence", "runtime_context", "runtimeContext"});
    const Json& evidence = own_evidence ? *own_evidence : root;

    const Json vision_state = vision_state_in(evidence, root, payload);
    const Json* authority = find_in({&root, &payload, &evidence}, {"runtimeAuthority", "runtime_authority"});
    const Json* jungle = find_in({&evidence, &root}, {"jungleRuntimeEvidence", "jungle_runtime_evidence"});
    const Json* map_signal = find_in({&root, &evidence}, {"mapSignal", "map_signal"});
    const Json* camera = find_in({&root, &evidence, jungle}, {"cameraLaneInspection", "camera_lane_inspection"});
    const Json* positions = find_in({&evidence, &root}, {"positions", "positionEvidence"});
    const Json collected = loose_jungle_keys({&root, &evidence, map_signal}, camera);
    // The camera isn't asked for here because it has already made the collection non-empty. Own
    // evidence is asked for by its pointer, as the evidence reference falls back to the root and
    // so exists in every case.
    if (collected.empty() && vision_state.is_null() && !own_evidence && !authority && !jungle && !map_signal &&
        !positions)
        return {};

    Json record = Json::object(
        {{"schemaVersion", "tarnivel_runtime_evidence_cache_v1"}, {"source", kind}, {"updatedAtUnixMs", now}});
    if (own_evidence) record.set("runtimeEvidence", *own_evidence);
    // A vision state inside the reported evidence stays; this one only fills the gap. It also
    // gives the record a runtimeEvidence when none was reported, which the test below for the
    // authority depends on.
    if (!vision_state.is_null()) set_if_missing(record.member("runtimeEvidence"), "visionState", vision_state);
    if (authority) {
        record.set("runtimeAuthority", *authority);
        if (!record.contains("runtimeEvidence"))
            record.set("runtimeEvidence", Json::object({{"runtimeAuthority", *authority}}));
    }
    if (jungle || !collected.empty()) {
        // The jungle record that was sent goes first, and loose fields add what it lacks. If both
        // have a targetLane, the record's own stays.
        Json& merged = record.set("jungleRuntimeEvidence", jungle ? *jungle : Json::object());
        for (const auto& [key, value] : collected.members()) set_if_missing(merged, key, value);
    }
    if (map_signal) record.set("mapSignal", *map_signal);
    if (positions) record.set("positions", *positions);
    return record;
}

// Adds what the brief knows to a plan that came without it. Values the plan already has are kept,
// and most additions are written under two spellings, so readers of either find them.
void complete_plan(Json& plan, const Json& brief) {
    const Json* package = first_object_field(brief, {"coachPlanPackage", "coach_plan_package"});
    auto add = [&](const Json* value, Keys keys) {
        for (std::string_view key : keys)
            if (value) set_if_missing(plan, key, *value);
    };
    add(package, {"coachPlanPackage", "coach_plan_package"});
    if (package) add(first_object_field(*package, {"postgame_snapshot"}), {"postgame_snapshot"});
    add(runtime_context_pack_of(brief, package), {"runtimeContextPack", "runtime_context_pack"});
    add(shown_mainline_of(brief, package), {"shownMainline", "shown_mainline"});
}

// Looks for a plan by name in the payload, then in the brief; failing that, builds one from the
// brief's package, then from the payload's. A plan found by name settles it: if it can't be
// normalized, the packages aren't tried.
std::optional<Json> coach_plan_in(const Json& payload, const Json* brief) {
    const Json* found = find_value_deep(payload, "coachPlan", "coach_plan");
    if (!found && brief) found = find_value_deep(*brief, "coachPlan", "coach_plan");
    if (found) {
        Json plan = *found;
        // Something that isn't an object can't take further fields, so it goes to the normalizer
        // as it is.
        if (plan.is_object() && brief) complete_plan(plan, *brief);
        return normalize_coach_plan(plan);
    }
    std::optional<Json> plan = brief ? coach_plan_from_package(*brief) : std::nullopt;
    if (!plan) plan = coach_plan_from_package(payload);
    return plan ? normalize_coach_plan(*plan) : std::nullopt;
}

std::optional<Json> session_profile_in(const Json& payload, const Json* brief) {
    const Json* found = find_value_deep(payload, "coachSessionProfile", "coach_session_profile");
    if (!found && brief) found = find_value_deep(*brief, "coachSessionProfile", "coach_session_profile");
    return found ? std::optional(normalize_coach_session_profile(*found)) : std::nullopt;
}

bool is_own_card(std::string_view kind) {
    return one_of(kind, {"status_signal", "realtime_tip", "strategic_tip", "realtime_runtime_note"});
}

// A card repeats only some of what the coach was told.
bool may_replace(std::string_view kind, const MatchDocuments& known, std::uint64_t now) {
    return !is_own_card(kind) || is_own_card(text_of(known.runtime_evidence["source"])) ||
           ms_since(known.runtime_evidence_received_at_ms, now) > evidence_lasts_ms;
}

// A note that is known already is replaced where it stands.
void merge_note(std::vector<Json>& notes, Json note) {
    if (json_is_blank(note)) return;
    const auto identity = coach_note_identity(note);
    auto known =
        identity ? std::ranges::find_if(notes, [&](const Json& each) { return coach_note_identity(each) == identity; })
                 : notes.end();
    if (known != notes.end())
        *known = std::move(note);
    else
        notes.push_back(std::move(note));
}

}

// Tries both spellings at this level before it goes into the wrappers, in their listed order and
// to any depth, so {"data": {"payload": {"coachPlan": ...}}} is found. Null and an empty object
// count as absent, but an empty list or text doesn't. The result points into the given document
// and lives no longer than it.
const Json* find_value_deep(const Json& value, std::string_view key, std::string_view other_key) {
    for (std::string_view each : {key, other_key})
        if (const Json* found = value.find(each); found && !found->is_null() && !(found->is_object() && found->empty()))
            return found;
    for (const char* wrapper : {"dashboard", "data", "payload", "result", "meta"})
        if (const Json* inside = value.find(wrapper))
            if (const Json* found = find_value_deep(*inside, key, other_key)) return found;
    return nullptr;
}

bool ingest_runtime_evidence(BridgeState& state, const Json& payload, std::string_view kind) {
    const std::uint64_t now = state.clock().unix_ms_u64();
    Json record = evidence_record(payload, kind, now);
    std::vector<Json> notes = collect_coach_notes(payload);
    std::optional<Json> plan, profile;
    // A tip's notes and evidence are still taken.
    if (kind != "realtime_tip") {
        const Json* brief = find_value_deep(payload, "openingBrief", "opening_brief");
        plan = coach_plan_in(payload, brief);
        profile = session_profile_in(payload, brief);
    }
    // Leaves before the lock, so a report with nothing in it changes nothing.
    if (record.is_null() && notes.empty() && !plan && !profile) return false;

    // Held to the end, so that no reader sees the evidence of one report beside the plan of
    // another.
    const auto documents = state.area<MatchDocuments>().lock();
    // A record that is held back here doesn't stop the rest of the report from being stored, and
    // the caller still gets true.
    if (!record.is_null() && may_replace(kind, *documents, now)) {
        documents->runtime_evidence = std::move(record);
        documents->runtime_evidence_received_at_ms = now;
    }
    for (Json& note : notes) merge_note(documents->coach_notes, std::move(note));
    trim_coach_note_history(documents->coach_notes, note_limit);
    // A report without a plan or profile leaves the stored one in place.
    if (plan) documents->coach_plan = std::move(*plan);
    if (profile) documents->coach_session_profile = std::move(*profile);
    return true;
}

Json fresh_runtime_evidence(const BridgeState& state, std::uint64_t max_age_ms) {
    const std::uint64_t now = state.clock().unix_ms_u64();
    Json record;
    std::uint64_t age = 0;
    {
        const auto documents = state.area<MatchDocuments>().lock();
        const std::uint64_t received = documents->runtime_evidence_received_at_ms;
        // A time of 0 means that nothing has been received, as clear_runtime_evidence leaves it.
        if (documents->runtime_evidence.is_null() || received == 0) return {};
        age = ms_since(received, now);
        // The limit itself still counts as fresh: with 10,000 ms, an age of 10,000 passes and
        // 10,001 gives null.
        if (age > max_age_ms) return {};
        record = documents->runtime_evidence;
    }
    // The age is written into the copy, after the lock is gone. The stored record stays free of
    // it, as it would be wrong at the next read.
    record.set("cacheAgeMs", age);
    record.set("cacheFreshMaxMs", max_age_ms);
    return record;
}

// Clears the evidence alone; notes, plan and session profile stay.
void clear_runtime_evidence(BridgeState& state) {
    const auto documents = state.area<MatchDocuments>().lock();
    documents->runtime_evidence = {};
    documents->runtime_evidence_received_at_ms = 0;
}

}
