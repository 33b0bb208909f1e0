#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "coach/combo/coverage.hpp"

namespace tarnivel::coach {

// How far a champion's figures can be trusted in a duel, where both sides' are compared
enum class Trust : std::uint8_t { full, with_caveats, reads_high, none };
Trust trust_in(const ComboCoverage& coverage);

// What both combos deal, each against the other
struct DuelFigures {
    double our_ratio = 0;    // of the enemy's whole health
    double their_ratio = 0;  // of the player's whole health, at their best
    double their_now = 0;    // surely
    double their_all_in = 0;
    double our_health = 0;                 // now
    std::optional<std::string> key_spell;  // the enemy's ability that matters most,
    double key_spell_gain = 0;             // and what it adds
    bool may_have_stacks = false;          // nobody can see the enemy's
    Trust ours = Trust::none, theirs = Trust::none;

    bool is_enemy_trusted() const { return theirs == Trust::full && !may_have_stacks; }
};

struct DuelVerdict {
    enum class Edge : std::uint8_t { ours, even, theirs, unknown };
    bool nearly_kills = false, kills_now = false;  // the enemy, the player
    bool is_won_after_dodge = false;               // of the key spell
    Edge edge = Edge::unknown;
    int our_tenths = 0, their_tenths = 0;
};
std::optional<DuelVerdict> duel_verdict(const DuelFigures& figures);

// One ability each
struct DuelTrade {
    std::string ours, theirs;
    double our_damage = 0, their_damage = 0;
    bool is_approximate = false;
};

// What can be said of a duel. Not all of it fits into one line.
struct DuelStory {
    const DuelFigures& figures;
    const DuelVerdict& verdict;
    const std::optional<DuelTrade>& trade;
    std::string kill_line;        // from which health the player kills; empty when that's unsure
    std::string cooldown_advice;  // on the enemy's abilities, from the answer before
    bool is_about_killing = false;
};
std::optional<std::string> duel_line(const DuelStory& story, std::string_view locale);

}
