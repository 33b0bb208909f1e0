#pragma once
#include "coach/lanes/status_scene.hpp"

// What the whole map says to the player: where the enemies are, and whether he is wanted elsewhere.
namespace tarnivel::coach {

struct EnemyRoster {
    bool is_distinct = false;   // five, and each by champions' names that nobody else has
    std::size_t unlocated = 0;  // who could be anywhere
};
EnemyRoster see_enemies(const StatusScene& scene);

// By his own icon alone
EnemyJungler enemy_jungler_state(const StatusScene& scene);
// By what the coach remembers of him, too
bool fresh_enemy_jungler_sighting_near(const Json& tracking, const StatusScene& scene, double game_time);
bool enemy_jungler_near_self(const Json& tracking, const StatusScene& scene, double game_time);

// A fight that others are in, too far away to see
bool remote_fight_needs_support(const StatusScene& scene);

// An icon nearby of which nobody knows whose it is, or one without a place
bool unidentified_marker_near(const StatusScene& scene);

std::optional<MapPoint> objective_pit(std::string_view objective_key);  // "dragon:300"

bool enemy_laner_respawning_soon(MatchRole role, const LiveMatch& match);
std::vector<std::uint64_t> enemy_laner_levels(MatchRole role, const LiveMatch& match);

// None unless all four players of the bottom lane are in it, and the enemies within reach.
std::optional<BottomLaneContact> bottom_lane_contact(const StatusScene& scene);
// How far a champion's attack reaches, with a step
std::optional<double> attack_reach(const LiveMatch& match);

}
