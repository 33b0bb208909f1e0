#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json_conversions.hpp"

// Readers for a status: the document in which an evaluator says how the player's situation is judged. Its bubble
// ("tarnivel_status_bubble_v1") is what the player sees.
namespace tarnivel::coach {

const Json& status_bubble_of(const Json& status);  // null when there is none
Json* changeable_status_bubble(Json& status);
std::string_view status_state_key(const Json& status);

// The role's decision among a bubble's evidence; null when there is none.
const Json& role_decision_of(const Json& evidence);

// Whether a bubble is about a support's situation
bool is_support_status_record(const Json& bubble);

// Whether a decision is about a chance that an outnumbered or absent opponent opens
inline bool is_push_opportunity_key(std::string_view candidate_action) {
    return candidate_action == "bot_numbers_press" || candidate_action == "opponent_dead_push";
}

// What the status lights and the jungle's evaluators keep of a bubble, to compare the next one with
struct StatusLightEntry {
    std::shared_ptr<const Json> shared_bubble;
    std::uint64_t taken_at_ms = 0;
    double game_time = 0;
    std::string tone, label, short_text, state_key;
    std::string_view action;
    std::string_view lane;  // empty when the state isn't about one
    std::string verification_outcome;

    const Json& bubble() const;  // null when there was none
};
// None for a bubble without a state.
std::optional<StatusLightEntry> build_status_light_entry(const Json& bubble, std::uint64_t now_ms, double game_time);
std::optional<StatusLightEntry> share_status_light_entry(std::shared_ptr<const Json> bubble, std::uint64_t now_ms,
                                                         double game_time);  // without a copy
Json build_status_light_payload(const StatusLightEntry& entry);

std::string_view gank_action_of_state_key(std::string_view state_key);  // "gank_commit", …; "unknown"
bool is_gank_action(std::string_view action);                           // of those, one that sends him to a lane
std::string_view detect_lane_in_text(std::string_view text);            // "top", "mid" or "bot"; else empty

}
