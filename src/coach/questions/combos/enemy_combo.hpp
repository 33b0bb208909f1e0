#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>
#include "coach/combo/combo_fight.hpp"

namespace tarnivel::coach {

// The enemy's combo against the player. The match tells little of the enemy, so his stats are made up from what he
// carries, and his ranks from how his champion is usually played.
struct EnemyCombo {
    OwnState own;
    const LivePlayer& player;
    std::string champion;
    std::vector<std::string> actions;
    AttackerStats stats;
    MitigationProfile target;        // the player, as the match tells him
    double target_health = 0;        // now
    std::vector<std::string> notes;  // codes of what isn't in his stats
    bool may_have_stacks = false;

    ComboFight fight(const std::vector<std::string>& some_actions, bool is_named) const {
        return {own, player, champion, combo_profile_of(), some_actions, is_named, stats, target};
    }

private:
    const Json& combo_profile_of() const;
};
using SpellRanks = std::optional<std::array<std::uint64_t, 4>>;
std::optional<EnemyCombo> enemy_combo(const LiveMatch& match, const LivePlayer& enemy,
                                      const SpellRanks& known_ranks = {});

bool levels_its_own_way(std::string_view champion);  // so that nobody can tell its ranks

}
