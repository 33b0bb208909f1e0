/*
 * Adds Caitlyn's headshots as damage apart from the attack that fires them. A headshot comes with
 * the sixth attack since the last one, or at once after a W, and either way the count starts
 * again.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Caitlyn : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "W") trap_rank_ = cast.rank;
        return cast.action != "W";
    }

    void on_attack(BasicAttack&) override {
        constexpr int attacks_for_headshot = 6;
        if (!is_tracked()) return run.fail();
        // Attacks before a trap are lost to the count: in "AA AA W AA" the third attack is a
        // headshot, and the passive then needs six more.
        if (++attacks_ < attacks_for_headshot && !trap_rank_) return;
        attacks_ = 0;
        const std::uint64_t trap = std::exchange(trap_rank_, 0);

        double damage = headshot_ratio() * stats().attack_damage;
        // With a ratio of 1 and 200 attack damage, a trap base of 40 and 0.4 of 100 bonus attack
        // damage give 200 + 40 + 40 = 280.
        if (trap)
            damage += need("W", "headshotBase", trap) + need("W", "headshotBonusADRatio") * stats().bonus_attack_damage;
        deal(trap ? "凯特琳夹子爆头" : "凯特琳被动爆头", physical_damage(damage));
        assume(trap ? "假设目标踩中W，随后普攻触发夹子爆头" : "被动爆头按零层起手，连续普攻六次计算");
        if (trap) require("踩夹后接普攻");
        note("凯特琳被动层数、网标记与爆头时序未完整计算");
    }

    void finish() override {
        if (trap_rank_) note("凯特琳W夹需后续普攻，爆头未计");
    }

private:
    double headshot_ratio() const {
        const double ratio = need_by_level("P", "totalADRatioByLevel");
        const auto chance = run.crits.chance();
        if (!chance || *chance < 0 || *chance > 1) {
            note("凯特琳爆头暴击率未知，额外暴击缩放未计");
            return ratio;
        }
        constexpr std::uint64_t infinity_edge = 3031;
        // The item multiplies the critical share alone. A ratio of 1, a chance of 0.5 and a
        // critical ratio of 1.2 give 1.6 without it.
        const double more = run.carried.has(infinity_edge) ? need("P", "infinityEdgeMultiplier") : 1;
        return ratio + *chance * need("P", "critRatio") * more;
    }

    int attacks_ = 0;
    std::uint64_t trap_rank_ = 0;  // of a trap that the target has stepped on
};

}

MechanicsPtr caitlyn(ComboRun& run) { return std::make_unique<Caitlyn>(run); }

}
