/*
 * Brings coach plans, session profiles and notes of varying shape into one form, and reads or
 * clears the match documents kept in their own area of the state. Plans and profiles run through a
 * table of rows: canonical gathers each member from its possible names and sanitizes it, then
 * add_aliases writes the second name, so readers of either spelling find it. Notes are gathered
 * from nested documents, identified and trimmed by separate functions. Functions on the state take
 * the area's lock themselves.
 */
#include "services/bridge/coach_documents.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/match_documents.hpp"

namespace tarnivel::bridge {

namespace {

// These three bound what sanitize_json keeps of a text, a list and an object.
constexpr std::size_t text_characters = 1600;
constexpr std::size_t list_elements = 14;
constexpr std::size_t object_members = 64;
// The outermost document has depth 0, so five levels are searched.
constexpr int note_depth = 4;

// A member of a canonical document: where it comes from, in this order, and the second name that it also gets.
struct Row {
    std::string_view key;
    Keys sources;
    std::string_view alias;
};

template <std::size_t N>
using Table = std::array<Row, N>;

// An empty alias means that the member has one name only. Once any row has matched, a member
// without a row is dropped from the plan, so a new one needs a row here to get through.
const Table<19> plan_table{{
    {"schema_version", {"schema_version", "schemaVersion"}, "schemaVersion"},
    {"plan_id", {"plan_id", "planId"}, "planId"},
    {"source", {"source"}, ""},
    {"focus", {"focus"}, ""},
    {"authority_policy", {"authority_policy", "authorityPolicy"}, "authorityPolicy"},
    {"tactical_identity", {"tactical_identity", "tacticalIdentity"}, "tacticalIdentity"},
    {"opening_lane_guide", {"opening_lane_guide", "openingLaneGuide"}, "openingLaneGuide"},
    {"mid_late_mainline", {"mid_late_mainline", "midLateMainline"}, "midLateMainline"},
    {"phase_mainline", {"phase_mainline", "phaseMainline"}, "phaseMainline"},
    {"mainline_runtime_bridge", {"mainline_runtime_bridge", "mainlineRuntimeBridge"}, "mainlineRuntimeBridge"},
    {"live_focus", {"live_focus", "liveFocus"}, "liveFocus"},
    {"coach_playbook", {"coach_playbook", "coachPlaybook"}, "coachPlaybook"},
    {"coach_policy_pack", {"coach_policy_pack", "coachPolicyPack"}, "coachPolicyPack"},
    {"bp_config_plan", {"bp_config_plan", "bpConfigPlan"}, "bpConfigPlan"},
    {"teamPowerContext", {"teamPowerContext"}, ""},
    {"shown_mainline", {"shown_mainline", "shownMainline"}, "shownMainline"},
    {"coach_plan_package", {"coach_plan_package", "coachPlanPackage"}, "coachPlanPackage"},
    {"runtime_context_pack", {"runtime_context_pack", "runtimeContextPack"}, "runtimeContextPack"},
    {"postgame_snapshot", {"postgame_snapshot"}, "postgameSnapshot"},
}};

const Table<13> profile_table{{
    {"schema_version", {"schema_version", "schemaVersion"}, "schemaVersion"},
    {"profile_id", {"profile_id", "profileId"}, "profileId"},
    {"focus_champion", {"focus_champion", "focusChampion"}, "focusChampion"},
    {"focus_role", {"focus_role", "focusRole"}, "focusRole"},
    {"lane_opponent", {"lane_opponent", "laneOpponent"}, "laneOpponent"},
    {"opening_goal", {"opening_goal", "openingGoal"}, "openingGoal"},
    {"phase_goals", {"phase_goals", "phaseGoals"}, "phaseGoals"},
    {"priority_triggers", {"priority_triggers", "priorityTriggers"}, "priorityTriggers"},
    {"bp_recommendations", {"bp_recommendations", "bpRecommendations"}, "bpRecommendations"},
    {"coach_policy_pack", {"coach_policy_pack", "coachPolicyPack"}, "coachPolicyPack"},
    {"opening_lane_guide", {"opening_lane_guide", "openingLaneGuide"}, "openingLaneGuide"},
    {"mid_late_mainline", {"mid_late_mainline", "midLateMainline"}, "midLateMainline"},
    {"phase_mainline", {"phase_mainline", "phaseMainline"}, "phaseMainline"},
}};

// A key that is there but blank stops the search all the same.
void copy_first_present(Json& target, const Json& source, std::string_view key, Keys sources) {
    const Json* found = first_member(source, sources);
    if (!found) return;
    // A value that is blank after sanitizing is left out, so an empty result tells the callers of
    // canonical that no row gave anything.
    if (Json value = sanitize_json(*found); json_is_present(value)) target.set(key, std::move(value));
}

void alias_field(Json& object, std::string_view from, std::string_view to) {
    if (to.empty() || object.contains(to)) return;
    // The value is copied first, since it lies in the same object that set changes.
    if (const Json* value = object.find(from)) object.set(to, Json(*value));
}

template <std::size_t N>
Json canonical(const Json& source, const Table<N>& table) {
    Json result = Json::object();
    for (const Row& row : table) copy_first_present(result, source, row.key, row.sources);
    return result;
}

template <std::size_t N>
void add_aliases(Json& object, const Table<N>& table) {
    for (const Row& row : table) alias_field(object, row.key, row.alias);
}

// A text becomes an object: " ward river " is stored with the message "ward river" and the schema
// name. Blank texts, empty objects and other types add nothing; an object keeps a schema_version
// of its own.
void add_note(std::vector<Json>& notes, const Json& note) {
    constexpr std::string_view schema = "coach_note_v1";
    if (auto text = note.as_text()) {
        if (auto message = trim(*text); !message.empty())
            notes.push_back(Json::object({{"schema_version", schema}, {"message", message}}));
    } else if (is_filled_object(note)) {
        Json copy = note;
        if (!copy.contains("schema_version")) copy.set("schema_version", schema);
        notes.push_back(std::move(copy));
    }
}

// At each level the single notes come first, then the lists, then the nested documents. A note
// found in two places is added twice; coach_note_identity is there to tell such notes apart from
// new ones.
void collect_notes(std::vector<Json>& notes, const Json& value, int depth) {
    if (depth > note_depth || !value.is_object()) return;
    for (const char* key : {"coachNote", "coach_note"}) add_note(notes, value[key]);
    for (const char* key : {"coachNotes", "coach_notes", "liveCoachNotes", "live_coach_notes"}) {
        const Json& found = value[key];
        // A list may stand by itself or be wrapped in an object under "items".
        const Json& list = found["items"].is_array() ? found["items"] : found;
        // An unwrapped object counts as one note. A plain text in place of a list is handed on as
        // null, which add_note passes over.
        if (!list.is_array()) add_note(notes, list.is_object() ? list : Json());
        for (const Json& note : list.items()) add_note(notes, note);
    }
    for (const char* key :
         {"dashboard", "data", "payload", "result", "meta", "appendix", "coach_context", "coachContext"})
        collect_notes(notes, value[key], depth + 1);
}

// No member, or one that isn't text, gives the empty string, so callers test for emptiness alone.
std::string trimmed_text(const Json* value) {
    return std::string(trim(value ? value->as_text().value_or("") : std::string_view()));
}

// Skips members of another type, but a blank text ends the search: {"message": "", "text": "go"}
// gives the blank one.
const Json* first_text(const Json& value, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* found = value.find(key); found && found->is_text()) return found;
    return nullptr;
}

}

// Depth limits containers only: texts, numbers and the like are kept even at depth 0, while a list
// or object there becomes null. A list of texts therefore needs a depth of at least 1.
Json sanitize_json(const Json& value, int depth) {
    if (auto text = value.as_text()) {
        const std::string_view whole = trim(*text);
        const std::string_view kept = first_characters(whole, text_characters);
        // The ellipsis comes on top of the limit: a trimmed text of 1700 characters ends as 1600
        // and the mark.
        return kept.size() == whole.size() ? std::string(whole) : std::string(kept) + "…";
    }
    if (!value.is_array() && !value.is_object()) return value;
    if (depth <= 0) return {};

    if (value.is_array()) {
        Json::Items kept;
        // The limit is applied before blanks are dropped. Of 20 elements with two blanks among the
        // first 14, 12 remain; the fifteenth doesn't move up.
        for (const Json& item : value.items().first(std::min(value.size(), list_elements)))
            if (Json clean = sanitize_json(item, depth - 1); json_is_present(clean)) kept.push_back(std::move(clean));
        return kept;
    }
    Json::Members kept;
    // Here too the first 64 members are taken before blank ones are dropped.
    for (const auto& [key, member] : value.members() | std::views::take(object_members))
        if (Json clean = sanitize_json(member, depth - 1); json_is_present(clean))
            kept.push_back({key, std::move(clean)});
    return Json::object_from(std::move(kept));
}

// {"planId": "p1", "x": 2} becomes plan_id and planId, both "p1", and x is lost. If no row
// matches, as with x alone, the shape is taken as unknown and the whole plan is kept in sanitized
// form.
std::optional<Json> normalize_coach_plan(const Json& plan) {
    if (!plan.is_object()) return sanitize_json(plan);
    Json result = canonical(plan, plan_table);
    if (result.empty()) return sanitize_json(plan);
    // Only after the test for an empty result, and from values that are already sanitized.
    add_aliases(result, plan_table);
    return result;
}

// The brief goes before the package, which may be null. The pointer leads into one of the two and
// lasts no longer than they do.
const Json* runtime_context_pack_of(const Json& brief, const Json* package) {
    const Json* found = first_object_field(brief, {"runtimeContextPack", "runtime_context_pack"});
    return found || !package ? found : first_object_field(*package, {"runtimeContextPack", "runtime_context_pack"});
}

// The package keeps it under other names than the brief, so the two searches can't share one list
// of keys.
const Json* shown_mainline_of(const Json& brief, const Json* package) {
    const Json* found = first_object_field(brief, {"userVisibleMainline", "user_visible_mainline"});
    return found || !package ? found : first_object_field(*package, {"userVisible", "user_visible"});
}

// Gives nothing without a package. The parts are copied as they are, without sanitizing; a caller
// that needs the limits has to pass the plan through normalize_coach_plan.
std::optional<Json> coach_plan_from_package(const Json& source) {
    const Json* package = first_object_field(source, {"coachPlanPackage", "coach_plan_package"});
    if (!package) return {};
    Json plan = Json::object({
        {"schema_version", "coach_plan_v1"},
        {"source", "opening_brief_context_cache"},
        {"coachPlanPackage", *package},
        {"coach_plan_package", *package},
    });
    if (const Json* pack = runtime_context_pack_of(source, package)) {
        plan.set("runtimeContextPack", *pack);
        plan.set("runtime_context_pack", *pack);
    }
    if (const Json* mainline = shown_mainline_of(source, package)) {
        plan.set("shownMainline", *mainline);
        plan.set("shown_mainline", *mainline);
    }
    // Taken from the package alone, and under this one name; normalize_coach_plan adds the other.
    if (const Json* snapshot = first_object_field(*package, {"postgame_snapshot"}))
        plan.set("postgame_snapshot", *snapshot);
    return plan;
}

Json normalize_coach_session_profile(const Json& profile) {
    if (!profile.is_object()) return sanitize_json(profile);
    Json result = canonical(profile, profile_table);
    // The plan has a table of its own, so it can't be a row of the profile's. It is added before
    // the test for an empty result, or a profile with nothing but a plan would count as an unknown
    // shape.
    if (const Json* plan = first_member(profile, {"coach_plan", "coachPlan"}))
        if (auto normalized = normalize_coach_plan(*plan); normalized && json_is_present(*normalized))
            result.set("coach_plan", std::move(*normalized));
    if (result.empty()) return sanitize_json(profile);
    add_aliases(result, profile_table);
    alias_field(result, "coach_plan", "coachPlan");
    return result;
}

std::vector<Json> collect_coach_notes(const Json& document) {
    std::vector<Json> notes;
    collect_notes(notes, document, 0);
    return notes;
}

// Prefers an explicit id and otherwise joins trigger, time and text: {"trigger": "wave", "time":
// 90, "text": "push"} gives "fallback:wave|90|push". The prefixes keep the two kinds from
// colliding. A note with none of these has no identity.
std::optional<std::string> coach_note_identity(const Json& note) {
    if (!note.is_object()) return {};
    // An id that is blank or no text is passed over, and the next key is tried.
    for (const char* key : {"note_id", "id"})
        if (std::string id = trimmed_text(note.find(key)); !id.empty()) return "id:" + id;

    const std::string trigger = trimmed_text(first_member(note, {"trigger_id", "trigger"}));
    const Json* time = first_member(note, {"game_time", "gameTime", "time"});
    // The time may be a number, so it is written out as JSON text instead of being read as a text.
    const std::string when = time ? time->to_text() : "";
    const std::string text =
        trimmed_text(first_text(note, {"message", "text", "speech_text", "primaryTip", "primary_tip"}));
    if (trigger.empty() && when.empty() && text.empty()) return {};
    return fmt::format("fallback:{}|{}|{}", trigger, when, text);
}

// A strategy counts as delivered only if it has an action in words and the note was displayed.
const Json& coach_note_delivery_json(const Json& note) {
    // The result is a reference, so the empty answer must outlive the call.
    static const Json none;
    const Json& delivered = note["deliveredStrategy"];
    const bool asks = delivered["action"].is_text() && json_is_present(delivered["action"]);
    return asks && note["displayed"].as_bool() == true ? delivered : none;
}

// Drops the oldest notes but spares the newest one with a delivered strategy. With five notes, a
// limit of 3 and only the first delivered, the second and third go, and the first, fourth and
// fifth stay.
void trim_coach_note_history(std::vector<Json>& notes, std::size_t limit) {
    if (notes.size() <= limit) return;
    // A value equal to the size means that no note is to be spared; the search from the end stops
    // at the first hit.
    std::size_t kept = notes.size();
    for (std::size_t i = notes.size(); i-- > 0 && kept == notes.size();)
        if (!coach_note_delivery_json(notes[i]).is_null()) kept = i;

    std::size_t too_many = notes.size() - limit;
    std::size_t index = 0;
    std::erase_if(notes, [&](const Json&) {
        // A limit of 0 leaves no room even for the spared note.
        const bool drop = too_many > 0 && (index != kept || limit == 0);
        ++index;
        if (drop) --too_many;
        return drop;
    });
}

// Both are read under one lock, so that a clear in between can't leave a plan without its profile.
MatchPlan current_match_plan(const BridgeState& state) {
    const auto documents = state.area<MatchDocuments>().lock();
    return {documents->coach_plan, documents->coach_session_profile};
}

Json live_policy_context(const BridgeState& state) {
    constexpr std::string_view schema = "live_policy_context_v1";
    Json context = Json::object({{"schemaVersion", schema}, {"schema_version", schema}});
    // Held by a local, so the copies below are made without the lock. A member that the plan lacks
    // is left out of the context.
    const SharedJson plan = current_match_plan(state).coach_plan;
    copy_first_present(context, plan, "focus", {"focus"});
    copy_first_present(context, plan, "authorityPolicy", {"authority_policy", "authorityPolicy"});
    copy_first_present(context, plan, "tacticalIdentity", {"tactical_identity", "tacticalIdentity"});
    copy_first_present(context, plan, "teamPowerContext", {"teamPowerContext", "team_power_context"});
    return context;
}

// Blank progress is ignored, so it can't wipe out what was cached before.
void store_quest_progress(BridgeState& state, Json progress) {
    if (json_is_present(progress)) state.area<MatchDocuments>().lock()->quest_progress = std::move(progress);
}

Json cached_quest_progress(const BridgeState& state) { return state.area<MatchDocuments>().lock()->quest_progress; }

// Without a game id the cached progress is returned unchecked. With one, progress that names no
// game is refused, since it could be from another.
Json quest_progress_for_game(const BridgeState& state, std::optional<std::int64_t> game_id) {
    Json progress = cached_quest_progress(state);
    if (json_is_blank(progress)) return {};
    if (!game_id) return progress;
    for (const char* pointer : {"/gameId", "/game_id", "/meta/gameId", "/meta/game_id"}) {
        const Json& candidate = progress.at_pointer(pointer);
        const auto text = candidate.as_text();
        const auto id = text ? parse_i64(*text) : candidate.as_i64();
        // The first positive id decides, and later ones aren't compared. With {"gameId": 0,
        // "meta": {"gameId": "55"}} the 0 is skipped; asking for 55 gives the progress, asking for
        // 56 gives nothing.
        if (id.value_or(0) > 0) return *id == *game_id ? progress : Json();
    }
    return {};
}

// Clears the pair that current_match_plan returns, under one lock, so no reader sees half of it.
void clear_cached_coach_plan(BridgeState& state) {
    const auto documents = state.area<MatchDocuments>().lock();
    documents->coach_plan = {};
    documents->coach_session_profile = {};
}

// Resets the whole record except the quest progress, which is moved into the new value before the
// old one is overwritten. quest_progress_for_game can still turn it away by its game id.
void clear_game_caches(BridgeState& state) {
    const auto documents = state.area<MatchDocuments>().lock();
    *documents = {.quest_progress = std::move(documents->quest_progress)};
}

Json champion_catalog_entries(const BridgeState& state) {
    auto inner = state.inner.lock();
    Json entries = Json::array();
    // The catalogue is an unordered map, so the entries have no dependable order.
    for (const auto& [id, champion] : inner->champion_catalog)
        entries.push(Json::object(
            {{"champion",
              Json::object(
                  {{"key", champion.key}, {"alias", champion.key}, {"name_cn", champion.name}, {"id", id}})}}));
    return entries;
}

}
