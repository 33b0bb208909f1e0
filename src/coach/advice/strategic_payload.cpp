/*
 * Cuts a strategic tip request down in place. compact_strategic_payload first works inside the
 * context, summing up the notes and unfolding cached runtime, then takes excerpts of the plan,
 * profile and notes, and then removes what the context tells twice. The heaviest parts go only
 * when the text is still too large after that. The excerpt functions are also called on their own
 * while a request is put together, so their results can pass through here a second time. The size
 * functions at the end only measure.
 */
#include "coach/advice/strategic_payload.hpp"
#include <array>
#include <span>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/game/payload_compaction.hpp"
#include "coach/guidance/coach_note.hpp"
#include "services/bridge/coach_documents.hpp"

namespace tarnivel::coach {

namespace {

// The first bounds the notes handed on by recent_strategy_history, the second the list entries
// looked at by first_ten_players.
constexpr std::size_t history_limit = 4, most_players = 10;

// Names are listed in both spellings, since a document may use either. A member whose name is
// missing here doesn't get into the excerpt, unless add_support_early_plan puts it there.
const Keys plan_keys{"schema_version",
                     "schemaVersion",
                     "focus",
                     "role",
                     "hero",
                     "champion",
                     "current_phase",
                     "currentPhase",
                     "jungle_opening_plan",
                     "jungleOpeningPlan",
                     "jungle_mid_late_plan",
                     "jungleMidLatePlan",
                     "opening_mainline",
                     "openingMainline",
                     "mainline_summary",
                     "mainlineSummary",
                     "resource_plan",
                     "resourcePlan",
                     "objective_plan",
                     "objectivePlan",
                     "opening_lane_guide",
                     "openingLaneGuide",
                     "mid_late_mainline",
                     "midLateMainline",
                     "phase_mainline",
                     "phaseMainline"};
const Keys profile_keys{"schema_version",
                        "schemaVersion",
                        "focus",
                        "role",
                        "hero",
                        "champion",
                        "mainline_summary",
                        "mainlineSummary",
                        "strategy_overlays",
                        "strategyOverlays",
                        "opening_goal",
                        "openingGoal",
                        "phase_goals",
                        "phaseGoals"};
// Narrower than plan_keys: hero, lane guide, phase mainline and mid-late mainline stay out. This
// list feeds the short `mainline` of the context, which travels beside the longer excerpt.
const Keys short_plan_keys{"schema_version",       "schemaVersion",       "focus",
                           "current_phase",        "currentPhase",        "mainline_summary",
                           "mainlineSummary",      "opening_mainline",    "openingMainline",
                           "resource_plan",        "resourcePlan",        "objective_plan",
                           "objectivePlan",        "jungle_opening_plan", "jungleOpeningPlan",
                           "jungle_mid_late_plan", "jungleMidLatePlan"};
const Keys short_profile_keys{
    "schema_version",  "schemaVersion",     "focus",           "role", "hero", "mainline_summary",
    "mainlineSummary", "strategy_overlays", "strategyOverlays"};

// What was known a moment ago lies anywhere in its document. The first spelling is the one that is kept.
const std::array<Keys, 20> runtime_keys{
    {{"statusBubble", "status_bubble"},
     {"lanePressure", "lane_pressure"},
     {"laneState", "lane_state"},
     {"botLaneState", "bot_lane_state"},
     {"healthState", "health_state", "localHealth", "local_health"},
     {"itemState", "item_state"},
     {"supportState", "support_state"},
     {"skillState", "skill_state"},
     {"objectiveStrategicEvidence", "objective_strategic_evidence"},
     {"jungleStrategicContext", "jungle_strategic_context"},
     {"jungleRuntimeEvidence", "jungle_runtime_evidence"},
     {"enemyJungleTracking", "enemy_jungle_tracking", "enemyJungleTrackingState", "enemy_jungle_tracking_state"},
     {"resourceDecision", "resource_decision"},
     {"recallWindow", "recall_window"},
     {"shopWindow", "shop_window"},
     {"resetWindow", "reset_window"},
     {"screenEvidence", "screen_evidence"},
     {"cameraEvidence", "camera_evidence", "camera"},
     {"visualModel", "visual_model"},
     {"mapSignal", "map_signal"}}};

void erase_keys(Json& object, const std::vector<std::string_view>& keys) {
    // Callers pass several spellings of one name and seldom know which is there, so a key that is
    // absent has to be harmless.
    for (std::string_view key : keys) object.erase(key);
}

// The member to change, where there is an object; else none.
Json* object_at(Json& parent, std::string_view key) {
    // Looks through the const view first and asks for the changeable member only when it holds an
    // object. The pointer leads into the parent, so it is good only until the parent's members are
    // moved or replaced.
    return std::as_const(parent)[key].is_object() ? &parent.member(key) : nullptr;
}

// Whether the excerpt is empty is asked after the support plan was added, so a source that yields
// nothing but that plan still gives an object and not null.
Json plan_excerpt(const Json& source, Keys keys) {
    if (!source.is_object()) return {};
    Json excerpt = Json::object();
    copy_meaningful_keys(excerpt, source, keys);
    add_support_early_plan(excerpt, source);
    return excerpt.empty() ? Json() : excerpt;
}

// Reads the notes from the payload and writes their summary into its context. It has to run while
// the notes are still whole: later steps shorten them, and may drop them altogether. Both
// spellings are set here; remove_repetitions takes the second one away again.
void summarize_notes(const Json& payload, Json& context) {
    const Json* notes = first_member(payload, {"coachNotes", "coach_notes"});
    const Json summary = notes ? build_coach_note_summary(*notes) : Json();
    if (summary.is_null()) return;
    for (const char* key : {"coachNoteSummary", "coach_note_summary"}) context.set(key, summary);
}

// Lifts the members of the cached document up into the evidence itself. `cached` points into
// `evidence`, so the compacted copy is made before the erasing, and `cached` isn't touched after
// it. When the cached value is no object, the evidence stays as it was.
void unfold_cached_runtime(Json& evidence) {
    const Json* cached = first_member(evidence, {"cachedRuntime", "cached_runtime"});
    const Json known = cached ? compact_cached_runtime(*cached) : Json();
    if (!known.is_object()) return;
    erase_keys(evidence, {"cachedRuntime", "cached_runtime"});
    for (const auto& [key, value] : known.members()) evidence.set(key, value);
}

// What is told in one place already needn't be told again in another, nor under the other spelling of its name.
struct Repetition {
    // The one copy that stays. Only when it is present are the others of this entry removed, so
    // nothing is lost that isn't told here.
    std::string_view told;                     // in the context
    std::vector<std::string_view> in_context;  // the copies
    // Kept apart because the names differ by place: the context's recentStatusBubble is called
    // statusBubble in the runtime evidence.
    std::vector<std::string_view> in_strategic_evidence, in_runtime_evidence;
};

std::vector<Repetition> known_repetitions() {
    const std::vector<std::string_view> tracking{"enemyJungleTracking", "enemy_jungle_tracking",
                                                 "enemyJungleTrackingState", "enemy_jungle_tracking_state"};
    // Leaves out the first spelling, which is the one told in the context. With the full list
    // there, the context would lose its own copy too.
    const std::vector<std::string_view> tracking_copies(tracking.begin() + 1, tracking.end());
    std::vector<Repetition> repetitions{
        {"objectiveState", {}, {"objectiveState", "objective_state"}, {}},
        {"teamState", {}, {"teamState", "team_state"}, {}},
        {"recentStatusBubble",
         {"recent_status_bubble"},
         {"recentStatusBubble", "recent_status_bubble"},
         {"statusBubble", "status_bubble"}},
        {"enemyJungleTracking", tracking_copies, tracking, tracking},
        {"coachNoteSummary", {"coach_note_summary"}, {}, {"coachNoteSummary", "coach_note_summary"}},
    };
    constexpr std::pair<std::string_view, std::string_view> evidence[]{
        {"objectiveStrategicEvidence", "objective_strategic_evidence"},
        {"jungleStrategicContext", "jungle_strategic_context"},
        {"questBoundTask", "quest_bound_task"},
        {"lanePressureCompact", "lane_pressure_compact"},
        {"lanePressureRollingStats", "lane_pressure_rolling_stats"}};
    // For jungleStrategicContext, say, the context loses only jungle_strategic_context, while both
    // kinds of evidence lose both spellings.
    for (const auto& [camel, snake] : evidence) repetitions.push_back({camel, {snake}, {camel, snake}, {camel, snake}});
    return repetitions;
}

// Works in two passes: it notes which facts are told, then erases their copies. The outcome
// therefore doesn't depend on the order of the table, nor on one erasure hiding what another would
// have looked for.
void remove_repetitions(Json& payload) {
    // Built once and kept. Its views point at string literals, which live as long as the program,
    // and `found` below can hold pointers into it.
    static const std::vector<Repetition> repetitions = known_repetitions();
    const Json& told = payload;
    // The mainline is itself an excerpt of the plan and the profile, so either of them being there
    // makes it a repetition.
    const bool has_plan = json_is_present(told["coachPlan"]) || json_is_present(told["coachSessionProfile"]);
    const bool has_policy = json_is_present(told["livePolicyContext"]);
    Json* context = object_at(payload, "context");
    if (!context) return;

    // All of this is found out before anything is taken away.
    std::vector<const Repetition*> found;
    for (const Repetition& each : repetitions)
        if (json_is_present(std::as_const(*context)[each.told])) found.push_back(&each);
    // Asked of the runtime evidence, not of the context: the tracking may be told there alone.
    const bool is_tracked = json_is_present(std::as_const(*context)["runtimeEvidence"]["enemyJungleTracking"]);

    Json* strategic = object_at(*context, "strategicEvidence");
    Json* runtime = object_at(*context, "runtimeEvidence");
    const auto remove = [](Json* object, const std::vector<std::string_view>& keys) {
        if (object) erase_keys(*object, keys);
    };
    if (has_plan) remove(strategic, {"mainline"});
    // Both of these are copied out of the live policy context, so they can go when that is sent as
    // a whole.
    if (has_policy)
        remove(strategic, {"tacticalIdentity", "tactical_identity", "teamPowerContext", "team_power_context"});
    for (const Repetition* each : found) {
        remove(strategic, each->in_strategic_evidence);
        remove(runtime, each->in_runtime_evidence);
    }
    // This matters when the context has no tracking of its own: the runtime evidence then keeps
    // its first spelling as the only copy. If the context does have it, the loop above has already
    // removed all four spellings from both, and nothing is left to erase here.
    if (is_tracked) {
        remove(strategic, {"enemyJungleTracking", "enemy_jungle_tracking", "enemyJungleTrackingState",
                           "enemy_jungle_tracking_state"});
        remove(runtime, {"enemy_jungle_tracking", "enemyJungleTrackingState", "enemy_jungle_tracking_state"});
    }
    // Members move when others go, so the context's own come last.
    if (has_plan) context->erase("mainline");
    for (const Repetition* each : found) erase_keys(*context, each->in_context);
}

// The second stage, for a request that is still too large. The notes go as a whole, but a summary
// made from them earlier stays in the context. Of the runtime evidence only the bulky observations
// go; other members, such as healthState or resourceDecision, remain.
void drop_heaviest_parts(Json& payload) {
    erase_keys(payload, {"coachNotes", "runtimeAuthority", "runtime_authority"});
    Json* context = object_at(payload, "context");
    if (!context) return;
    erase_keys(*context, {"matchContext", "laneAuthority"});
    if (Json* runtime = object_at(*context, "runtimeEvidence"))
        erase_keys(*runtime, {"screenEvidence", "cameraEvidence", "visualModel", "lanePressure", "laneState"});
}

std::size_t bytes_of(const Json* value) { return value ? json_text_size(*value) : 0; }

}

void compact_strategic_payload(Json& payload) {
    if (Json* context = object_at(payload, "context")) {
        summarize_notes(payload, *context);
        // `evidence` points into the context and is done with before the context as a whole is
        // replaced below. Using it after that would reach into a document that is gone.
        if (Json* evidence = object_at(*context, "runtimeEvidence")) {
            // Comes before the compaction, so that the lifted members are compacted along with the
            // rest.
            unfold_cached_runtime(*evidence);
            *evidence = compact_payload_value(*evidence);
        }
        *context = compact_payload_value(*context);
    }
    // Changes only what is there; a missing key isn't added. The new value is complete before
    // `set` puts it in the place that `value` points to.
    const auto replace = [&](std::string_view key, auto compact) {
        if (const Json* value = std::as_const(payload).find(key)) payload.set(key, compact(*value));
    };
    replace("coachPlan", compact_coach_plan);
    replace("coachSessionProfile", compact_coach_session_profile);
    replace("coachNotes", recent_strategy_history);
    payload = compact_payload_value(payload);
    // Follows the compaction, so a copy is removed only because of a value that is still there
    // afterwards.
    remove_repetitions(payload);
    // A payload of exactly 96,000 bytes passes whole; one of 96,001 goes on to lose its heaviest
    // parts. The size isn't taken again after that.
    if (bytes_of(&payload) <= largest_strategic_payload) return;
    drop_heaviest_parts(payload);
    payload = compact_payload_value(payload);
}

Json compact_coach_plan(const Json& plan) { return plan_excerpt(plan, plan_keys); }
Json compact_coach_session_profile(const Json& profile) { return plan_excerpt(profile, profile_keys); }

// Goes through the groups of spellings, and within a group takes the first spelling that finds
// something meaningful, whatever its place in the document. If only local_health is found, its
// value is stored as healthState, the first name of its group.
Json compact_cached_runtime(const Json& runtime) {
    if (!runtime.is_object()) return {};
    Json summary = Json::object();
    for (const Keys& spellings : runtime_keys)
        for (std::string_view key : spellings)
            if (const Json* found = find_meaningful_by_key(runtime, key)) {
                summary.set(*spellings.begin(), compact_meaningful_value(*found));
                break;
            }
    return compact_payload_value(summary);
}

// Takes the short lists and, unlike plan_excerpt, adds no support plan. An excerpt without members
// is left out, so with neither plan nor profile the result is an empty object, not null.
Json mini_coach_plan_context(const Json& plan, const Json& profile) {
    Json context = Json::object();
    const auto add = [&](std::string_view name, const Json& source, Keys keys) {
        Json excerpt = Json::object();
        copy_meaningful_keys(excerpt, source, keys);
        if (!excerpt.empty()) context.set(name, std::move(excerpt));
    };
    add("coachPlan", plan, short_plan_keys);
    add("coachSessionProfile", profile, short_profile_keys);
    return context;
}

// The source is looked for in `match` within the match context first, then in the match context
// itself, and is "official_in_game" when neither has one. A missing lane authority gets the same
// word, so the backend finds both members in any case.
Json lane_authority_context(const Json& client_context) {
    const Json& match = client_context["matchContext"];
    const Json* authority = client_context.find("laneAuthority");
    const Json* source = match["match"].find("source");
    if (!source) source = match.find("source");
    const Json official("official_in_game");

    Json described = Json::object({{"match", Json::object({{"source", source ? *source : official}})}});
    // Either spelling is read, but the member is written as schemaVersion.
    if (const Json* schema = first_member(match, {"schemaVersion", "schema_version"});
        schema && json_is_present(*schema))
        described.set("schemaVersion", *schema);
    return Json::object({{"laneAuthority", authority ? *authority : official}, {"matchContext", std::move(described)}});
}

Json first_ten_players(const Json& players) {
    Json entries = Json::array();
    // The limit is applied before the entries are compacted. Of twelve players the last two aren't
    // looked at, and if one of the first ten gives no entry, nine come back. The minimum is needed
    // because `first` may not ask for more than the list holds.
    for (const Json& player : players.items().first(std::min(players.size(), most_players)))
        if (auto entry = compact_player_entry(player)) entries.push(*std::move(entry));
    return entries;
}

Json recent_strategy_history(const Json& notes) {
    // A copy, since the trimming works in place and the caller's notes must stay as they are.
    std::vector<Json> history(notes.items().begin(), notes.items().end());
    bridge::trim_coach_note_history(history, history_limit);
    return history;
}

// The sizes overlap and must not be added up: the runtime evidence is counted again in the
// context, and the context, plan and profile again in the payload.
StrategicTipSizes strategic_tip_payload_sizes(const Json& payload) {
    const Json* context = payload.find("context");
    return {.payload = bytes_of(&payload),
            .context = bytes_of(context),
            .runtime_evidence = context ? bytes_of(context->find("runtimeEvidence")) : 0,
            .coach_plan = bytes_of(payload.find("coachPlan")),
            .coach_session_profile = bytes_of(payload.find("coachSessionProfile"))};
}

RealtimeTipSizes realtime_tip_payload_sizes(const Json& payload) {
    return {.payload = bytes_of(&payload),
            .context = bytes_of(payload.find("context")),
            .live_policy_context = bytes_of(payload.find("livePolicyContext"))};
}

std::optional<bool> read_provider_attempted(const Json& answer) { return answer["providerAttempted"].as_bool(); }

}
