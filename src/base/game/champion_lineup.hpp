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

// Whether a champion can do something, by its tag: "engage", "cc", "mobile", "poke", "peel", "global" and the others.
// Reminders, answers and advice all ask here, so that they agree. Of some champions neither is known.
bool champion_can(const LivePlayer& player, std::string_view tag);
bool champion_cannot(const LivePlayer& player, std::string_view tag);

// What the reviewed table alone says, for records that have no player: in that role, or in any where none is known.
// Nothing where that isn't known.
std::optional<bool> champion_trait(std::string_view champion_key, std::string_view role, std::string_view trait);

inline constexpr const char* ability_slots[] = {"P", "Q", "W", "E", "R"};

// The abilities that carry him over a distance, "QE", and "P" for the passive; empty for none, nothing where it isn't
// known
std::optional<std::string> champion_dashes(const LivePlayer& player);
bool is_for_friends(const LivePlayer& player, std::string_view slot);  // an ability that is cast on them alone

// How one of his abilities, or "P", his passive, keeps an enemy from acting: "stun"; empty where it doesn't
std::string_view champion_hold(const LivePlayer& player, std::string_view slot);

// The first of his abilities that does this to others, "shield", "stun", or "dash" to himself; empty for none
std::string_view ability_that(const LivePlayer& player, std::string_view effect);

// Whether an ability of his stays where he has put it: traps, barrels, mushrooms; and whether it can't be seen there
bool lies_on_the_ground(const LivePlayer& player, std::string_view slot);
bool lies_unseen(const LivePlayer& player, std::string_view slot);

// Whether one can step or dash out of his ultimate; nothing where it harms nobody, or isn't known
std::optional<bool> can_dodge_ultimate(const LivePlayer& player);

bool hits_many_with_ultimate(const LivePlayer& player);  // and decides a fight by that

// -1, 0 or 1 in the phase that the match is in; it also depends on the role. Nothing where it isn't known.
std::optional<int> champion_phase_strength(const LivePlayer& player, int phase);
// The same by what players say of him, where the table leaves it open; nothing for a champion that it doesn't have
std::optional<int> champion_usual_strength(const LivePlayer& player, int phase);
inline std::optional<int> champion_late_strength(const LivePlayer& player) {
    return champion_usual_strength(player, 2);
}
bool is_tank(const LivePlayer& player);                 // before anything else
bool stands_in_front(const LivePlayer& player);         // of others in a fight; no mage or marksman does
bool heals_much(const LivePlayer& player);              // himself or others, so that anti-heal is worth it
std::optional<int> game_phase_index(double game_time);  // 0 early, 1 mid, 2 late

}
