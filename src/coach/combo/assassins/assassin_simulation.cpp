/*
 * Plays a combo action by action and asks the champion's rules what each spell does. play_combo
 * chooses between Garen's own simulation, the rules from the table and the generic simulation. In
 * AssassinSimulation a hit is recorded first, then items and runes react through the kit, and
 * after_hit comes last; used_ remembers earlier casts so that follow-ups and repeats can be told
 * apart.
 */
#include <algorithm>
#include <vector>
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/generic_simulation.hpp"

namespace tarnivel::coach {

namespace {

// Garen isn't listed, as he has no AssassinRules; is_assassin and play_combo check for him by
// name.
constexpr std::pair<std::string_view, AssassinPtr (*)(ComboRun&)> assassins[] = {
    {"akali", akali}, {"khazix", khazix}, {"leblanc", leblanc}, {"talon", talon}, {"zed", zed},
};

class AssassinSimulation {
public:
    AssassinSimulation(ComboRun& run, AssassinRules& rules) : run_(run), combat_(run.combat), rules_(rules) {}

    bool play() {
        const auto actions = run_.fight.actions;
        for (std::size_t i = 0; i < actions.size() && !run_.has_failed(); ++i) {
            run_.begin_action(0);
            // The scenario counts misses by position in the whole combo, so items and ignite take
            // up a number too.
            if (!act(actions[i], run_.scenario && run_.scenario->misses(i))) return false;
        }
        rules_.finish();
        run_.kit.add_notes(combat_);
        rules_.finish_last();
        const auto says_little = [](const CombatAction& action) { return one_of(action.label, {"W", "普攻"}); };
        // A combo that isn't the player's own needs more than W and basic attacks to have a
        // result. An empty list of actions has none either, since all_of holds for it.
        const bool has_damage = run_.fight.is_players_own || !std::ranges::all_of(combat_.actions, says_little);
        return !run_.has_failed() && has_damage;
    }

private:
    bool act(std::string_view action, bool misses) {
        if (one_of(action, {"ITEM1", "ITEMAUTO"})) {
            run_.use_item(0, "装备1主动效果", rules_.gathers(action));
            return true;
        }
        if (action == "IGNITE") return true;  // whoever asks adds its damage
        if (!one_of(action, {"Q", "W", "E", "R", "AA"})) return false;

        const auto rank = action_rank(run_.own(), action);
        if (!rank || *rank == 0) {
            // An unknown rank notes the bare action and rank 0 notes it as not learned; both skip
            // the action and let the combo go on.
            combat_.leave_out(rank ? fmt::format("{}未学习", action) : std::string(action));
            return true;
        }
        if (action == "AA")
            attack();
        else
            cast(action, *rank, misses);
        return true;
    }

    void cast(std::string_view action, std::uint64_t rank, bool misses) {
        // Comes before the check for a miss, so a spell that misses still primes the spellblade,
        // and a dash still arms its rune.
        run_.kit.items.prime_spellblade();
        if (rules_.dashes(action)) run_.kit.arm_sudden_impact();
        const bool was_used = std::ranges::find(used_, action) != used_.end();
        // A miss counts as a use, so the next cast of the spell is seen as a repeat, but no damage
        // is recorded and the kit doesn't react.
        if (misses && rules_.can_miss(action)) {
            rules_.miss(action);
            used_.push_back(action);
            return;
        }
        // Must come before the check for repeats, or the second part of a spell would be treated
        // as a new cast.
        if (rules_.continues(action, was_used)) return;
        // A repeated R is left out, while other spells are played again on the assumption that
        // their cooldown has run out: Q, Q counts twice.
        if (was_used && !rules_.repeats_without_cooldown(action)) {
            if (action == "R") return combat_.leave_out("R重复施放");
            combat_.assume("重复施法需冷却完成");
        }
        used_.push_back(action);

        const auto spell = rules_.cast(action, rank);
        if (!spell) return;
        MarkedDamage* marked = rules_.gathers(action);
        record(spell->label, spell->expected, spell->upper, marked);
        // A spell whose upper damage is zero, such as a W without damage, reaches the kit as a
        // cast but not as a hit.
        run_.kit.after_action(combat_,
                              {.ability = true, .hit = spell->upper.total() > 0, .keystone_hits = spell->keystone_hits},
                              {}, marked);
        rules_.after_hit(action);
    }

    void attack() {
        const double damage = run_.stats.attack_damage;
        DamageParts expected = physical_damage(damage), upper = expected;
        rules_.add_passive(expected, upper);
        if (combat_.is_tracked()) {
            const auto factor = run_.crit_factor();
            if (!factor) combat_.leave_out("普通攻击暴击规则");
            const DamageParts strike = physical_damage(damage * factor.value_or(1));
            // Only the attack itself is scaled by the critical factor. With 100 attack damage, a
            // factor of 1.5 and 40 magic damage from a passive, the physical part becomes 150 and
            // the magic part stays 40.
            expected.physical += strike.physical - damage;
            expected = upper = after_steelcaps(combat_, strike, expected);
        }
        MarkedDamage* marked = rules_.gathers("AA");
        record("普攻", expected, upper, marked);
        run_.kit.after_action(combat_, {.attack = true, .keystone_hits = 1}, {}, marked);
        rules_.after_hit("AA");
    }

    void record(const std::string& label, const DamageParts& expected, const DamageParts& upper, MarkedDamage* marked) {
        // The preview is taken before the hit is recorded, so that the gathered sum is reckoned
        // from the same state of the fight as the hit.
        if (marked) marked->expected += combat_.preview_expected(expected);
        if (marked) marked->upper += combat_.preview_upper(upper);
        combat_.record(label, expected, upper);
    }

    ComboRun& run_;
    ComboCombat& combat_;
    AssassinRules& rules_;
    std::vector<std::string_view> used_;
};

}

bool is_assassin(std::string_view champion) {
    return champion == "garen" ||
           std::ranges::find(assassins, champion, &std::pair<std::string_view, AssassinPtr (*)(ComboRun&)>::first) !=
               std::end(assassins);
}

bool play_combo(ComboRun& run) {
    if (!run.fight.profile.is_object()) return false;
    if (run.fight.champion == "garen") return play_garen(run);
    // The rules made here live until the return expression has been evaluated, which is long
    // enough for the simulation that refers to them.
    for (const auto& [champion, make] : assassins)
        if (champion == run.fight.champion) return play_assassin(run, *make(run));
    return GenericSimulation(run).play();
}

bool play_assassin(ComboRun& run, AssassinRules& rules) { return AssassinSimulation(run, rules).play(); }

}
