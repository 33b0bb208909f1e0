/*
 * Turns a guidance card into a note, and trims notes and statuses down to what is kept. For a
 * strategy, build_delivered_strategy_note first works out what was asked for, has build_coach_note
 * make the note, and then attaches the strategy to it. build_coach_note ends in
 * normalize_coach_note, which prepare_display_record also uses for a note that sits inside a
 * status. build_coach_note_summary goes through a list of finished notes from its end and
 * condenses it into counts, a few short entries and one delivered strategy.
 */
#include "coach/guidance/coach_note.hpp"
#include <ranges>
#include "base/core/json_spellings.hpp"
#include "base/game/coach_payload.hpp"
#include "base/game/match_fields.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/runtime_evidence.hpp"

namespace tarnivel::coach {

namespace {

// The allowlist of normalize_coach_note: a field that isn't named here is dropped there, so a new
// field of a note has to be added in each spelling it may arrive in. The spellings are looked up
// one by one and not merged, so a note keeps the ones it came with. The status bubble isn't
// listed, because it is copied separately.
constexpr std::string_view note_keys[] = {"schema_version",
                                          "schemaVersion",
                                          "note_id",
                                          "noteId",
                                          "id",
                                          "trigger",
                                          "trigger_id",
                                          "triggerId",
                                          "surface",
                                          "mainlinePhase",
                                          "mainline_phase",
                                          "gameTime",
                                          "game_time",
                                          "gameTimeSec",
                                          "game_time_sec",
                                          "text",
                                          "message",
                                          "speech_text",
                                          "speechText",
                                          "speech_enabled",
                                          "speechEnabled",
                                          "source",
                                          "displayed",
                                          "deliveredStrategy",
                                          "confidence_score",
                                          "confidenceScore",
                                          "confidence_mode",
                                          "confidenceMode",
                                          "outcome",
                                          "resolved_outcome",
                                          "resolvedOutcome",
                                          "boundTaskId",
                                          "bound_task_id",
                                          "boundTaskName",
                                          "bound_task_name",
                                          "scene_id",
                                          "sceneId",
                                          "snapshot_refs",
                                          "snapshotRefs",
                                          "condition_evidence",
                                          "conditionEvidence",
                                          "evidence",
                                          "live_decision",
                                          "liveDecision",
                                          "live_decision_id",
                                          "liveDecisionId",
                                          "jungle_decision_event_log",
                                          "jungleDecisionEventLog",
                                          "recordedAt",
                                          "recorded_at"};

// Null when none of the places has a text that says something. It is kept as it stands.
Json first_text(std::initializer_list<std::pair<const Json*, Keys>> places) {
    // The place counts for more than the key: all keys are tried in one place before the next
    // place is looked at.
    for (const auto& [place, keys] : places)
        for (std::string_view key : keys)
            if (const Json& value = (*place)[key]; value.is_text() && json_is_present(value)) return value;
    return {};
}

// Zero is a valid answer, and a number written as text is passed over. Null when nothing fits.
Json first_number(std::initializer_list<const Json*> places, Keys keys) {
    for (const Json* place : places)
        for (std::string_view key : keys)
            if ((*place)[key].is_number()) return (*place)[key];
    return {};
}

// The first bubble that is an object, by the order of the keys. Without one, the result refers to
// a static null value, so that callers can look fields up in it without a check and the reference
// stays valid after the return.
const Json& strategy_bubble(const Json& card) {
    static const Json none;
    for (const char* key : {"nodeBubble", "node_bubble", "jungleStrategyBubble", "jungle_strategy_bubble",
                            "adcNodeBubble", "adc_node_bubble"})
        if (card[key].is_object()) return card[key];
    return none;
}

// Null when the strategy asks for nothing.
Json delivered_strategy(const Json& card, std::string_view trigger) {
    const Json& strategy = first_present_key(card, {"strategyDecision", "strategy_decision"});
    const Json& bubble = strategy_bubble(card);
    // The bubble goes first for the action, while add_text below asks the strategy first for the
    // other fields. With "A" as the bubble's action and "B" as the strategy's conclusion, the
    // action is "A". The card's general texts count only when neither of them has one.
    Json action = first_text({{&bubble, {"action"}},
                              {&strategy, {"action", "conclusion"}},
                              {&card, {"action", "primaryTip", "primary_tip", "coachVoice", "coach_voice", "text"}}});
    if (action.is_null()) return {};

    Json delivered = Json::object({{"action", std::move(action)}});
    // Leaves a field out when its value is null, so that an absent key is the one sign of
    // something unknown. build_delivered_strategy_note relies on this when it looks for the time.
    const auto add = [&](std::string_view key, Json value) {
        if (!value.is_null()) delivered.set(key, std::move(value));
    };
    const auto add_text = [&](std::string_view key, Keys keys) {
        add(key, first_text({{&strategy, keys}, {&bubble, keys}, {&card, keys}}));
    };
    add_text("target", {"target"});
    add_text("trigger", {"trigger"});
    add_text("boundTaskId", {"boundTaskId", "bound_task_id"});
    add_text("objective", {"objective", "targetObjective", "target_objective"});
    // The caller's trigger is the last resort, after the strategy, the bubble and the card.
    if (!trigger.empty()) set_if_missing(delivered, "trigger", trigger);
    // The time is taken from the card first, but the expiry from the strategy first.
    add("gameTime", first_number({&card, &strategy}, {"gameTime", "game_time"}));
    add("expiresAtGameTime", first_number({&strategy, &card}, {"expiresAtGameTime", "expires_at_game_time"}));
    return delivered;
}

std::string shorten_note_text(std::string_view text, std::size_t limit) {
    text = trim(text);
    // The limit doesn't count the ellipsis: a text of 81 characters with a limit of 80 becomes 80
    // characters and "…", while one of exactly 80 stays as it is. Trimming comes first, so that
    // spaces at the ends neither use up the limit nor cause an ellipsis.
    const std::string_view shown = first_characters(text, limit);
    return std::string(shown) + (shown.size() < text.size() ? "…" : "");
}

Json brief_entry(const Json& note) {
    constexpr std::size_t longest_text = 80;
    return Json::object(
        {{"trigger", text_of(note["trigger"])},
         {"gameTime", first_present_key(note, {"gameTime", "game_time"})},
         {"source", text_of(note["source"])},
         {"text", shorten_note_text(text_of(first_present_key(note, {"text", "message"})), longest_text)}});
}

}

std::optional<Json> build_coach_note(const Json& card, std::string_view trigger, std::uint64_t now_ms) {
    const Json& own = first_present_key(card, {"coachNote", "coach_note"});
    // The text of the card's own note wins over the card's tip. The tip is used when that text is
    // absent or blank, and without either there is no note.
    std::string_view text = trim(text_of(first_present_key(own, {"message", "text"})));
    if (text.empty()) text = json_first_string(card, {"primaryTip", "primary_tip", "text"});
    if (text.empty()) return {};
    const std::string_view own_trigger = json_first_string(card, {"trigger"});
    const std::string_view source = json_first_string(card, {"guidanceSource", "guidance_source", "source"});

    // A note that the card brings along is copied and only completed, so the card stays unchanged.
    // The schema, phase and time are filled in here just for a new note; an existing one that
    // lacks them doesn't get them from the card.
    Json note = own.is_object()
                    ? own
                    : Json::object({{"schema_version", "coach_note_v1"},
                                    {"mainlinePhase", first_present_key(card, {"mainlinePhase", "mainline_phase"})},
                                    {"gameTime", first_present_key(card, {"gameTime", "game_time"})}});
    set_if_missing(note, "trigger", own_trigger.empty() ? trigger : own_trigger);
    // A note that had only a "message" gets the same text, trimmed, as "text" too.
    set_if_missing(note, "text", text);
    set_if_missing(note, "source", source.empty() ? "realtime_tip" : source);
    set_if_missing(note, "displayed", true);
    set_if_missing(note, "recordedAt", now_ms);
    // Comes last, so that the fields just added and those the card's note brought along pass
    // through the same filter.
    normalize_coach_note(note);
    return note;
}

std::optional<Json> build_delivered_strategy_note(const Json& card, std::string_view trigger, std::uint64_t now_ms) {
    if (!should_display_tip(card) || card["show"].as_bool() == false) return {};
    // Worked out before the note, because a strategy without an action needs none.
    Json delivered = delivered_strategy(card, trigger);
    auto note = delivered.is_null() ? std::nullopt : build_coach_note(card, trigger, now_ms);
    if (!note) return {};
    // Set outright, unlike in build_coach_note: a note that came with another value for this has
    // to say that it was shown.
    note->set("displayed", true);
    // The strategy's time replaces the note's, so that both agree. It has to be read before the
    // strategy is moved away below.
    if (const Json* game_time = delivered.find("gameTime")) note->set("gameTime", *game_time);
    // Added after build_coach_note has normalized the note, so the strategy isn't compacted along
    // with it here.
    note->set("deliveredStrategy", std::move(delivered));
    return note;
}

// Filters an object by note_keys and then compacts it. Anything else skips the filter and is only
// compacted.
void normalize_coach_note(Json& note) {
    if (note.is_object()) {
        Json kept = Json::object();
        for (std::string_view key : note_keys)
            if (const Json* value = std::as_const(note).find(key)) kept.set(key, *value);
        // Whichever spelling is there is stored under both, so readers of either one find the
        // bubble. The pointer leads into the old note, so the copy must be made before the note is
        // replaced below.
        if (const Json* bubble = first_member(note, {"statusBubble", "status_bubble"}))
            for (const char* key : {"statusBubble", "status_bubble"}) kept.set(key, *bubble);
        note = std::move(kept);
    }
    note = compact_coach_payload(note);
}

void prepare_display_record(Json& status) {
    const Json* own = first_member(status, {"coachNote", "coach_note"});
    std::optional<Json> note;
    // The note is copied out first, because the pointer leads into the status, which is replaced
    // on the next line.
    if (own) normalize_coach_note(note.emplace(*own));
    status = compact_coach_payload(status);
    if (!note || !status.is_object()) return;
    // The separately normalized note overwrites what compacting the status left of it, under both
    // spellings. A status that had no note gets none.
    for (const char* key : {"coachNote", "coach_note"}) status.set(key, *note);
}

// The note is wrapped under "coachNote", the key under which a status carries it too.
void publish_coach_note_evidence(bridge::BridgeState& state, const Json& note) {
    bridge::ingest_runtime_evidence(state, Json::object({{"coachNote", note}}), "realtime_runtime_note");
}

Json build_coach_note_summary(const Json& notes) {
    constexpr std::size_t longest_list = 3;
    constexpr std::string_view schema = "coach_note_summary_v1";
    if (!notes.is_array() || notes.empty()) return {};

    Json by_trigger = Json::object(), latest = Json::array(), delivered;
    // From the end of the list to its start, so that the last notes come first in "latest" and the
    // last strategy is found first.
    for (const Json& note : notes.items() | std::views::reverse) {
        if (!note.is_object()) continue;
        std::string_view trigger = json_first_string(note, {"trigger"});
        if (trigger.empty()) trigger = "unknown";
        // A trigger not met before counts from 0: notes with the triggers a, b and a give {"a": 2,
        // "b": 1}.
        by_trigger.set(trigger, std::as_const(by_trigger)[trigger].as_i64().value_or(0) + 1);
        if (latest.size() < longest_list) latest.push(brief_entry(note));
        // The search goes on past the three listed notes until one yields a delivery, so the
        // strategy may belong to a note that "latest" doesn't show.
        if (delivered.is_null()) delivered = bridge::coach_note_delivery_json(note);
    }
    // The total is the length of the list. Entries that aren't objects are included in it but have
    // no trigger, so the counts by trigger can add up to less.
    Json summary = Json::object({{"schemaVersion", schema},
                                 {"schema_version", schema},
                                 {"totalCount", notes.size()},
                                 {"total_count", notes.size()},
                                 {"byTrigger", by_trigger},
                                 {"by_trigger", by_trigger},
                                 {"latest", std::move(latest)}});
    if (!delivered.is_null()) summary.set("latestDeliveredStrategy", std::move(delivered));
    return summary;
}

}
