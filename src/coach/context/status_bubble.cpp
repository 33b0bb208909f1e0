/*
 * Finds the bubble inside a status and condenses it to a StatusLightEntry, from which a flat
 * payload can be built. Fields are looked for in camel case first and in snake case second, and
 * the payload writes several of them under both spellings. The state key carries the most weight:
 * a bubble without one gives no entry, and the entry's action and lane are worked out from its
 * text alone. The entry also holds on to the bubble itself, because the payload takes a few fields
 * straight from there.
 */
#include "coach/context/status_bubble.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

// Both views point at literals, so an action taken from a rule outlives the state key it was found
// for. StatusLightEntry relies on this when it keeps the action as a view.
struct ActionRule {
    std::string_view start, action;
};
// The first that fits decides.
constexpr ActionRule by_start[] = {
    {"top_status_", "top_action"},
    {"gank_window_pending", "gank_verify"},
    {"gank_window_rescue_pending", "gank_verify"},
    {"gank_window_go", "gank_commit"},
    {"gank_window_map_go", "gank_commit"},
    {"gank_window_rescue_go", "gank_commit"},
    {"gank_window_counter", "countergank"},
    {"gank_window_skip", "gank_skip"},
};
// Here `start` holds the whole key: "low_health" gives "survival", but "low_health_mid" fits
// nothing and ends as "unknown".
constexpr ActionRule by_whole_text[] = {
    {"low_health", "survival"},
    {"objective_resource_risk", "objective_risk"},
    {"objective_resource_skip", "objective_skip"},
    {"objective_resource_verify", "objective_verify"},
    {"objective_resource_commit", "objective_commit"},
};

// When both spellings are there the camel-case one wins, even if it holds no object; the other
// isn't tried then.
std::string_view bubble_key(const Json& status) {
    return status.contains("statusBubble") ? "statusBubble" : "status_bubble";
}

}

// The result refers into the status, or to one null that all calls share, so it must not be kept
// longer than the status.
const Json& status_bubble_of(const Json& status) {
    static const Json none;
    const Json& bubble = status[bubble_key(status)];
    return bubble.is_object() ? bubble : none;
}

// Asks the reader first, so that a pointer is handed out only when an object stands there. Both
// steps use bubble_key() and therefore mean the same field.
Json* changeable_status_bubble(Json& status) {
    if (status_bubble_of(status).is_null()) return nullptr;
    return &status.member(bubble_key(status));
}

std::string_view status_state_key(const Json& status) {
    return json_first_string(status_bubble_of(status), {"stateKey", "state_key"});
}

// "roleDecision" goes before "topDecision", and a value that isn't an object counts as absent.
const Json& role_decision_of(const Json& evidence) {
    const Json& decision = evidence["roleDecision"];
    if (decision.is_object()) return decision;
    static const Json none;
    return evidence["topDecision"].is_object() ? evidence["topDecision"] : none;
}

// One sign is enough, and a role other than support doesn't end the search: the source, the schema
// or the state can still say yes.
bool is_support_status_record(const Json& bubble) {
    if (normalize_role(json_first_string(bubble, {"role", "focusRole", "focus_role"})) == "SUPPORT") return true;
    if (ascii_lower(json_first_string(bubble, {"source"})).contains("support") ||
        ascii_lower(json_first_string(bubble, {"schemaVersion", "schema_version"})).contains("support_status"))
        return true;
    // States without the "support_" prefix must match as a whole. "low_health" is among them, so a
    // bubble with that state counts as a support's whatever its role.
    const std::string state = ascii_lower(json_first_string(bubble, {"stateKey", "state_key", "state"}));
    return state.starts_with("support_") ||
           one_of(state, {"low_health", "lane_stable", "roam_prepare", "adc_lane_risk", "roam_window_go",
                          "objective_prepare", "bot_side_roam_risk", "objective_with_lane", "river_facecheck_risk",
                          "overriver_clear_map_risk", "overriver_inferred_jungle_risk"});
}

std::string_view gank_action_of_state_key(std::string_view state_key) {
    // Starts are tried before whole texts. "gank_window_go_mid" fits "gank_window_go" and gives
    // "gank_commit"; what follows the start plays no part.
    for (const ActionRule& rule : by_start)
        if (state_key.starts_with(rule.start)) return rule.action;
    const auto whole = std::ranges::find(by_whole_text, state_key, &ActionRule::start);
    return whole == std::end(by_whole_text) ? "unknown" : whole->action;
}

bool is_gank_action(std::string_view action) { return one_of(action, {"gank_verify", "gank_commit", "countergank"}); }

// The lane must end the text or stand between underscores: "gank_window_go_mid" gives "mid", while
// "top_status_recall" gives nothing, as no underscore precedes "top". With several lanes in the
// text, top goes before mid and mid before bot, wherever they stand.
std::string_view detect_lane_in_text(std::string_view text) {
    for (std::string_view lane : {"top", "mid", "bot"})
        if (text.ends_with(lane) || text.contains("_" + std::string(lane) + "_")) return lane;
    return {};
}

const Json& StatusLightEntry::bubble() const {
    static const Json none;
    return shared_bubble ? *shared_bubble : none;
}

std::optional<StatusLightEntry> build_status_light_entry(const Json& bubble, std::uint64_t now_ms, double game_time) {
    return share_status_light_entry(std::make_shared<const Json>(bubble), now_ms, game_time);
}

// The pointer must not be null, since it is dereferenced at once.
std::optional<StatusLightEntry> share_status_light_entry(std::shared_ptr<const Json> shared, std::uint64_t now_ms,
                                                         double game_time) {
    const Json& bubble = *shared;
    const std::string_view state_key = json_first_string(bubble, {"stateKey", "state_key"});
    if (state_key.empty()) return {};
    const Json* outcome = first_member(bubble["evidence"], {"verificationOutcome", "verification_outcome"});
    // The pointer is moved away first, yet `bubble` and `state_key` stay usable below: the entry
    // now owns the same document, and moving a shared_ptr doesn't move what it points to.
    return StatusLightEntry{.shared_bubble = std::move(shared),
                            .taken_at_ms = now_ms,
                            .game_time = game_time,
                            .tone = std::string(json_first_string(bubble, {"tone"})),
                            .label = std::string(json_first_string(bubble, {"label"})),
                            .short_text = std::string(json_first_string(bubble, {"short"})),
                            .state_key = std::string(state_key),
                            .action = gank_action_of_state_key(state_key),
                            .lane = detect_lane_in_text(state_key),
                            .verification_outcome = std::string(outcome ? outcome->as_text().value_or("") : "")};
}

// copyId, situation and options have no field of their own in the entry, so they come from the
// kept bubble; the action goes out as "kind".
Json build_status_light_payload(const StatusLightEntry& entry) {
    const Json& bubble = entry.bubble();
    return Json::object({{"tone", entry.tone},
                         {"copyId", bubble["copyId"]},
                         {"situation", bubble["situation"]},
                         {"options", bubble["options"]},
                         {"label", entry.label},
                         {"short", entry.short_text},
                         {"stateKey", entry.state_key},
                         {"state_key", entry.state_key},
                         {"kind", entry.action},
                         {"lane", text_or_null(entry.lane)},
                         {"gameTime", entry.game_time},
                         {"game_time", entry.game_time},
                         {"atMs", entry.taken_at_ms},
                         {"at_ms", entry.taken_at_ms},
                         {"verificationOutcome", text_or_null(entry.verification_outcome)},
                         {"verification_outcome", text_or_null(entry.verification_outcome)}});
}

}
