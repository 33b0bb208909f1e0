#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/map_geometry.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

enum class Answer : std::uint8_t { no, yes, unknown };
inline Answer answer_of(std::optional<bool> known) {
    return !known ? Answer::unknown : *known ? Answer::yes : Answer::no;
}
inline Answer opposite(Answer answer) { return answer == Answer::unknown ? answer : answer_of(answer == Answer::no); }
inline Json answer_json(Answer answer) { return answer == Answer::unknown ? Json() : Json(answer == Answer::yes); }

// One of the player's team as the screen and the game show him
struct TeammateState {
    std::optional<double> exact_distance;  // map units
    std::optional<double> estimated_distance;
    std::optional<double> hp_ratio;
    std::string champion_key;
    MatchRole lane = MatchRole::unknown;
    Answer alive = Answer::unknown;
    Answer mana_ok = Answer::unknown;
    Answer ultimate_ready = Answer::unknown;
};

// Conditions of one action, each with its answer. What isn't connected hasn't been observed at all.
struct ActionConditionGroup {
    std::vector<std::pair<std::string_view, Answer>> conditions;
    bool connected = false;
};

// The only enemy nearby
struct OpponentSummary {
    std::optional<std::uint64_t> level;
    std::optional<double> hp_ratio;
    std::optional<std::uint64_t> completed_items;
    std::string champion_key;
};

// All four players of the bottom lane are in it, and the two enemies within reach.
struct BottomLaneContact {
    std::optional<double> partner_distance;
    std::array<std::string, 4> champion_keys;  // own ADC and support, then the enemies'
    double enemy_adc_distance = 0, enemy_support_distance = 0;
    double reach = 0;
};

struct JunglerProjection {
    std::string side;  // "upper", "mid" or "lower"
    double confidence = 0;
};
enum class EnemyJungler : std::uint8_t { dead, near, far, unknown };

inline constexpr double near_distance = 2200;  // map units; who is nearer takes part in a fight

// What is known of the player's surroundings in one frame, or by the game's own word alone. The role evaluators judge
// by it alone. Champions are named as the game names them.
struct TopStatusEvidence {
    MatchRole role = MatchRole::unknown;
    std::string game_key;
    std::string source_frame_id;
    std::uint64_t observed_at_ms = 0, fresh_for_ms = 0;
    double game_time = 0;
    std::vector<std::string> sources;  // for the records of what a decision rests on
    bool visual_source = false;        // false when it was made without the screen

    // The player
    std::string self_champion_key;
    std::optional<double> self_hp_ratio;
    std::optional<std::uint64_t> self_level, self_completed_items;
    Answer self_mana_ok = Answer::unknown;
    Json self_item_mechanics;
    bool self_has_teleport = false;
    bool recall_local_ok = false;
    std::optional<MapPoint> self_position;
    std::string self_lane_region;  // the lane that he stands in, else empty
    bool off_lane_zone = false;
    Answer overextended = Answer::unknown;

    // His opponents
    std::optional<OpponentSummary> opponent;
    Json opponent_item_mechanics;
    std::string_view opponent_health_source;  // "explicit_identity", "camera_duel_health_v1" or "unavailable"
    Answer opponent_in_reach = Answer::unknown;
    std::vector<std::uint64_t> enemy_laner_levels;  // empty unless all are known
    bool enemy_laner_respawning_soon = false;
    std::optional<BottomLaneContact> bottom_lane_contact;
    Json ally_adc_item_mechanics, enemy_adc_item_mechanics;
    bool duel_window = false;

    // Who is near, and who may be
    std::vector<TeammateState> teammates;
    std::size_t near_ally_count = 0, estimated_near_ally_count = 0, near_enemy_count = 0;
    bool any_ready_near_ally = false, all_near_allies_ready = false;
    bool outnumbered_near_allies = false;
    bool enemies_all_located = false;
    bool local_threat = false;
    EnemyJungler enemy_jungler = EnemyJungler::unknown;
    std::optional<JunglerProjection> enemy_jungler_projection;
    bool support_needed = false;  // in a fight elsewhere

    // The lane's minions, what lies in the dark, and the next great monster
    std::optional<double> wave_balance;  // own minions less the enemy's
    bool lane_minions_seen = false;
    Answer wave_leave_status = Answer::unknown;
    Answer wave_hp_mass_ok = Answer::unknown;
    Answer forward_dark_zone = Answer::unknown;
    Answer safe_sidewave = Answer::unknown;
    std::string objective_key;  // empty when none is known
    bool near_objective_pit = false, ready_ally_near_objective = false;

    ActionConditionGroup chase_conditions, dive_conditions, skill_window_conditions, teleport_conditions;
};

inline const Json no_record;

// What the evaluators of a role are given besides their own memory
struct RoleView {
    const TickView& tick;
    const Json& visual_evidence;
    const Json& enemy_jungle_tracking;
    std::string_view objective_key;               // of the great monster that comes next; empty when none is near
    const TopStatusEvidence* evidence = nullptr;  // none without a fresh frame
    const Json& quest_plan = no_record;           // brings what is known of the match-up
    const Json& lane_state = no_record;           // who plays which lane in what shape: "live_champion_state_v1"
    const Json& live_context = no_record;         // what pages and tools have told of the match lately
    const StatusLightEntry* last_gank_light = nullptr;
    const Json& coach_plan = no_record;  // the backend's, for a jungler
    std::string_view objective_label;    // names that monster to the player
};

// None without a fresh frame that shows the player in his role.
std::optional<TopStatusEvidence> build_top_status_evidence(const RoleView& view);
// By the game's own word alone, for a player who could do with going home
std::optional<TopStatusEvidence> build_official_status_evidence(const TickView& tick);

// Where the minimap shows the player in a fresh frame; none unless that is sure.
std::optional<MapPoint> self_status_position(const RoleView& view);

// Whether the minions that were counted in a lane are healthy enough to matter, in this very frame.
bool wave_hp_mass_confirms(const Json& visual_evidence, std::string_view lane, std::string_view source_frame_id,
                           std::uint64_t now_ms);

struct SelfReadiness {
    std::optional<double> hp_ratio;
    Answer resource = Answer::unknown;
};
SelfReadiness own_readiness(const LiveMatch& match);

}
