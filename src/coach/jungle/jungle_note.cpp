/*
 * Builds the coach note that explains a jungler's status, with a record of the decision embedded
 * in it. build_jungle_window_coach_note first checks that there is something to say, then forms
 * the message and the id, and last attaches the condition evidence and the decision event. Both
 * attachments start from the same grounds, so they can't differ on the shared facts. The event
 * carries the note's id as its own, which lets the two be matched.
 */
#include "coach/jungle/jungle_note.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/status_bubble.hpp"

namespace tarnivel::coach {

namespace {

// The first two tests match a prefix, so "gank_window_top" is a gank_countergank_window, while
// "low_health" has to match whole. Whatever is left, "low_health_x" for example, becomes the
// general jungle_status_window.
std::string_view kind_of(std::string_view state_key) {
    return state_key.starts_with("gank_window")          ? "gank_countergank_window"
           : state_key.starts_with("objective_resource") ? "objective_window"
           : state_key == "low_health"                   ? "survival_window"
                                                         : "jungle_status_window";
}

// What the note and the record of the decision both tell
Json grounds_json(const JungleStatusGrounds& status) {
    return Json::object({{"display_label", status.label},
                         {"display_short", status.short_text},
                         {"gank_window", status.gank_window},
                         {"low_hp_rescue_window", status.rescue_window},
                         {"resource_decision", status.resource_decision},
                         {"selected_candidate_type", status.candidate_type},
                         {"suppressed_candidates", status.suppressed},
                         {"verification_outcome", text_or_null(status.verification_outcome)},
                         {"previous_status", status.previous_status}});
}

Json condition_evidence(const JungleStatusGrounds& status) {
    Json evidence = grounds_json(status);
    // decision_event derives its event_type from the same function, so a new kind added to kind_of
    // shows up in both documents alike.
    evidence.set("kind", kind_of(status.state_key));
    evidence.set("state_key", status.state_key);
    evidence.set("objective_key", text_or_null(status.objective_key));
    evidence.set("objective_label", text_or_null(status.objective_label));
    return evidence;
}

Json decision_event(const JungleStatusGrounds& status, std::string_view note_id) {
    Json event = grounds_json(status);
    event.set("schema_version", "jungle_decision_event_v1");
    event.set("event_id", note_id);
    event.set("event_type", kind_of(status.state_key));
    event.set("phase", status.phase);
    event.set("game_time", status.game_time);
    event.set("trigger", "jungle_status");
    event.set("decision_source", "local_runtime_status");
    event.set("display_state", status.state_key);
    event.set(
        "postgame_review",
        Json::object({{"review_questions", Json::array({"当时状态灯的证据是否足够支撑这个动作？",
                                                        "状态变化后是否及时回到营地、抓人、反蹲或资源节奏？"})}}));
    return event;
}

}

// Returns null when the state key is blank, or when label and short text are both blank. One of
// the two texts is enough for a note.
Json build_jungle_window_coach_note(const JungleStatusGrounds& status) {
    constexpr double same_note_sec = 15;
    const std::string_view label = trim(status.label), options = trim(status.short_text);
    if (trim(status.state_key).empty() || (label.empty() && options.empty())) return {};
    // The slash appears only between two texts: "A" and "B" give "A / B", while "A" alone stays
    // "A".
    const std::string message = fmt::format("{}{}{}", label, label.empty() || options.empty() ? "" : " / ", options);
    // The game time is cut into fixed slots of 15 seconds, so a status that repeats within a slot
    // gets the same id. For low_health, 604 and 614 both give "jungle_status:low_health:40", and
    // 615 gives 41. The slots don't start with the status, so two notes a second apart can still
    // have different ids.
    const std::string id =
        fmt::format("jungle_status:{}:{}", status.state_key, rounded_i64(std::floor(status.game_time / same_note_sec)));
    Json note = in_both_spellings(
        {{"gameTime", status.game_time}, {"mainlinePhase", status.phase}, {"priorityKey", status.priority_key}});
    note.set("schema_version", "coach_note_v1");
    note.set("note_id", id);
    note.set("message", message);
    note.set("text", message);
    note.set("trigger", "jungle_status");
    note.set("trigger_id", "jungle_status");
    note.set("source", "runtime_status_rule");
    note.set("displayed", true);
    note.set("condition_evidence", condition_evidence(status));
    note.set("jungle_decision_event_log", decision_event(status, id));
    return note;
}

}
