/*
 * Gives the assassin simulation Akali's rules for spells that come in two parts and for the
 * stronger attack after a spell. State passes between the calls: a first R leaves the damage of
 * its second cast behind for continues or finish, and a spell leaves a passive that the next
 * attack uses up.
 */
#include <algorithm>
#include "coach/combo/assassins/assassins.hpp"

namespace tarnivel::coach {

namespace {

class Akali : public AssassinRules {
public:
    using AssassinRules::AssassinRules;

    bool dashes(std::string_view action) const override { return one_of(action, {"E", "R"}); }
    // An R can miss only as the second cast, while the damage of that one is still waiting.
    bool can_miss(std::string_view action) const override {
        return one_of(action, {"Q", "E"}) || (action == "R" && second_cast_);
    }
    void miss(std::string_view action) override {
        if (action == "R") second_cast_.reset();
        has_missed_e_ |= action == "E";
    }

    // Ends the action before cast is reached: an E after a missed E deals nothing, and a second R
    // strikes with the stored damage. Once that damage is gone, a further R returns false and is
    // left out as a repeat.
    bool continues(std::string_view action, bool was_used) override {
        if (action == "E" && has_missed_e_) return true;
        if (action != "R" || !was_used || !second_cast_) return false;
        strike_again();
        run.kit.after_action(combat, {.ability = true, .keystone_hits = 1});
        has_passive_ = true;
        return true;
    }
    bool repeats_without_cooldown(std::string_view action) const override {
        return action == "E" && throws_and_follows() && part_ == 1;
    }

    std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) override {
        if (action == "W") return dealt("W", {});
        has_passive_ = true;
        if (action == "Q") return dealt("Q", magic_damage(formula("Q", "damage", rank)));
        if (action == "R") {
            second_cast_ = formula("R", "secondDamage", rank);
            combat.assume(is_tracked() ? "R一段命中" : "R两段命中，二段随目标血量变化");
            return dealt("R", magic_damage(formula("R", "damage", rank)));
        }
        // With exactly two E in the combo, the first deals E1 and the second E2. With any other
        // number, each E deals both parts at once.
        combat.assume("E两段命中");
        const double first = formula("E", "damage", rank), second = formula("E", "secondDamage", rank);
        if (!throws_and_follows()) return dealt("E", magic_damage(first + second));
        const bool is_first = part_++ % 2 == 0;
        return dealt(is_first ? "E1" : "E2", magic_damage(is_first ? first : second));
    }

    void add_passive(DamageParts& expected, DamageParts& upper) override {
        // The flag is cleared here, so several spells before one attack still strengthen only that
        // attack.
        if (!std::exchange(has_passive_, false)) return;
        const DamageParts more = magic_damage(passive());
        expected += more;
        upper += more;
        combat.assume("走出被动圈后普攻");
    }

    void finish() override {
        // Without tracking, a second R that the combo doesn't name is added at the end. After a
        // second cast or a miss nothing is stored, so it can't count twice.
        if (is_tracked() || !second_cast_) return;
        strike_again();
        run.kit.after_action(combat, {.ability = true, .keystone_hits = 1});
    }

private:
    bool throws_and_follows() const { return run.fight.count("E") == 2; }

    // Three times as strong once the target has lost seven tenths of its health
    void strike_again() {
        constexpr double health_for_most = 0.7;
        const double damage = *std::exchange(second_cast_, {});
        if (is_tracked()) {
            // At 35% missing health, weak is 0.5 and the damage doubles; from 70% on it stays at
            // three times.
            const double weak = std::min(combat.missing_health_share() / health_for_most, 1.0);
            combat.record("R二段", magic_damage(damage * (1 + 2 * weak)));
            combat.assume("R两段命中，二段随假设生命变化");
        } else {
            // Without tracking the target's health isn't followed, so the range runs from the
            // least damage to three times that.
            combat.record("R二段", magic_damage(damage), magic_damage(3 * damage));
        }
    }

    int part_ = 0;  // of her E
    bool has_missed_e_ = false;
    std::optional<double> second_cast_;  // the least damage of the R that may follow
    bool has_passive_ = false;
};

}

AssassinPtr akali(ComboRun& run) { return std::make_unique<Akali>(run); }

}
