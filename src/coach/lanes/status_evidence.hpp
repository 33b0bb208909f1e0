#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

enum class Answer : std::uint8_t { no, yes, unknown };

// One of the player's team as the screen and the game show him
struct TeammateState {
    std::optional<double> exact_distance;  // map units
    std::optional<double> estimated_distance;
    std::optional<double> hp_ratio;
    std::string champion_key;
    std::string lane;  // "TOP" … "SUPPORT"
    Answer alive = Answer::unknown;
    Answer mana_ok = Answer::unknown;
    Answer ultimate_ready = Answer::unknown;
};

// What is known of the player's surroundings in one frame. The role evaluators judge by it alone.
struct TopStatusEvidence {
    std::string role;
    std::string game_key;
    std::string source_frame_id;
    std::uint64_t observed_at_ms = 0, fresh_for_ms = 0;
    std::vector<TeammateState> teammates;
    std::vector<std::string> sources;  // for the records of what a decision rests on
    bool visual_source = false;        // false when it was made without the screen
    bool local_threat = false;
    bool off_lane_zone = false;
    bool near_objective_pit = false;
    bool any_ready_near_ally = false;
    bool outnumbered_near_allies = false;
    Answer forward_dark_zone = Answer::unknown;
    Answer overextended = Answer::unknown;
};

// What the evaluators of a role are given besides their own memory
struct RoleView {
    const TickView& tick;
    const Json& active_player;
    const Json& visual_evidence;
    const Json& enemy_jungle_tracking;
    std::string_view objective_key;               // of the great monster that comes next; empty when none is near
    const TopStatusEvidence* evidence = nullptr;  // none without a fresh frame
};

std::optional<TopStatusEvidence> build_top_status_evidence(const RoleView& view);

// Whether the minions that were counted in a lane are healthy enough to matter, in this very frame.
bool wave_hp_mass_confirms(const Json& visual_evidence, std::string_view lane, std::string_view source_frame_id,
                           std::uint64_t now_ms);

struct SelfReadiness {
    std::optional<double> hp_ratio;
    Answer resource = Answer::unknown;
};
SelfReadiness active_player_mana(const Json& snapshot, const Json& active_player);

}
