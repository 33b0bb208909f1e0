/*
 * Plays Garen's combo, in which Q and E reach beyond their own action. A cast Q only stores its
 * rank, and the next attack takes it. The spins of an E are counted in spins_left_: when R comes
 * next, one spin is recorded, then the R, then the remaining spins. The order matters because R
 * reads the health that the target has left, and because the spins lower its armor on the way.
 */
#include <algorithm>
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/combo_texts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t conqueror = 8010;

class Garen {
public:
    explicit Garen(ComboRun& run) : run_(run), combat_(run.combat) {}

    bool play() {
        const auto actions = run_.fight.actions;
        for (std::size_t i = 0; i < actions.size() && !run_.has_failed(); ++i) {
            run_.begin_action(0);
            // Looks only at the very next entry: with an item or ignite between E and R, all spins
            // are recorded before the R.
            const bool is_before_r = i + 1 < actions.size() && actions[i + 1] == "R";
            if (!act(actions[i], run_.scenario && run_.scenario->misses(i), is_before_r)) return false;
        }
        // A Q with no attack after it has dealt nothing, which is noted here.
        if (strike_rank_) combat_.leave_out("Q需要强化普攻命中");
        run_.kit.add_notes(combat_);
        return !run_.has_failed();
    }

private:
    bool act(std::string_view action, bool misses, bool is_before_r) {
        if (action == "AA") {
            attack();
        } else if (one_of(action, {"ITEM1", "ITEMAUTO"})) {
            run_.use_item(0, "装备主动效果");
        } else if (one_of(action, {"Q", "W", "E", "R"})) {
            cast(action, misses, is_before_r);
        } else {
            // Ignite is accepted without damage; an action that isn't known ends the combo without
            // a result.
            return action == "IGNITE";
        }
        return true;
    }

    void cast(std::string_view action, bool misses, bool is_before_r) {
        run_.kit.items.prime_spellblade();
        // W deals nothing and needs no rank, but it has primed the spellblade for the next hit.
        if (action == "W") return;
        const auto rank = run_.rank(action);
        // An unknown rank fails the whole run, whereas a spell that isn't learned is only left
        // out.
        if (!rank) return run_.fail();
        if (*rank == 0) return combat_.leave_out(fmt::format("{}未学习", action));
        if (action == "Q") {
            // A second Q before the attack overwrites the first, so the two strengthen one attack.
            strike_rank_ = *rank;
        } else if (action == "E") {
            if (!misses) spin(*rank, is_before_r);
        } else {
            execute(*rank);
        }
    }

    void attack() {
        const double damage = run_.stats.attack_damage;
        // Taking the rank also clears it, so only this attack is strengthened.
        const std::uint64_t rank = std::exchange(strike_rank_, 0);
        DamageParts strike = physical_damage(damage);
        if (rank) {
            combat_.assume("Q强化普攻命中");
            strike.physical += run_.need(formula_value(spell("Q"), "damage", rank, run_.stats));
            // The plain attack damage is passed on its own beside the whole strike, which also
            // holds Q's bonus. No critical factor is applied on this path.
            strike = after_steelcaps(combat_, physical_damage(damage), strike);
            note_steelcaps_left_out(combat_);
        } else if (combat_.is_tracked()) {
            strike *= run_.crit_factor().value_or(1);
            strike = after_steelcaps(combat_, strike, strike);
        }
        combat_.record(rank ? "Q强化普攻" : "普攻", strike);
        run_.kit.after_action(combat_, {.attack = true, .ability = rank > 0, .keystone_hits = 1});
        // An unknown chance counts as 1, so the note is made then too.
        if (run_.crits.chance().value_or(1) > 0) combat_.leave_out("普攻暴击");
    }

    void spin(std::uint64_t rank, bool is_before_r) {
        constexpr int most_spins = 25;
        const auto speed = run_.own().attack_speed;
        int spins = 1;
        if (speed && *speed > 0) {
            // Speed above the base adds whole spins, and speed below it takes none away. If the
            // profile held a base of 0.625, 0.25 per spin and 7 spins, a speed of 1.0 would give
            // 0.6 / 0.25 = 2.4, so 2 more and 9 in all.
            const double more = std::max(*speed / number("baseAttackSpeed") - 1, 0.0) / number("attackSpeedPerSpin");
            const double all = number("spins") + std::floor(more);
            // Compared as a double before the cast: an infinite value or NaN from a division by
            // zero ends at the cap instead of overflowing the int.
            spins = all < most_spins ? static_cast<int>(all) : most_spins;
        } else {
            combat_.leave_out("E后续段（缺少攻速）");
        }
        spins_left_ = {rank, 0, spins, crits_of_spin()};
        // What follows at once comes after the first spin already.
        go_on_spinning(is_before_r ? 1 : spins);
    }

    CritFactors crits_of_spin() {
        const bool has_randuins = combat_.profile.target.has_randuins_omen;
        const auto factors = run_.crits.of_champion();
        // Scales only what a critical strike adds: a factor of 1.75 with a modifier of 0.4 gives
        // 1.3, and a factor of 1 stays 1.
        const auto spin = [&](double factor) { return (factor - 1) * number("critModifier") + 1; };
        CritFactors spins;
        if (factors)
            spins = {spin(factors->expected), spin(factors->upper)};
        else
            combat_.leave_out("E暴击");
        if (spins.upper > 1) {
            if (has_randuins) combat_.assume("目标兰顿的暴击减伤按30%至参考站未减给范围");
            if (has_randuins) combat_.leave_out("兰顿对其他暴击效果的交互");
            combat_.assume(garen_crits_assumption());
        }
        if (!combat_.is_tracked() && run_.own().has_rune(conqueror)) combat_.leave_out("E期间征服者新增层数");
        combat_.assume("E范围内持续命中，按最近目标计算");
        // Without tracking, the expected factor allows for Randuin's and the upper one stays
        // unreduced. With tracking both are the same, so the spins have no range.
        if (!combat_.is_tracked()) return {randuin_crit_reduction(spins, has_randuins), spins.upper};
        const double factor = spin(run_.crit_factor().value_or(1));
        return {factor, factor};
    }

    // Records spins up to `until` and can be called again, since the count lives in spins_left_.
    // With 8 spins and an R next, the first call records spin 1 and the call after the R records
    // spins 2 to 8.
    void go_on_spinning(int until) {
        Spinning& spins = spins_left_;
        for (; spins.done < std::min(until, spins.all) && !run_.has_failed(); ++spins.done) {
            run_.begin_action(0);
            const double damage = run_.need(formula_value(spell("E"), "damage", spins.rank, run_.stats)) *
                                  (1 + number("nearestEnemyBonus"));
            combat_.record(fmt::format("E第{}段", spins.done + 1), physical_damage(damage * spins.factors.expected),
                           physical_damage(damage * spins.factors.upper));
            run_.kit.after_action(combat_, {.ability = true, .keystone_hits = 1});
            // The armor falls after the spin that reaches the count has been recorded, so only
            // later damage gains from it.
            if (spins.done + 1 != number("spinsToShred")) continue;
            combat_.weakening.armor *= 1 - number("armorReduction");
            combat_.assume("E命中6段后降低目标25%护甲");
        }
    }

    void execute(std::uint64_t rank) {
        const double base = run_.need(formula_value(spell("R"), "damage", rank, run_.stats));
        const double ratio = run_.need(rank_value(spell("R"), "missingHealthRatio", rank));
        // Missing health is read before this hit is recorded. With 2000 full health, 1200 left and
        // a ratio of 0.3, R adds 240 to its base; without tracking the upper value takes all
        // health as missing and adds 600.
        const double full = combat_.profile.target.health, missing = full - combat_.target_health();
        combat_.record("R", true_damage(base + ratio * missing),
                       true_damage(base + ratio * (combat_.is_tracked() ? missing : full)));
        combat_.assume("R伤害随对方已损失生命变化");
        combat_.require("R随对方血量变化");
        run_.kit.after_action(combat_, {.ability = true, .keystone_hits = 1});
        // Records what an E right before this R has held back; without an E, or when all its spins
        // are done, nothing happens.
        go_on_spinning(spins_left_.all);
    }

    const Json& spell(std::string_view slot) const { return run_.fight.profile[slot]; }
    double number(std::string_view key) const { return run_.need(spell("E")[key].as_f64()); }

    // `done` never passes `all`; both are 0 until the first E, so there is nothing to go on with.
    struct Spinning {
        std::uint64_t rank = 0;
        int done = 0, all = 0;
        CritFactors factors;
    };

    ComboRun& run_;
    ComboCombat& combat_;
    std::uint64_t strike_rank_ = 0;  // of a Q that waits for its attack
    Spinning spins_left_;
};

}

bool play_garen(ComboRun& run) { return Garen(run).play(); }

}
