#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

// What is known of champions as parts of a team: at which range they fight, what they are good at, when they are
// strong.
namespace tarnivel {

// {range, tags, reviewed, phases, phasesByRole, damage}, as far as it is known; null for a champion that isn't
const Json& champion_lineup_facts(const LivePlayer& player);
const Json& champion_lineup_tags();    // each tag with its names and whether its list is complete
const Json& champion_damage_shares();  // from which share of its damage on a team deals one kind

// Whether the reviewed table gives him a tag: "cc", "mobile", "engage", "catch", "poke", "split", "global", "peel",
// "teamfight" or "disengage". Nothing where it leaves that open.
std::optional<bool> champion_has_tag(const LivePlayer& player, std::string_view tag);

// What the reviewed table alone says, for records that have no player: in that role, or in any where none is known.
// Nothing where that isn't known.
std::optional<bool> champion_trait(std::string_view champion_key, std::string_view role, std::string_view trait);

// -1, 0 or 1 in the phase that the match is in; it also depends on the role. Nothing where it isn't known.
std::optional<int> champion_phase_strength(const LivePlayer& player, int phase);
std::optional<int> game_phase_index(double game_time);  // 0 early, 1 mid, 2 late

}
