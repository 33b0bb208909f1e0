/*
 * Values Kha'Zix's spells and the passive on his attacks. A cast of R readies that passive and
 * hides him, and the hiding lasts only to his next cast or attack. Since cast overwrites
 * is_hidden_, dashes has to be asked before it.
 */
#include "coach/combo/assassins/assassins.hpp"

namespace tarnivel::coach {

namespace {

class KhaZix : public AssassinRules {
public:
    // Outside the player's own fights the passive counts as ready from the start; in them it waits
    // for a cast of R.
    explicit KhaZix(ComboRun& of) : AssassinRules(of), has_passive_(!of.fight.is_players_own) {}

    bool dashes(std::string_view action) const override { return action == "E" || (action != "R" && is_hidden_); }
    bool can_miss(std::string_view action) const override { return one_of(action, {"E", "W"}); }

    std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) override {
        is_hidden_ = action == "R";
        if (action == "R") {
            has_passive_ = true;
            return dealt("R", {});
        }
        const DamageParts damage = physical_damage(formula(action, "damage", rank));
        if (action != "Q") return dealt(std::string(action), damage);
        // With an isolationMultiplier of 2, a Q of 100 becomes 200. A tracked combat picks one of
        // the two, while otherwise both are returned, the higher as the upper value.
        const DamageParts alone = damage * value("Q", "isolationMultiplier");
        combat.assume("高值需目标孤立");
        if (is_tracked()) return dealt("Q", combat.is(Condition::isolated) ? alone : damage);
        return AssassinSpell{"Q", damage, alone};
    }

    void add_passive(DamageParts& expected, DamageParts& upper) override {
        if (std::exchange(is_hidden_, false)) run.kit.arm_sudden_impact();
        if (!std::exchange(has_passive_, false)) return;
        const DamageParts more = magic_damage(passive());
        expected += more;
        upper += more;
        combat.assume("潜行后普攻触发被动");
    }

private:
    bool has_passive_;
    bool is_hidden_ = false;
};

}

AssassinPtr khazix(ComboRun& run) { return std::make_unique<KhaZix>(run); }

}
