/*
 * Values Zed's spells, his passive against weak targets and the mark of his R. From the cast of R,
 * gathers hands out marked_ so that later damage is collected there, and burst_mark turns a share
 * of it into the mark's own damage. A mark_rank_ of 0 means that no mark is waiting, which keeps
 * finish from bursting one twice. In a tracked combat the mark is handed to the combat instead.
 */
#include "coach/combo/assassins/assassins.hpp"

namespace tarnivel::coach {

namespace {

class Zed : public AssassinRules {
public:
    using AssassinRules::AssassinRules;

    bool dashes(std::string_view action) const override { return action == "R"; }
    bool can_miss(std::string_view action) const override { return one_of(action, {"Q", "E"}); }

    bool continues(std::string_view action, bool was_used) override {
        // A repeated E is read as time having passed, so the mark goes off before that E, which
        // then doesn't count towards it. The answer stays false because the E is still to be cast.
        const bool has_waited = action == "E" && was_used && !is_tracked() && !run.fight.is_players_own;
        if (has_waited && mark_rank_) burst_mark();
        return false;
    }

    std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) override {
        if (action == "Q") {
            const int shadows = has_shadow_ + has_second_shadow_;
            if (shadows > 0) combat.assume("影分身Q全中，按HPMP额外飞镖60%计算");
            // With a shadowRatio of 0.6, two shadows give 1 + 0.6 * 2 = 2.2 times the damage,
            // counted as 3 hits.
            const double more = 1 + value("Q", "shadowRatio") * shadows;
            return dealt("Q", physical_damage(formula("Q", "damage", rank) * more), 1 + shadows);
        }
        if (action == "E") return dealt("E", physical_damage(formula("E", "damage", rank)));
        if (action == "W") {
            has_shadow_ = true;
            return dealt("W", {});
        }
        has_second_shadow_ = true;
        mark_rank_ = rank;
        first_marked_ = combat.actions.size();
        // Keystone damage that nobody has taken yet moves into the mark, and the kit starts again
        // from nothing.
        marked_.keystones += std::exchange(run.kit.keystone_damage, {});
        if (combat.target) combat.target->holds_electrocute = true;
        return dealt("R", {});
    }

    // Once, against whoever has lost half of his health
    void add_passive(DamageParts& expected, DamageParts& upper) override {
        // An attack on a tracked target that is still too healthy leaves the passive unspent. Of
        // 2000 health, 990 left is low enough and 1000 isn't. Without tracking, the first attack
        // spends it, but only the upper value gains.
        if (has_struck_the_weak_) return;
        const double health = combat.profile.target.health;
        const DamageParts more = magic_damage(by_level("P", "targetMaxHealthRatioByLevel") * health);
        if (!is_tracked())
            combat.assume("高值需劫被动可触发");
        else if (combat.target_health() < 0.5 * health)
            expected += more;
        else
            return;
        upper += more;
        has_struck_the_weak_ = true;
    }

    MarkedDamage* gathers(std::string_view action) override { return mark_rank_ && action != "R" ? &marked_ : nullptr; }

    void finish() override {
        if (!mark_rank_) return;
        burst_mark();
        combat.assume("伤害落在R印记期间");
    }

private:
    void burst_mark() {
        const std::uint64_t rank = std::exchange(mark_rank_, 0);
        const double base = formula("R", "damage", rank), ratio = value("R", "damageAmplification", rank);
        if (is_tracked()) {
            combat.death_mark = {base, ratio, first_marked_};
            return;
        }
        const Weakening& now = combat.weakening;
        // Keystones were gathered before resistances, so they are reduced here, by the state of
        // the target when the mark bursts.
        const auto keystones =
            combat.mitigated(marked_.keystones, now.armor, now.upper_magic_resist, now.upper_penetration);
        if (!keystones) return run.fail();
        // True damage doesn't count. With a base of 100, a ratio of 0.25, 400 expected, 500 upper
        // and 100 from keystones, the mark deals 200 expected and 100 + 0.25 * 600 = 250 upper.
        const auto stored = [](const DamageParts& parts) { return parts.physical + parts.magic; };
        combat.record("R印记", physical_damage(base + ratio * stored(marked_.expected)),
                      physical_damage(base + ratio * (stored(marked_.upper) + stored(*keystones))));
    }

    bool has_shadow_ = false, has_second_shadow_ = false;
    bool has_struck_the_weak_ = false;
    std::uint64_t mark_rank_ = 0;  // of an R whose mark gathers damage
    std::size_t first_marked_ = 0;
    MarkedDamage marked_;
};

}

AssassinPtr zed(ComboRun& run) { return std::make_unique<Zed>(run); }

}
